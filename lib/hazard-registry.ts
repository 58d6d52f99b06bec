/** A kind of hazard, as it is named to drivers. */
export interface HazardEntry {
  key: string;
  label: string;
  aheadLabel: string;
  emoji: string;
  aliases: string[];
}

export const hazardEntry = (key: string, label: string, emoji: string, aliases: string[], aheadLabel = `${label} Ahead`): HazardEntry => ({
  key,
  label,
  aheadLabel,
  emoji,
  aliases,
});

/** What drivers report with one tap; also the order in which aliases are looked for. */
export const HAZARD_REGISTRY: HazardEntry[] = [
  hazardEntry('police', 'Police', '🚔', ['cop', 'officer', 'law enforcement']),
  hazardEntry('accident', 'Accident', '💥', ['crash', 'collision', 'wreck']),
  hazardEntry('construction', 'Construction', '🚧', ['roadwork', 'road work', 'workers', 'work zone']),
  hazardEntry('traffic', 'Traffic', '🚦', ['slowdown', 'backup', 'jam', 'congestion'], 'Heavy Traffic Ahead'),
  hazardEntry('pothole', 'Pothole', '🕳️', ['hole', 'bump']),
  hazardEntry('object', 'Object in Road', '⚠️', ['debris', 'obstacle', 'something in road'], 'Object in Road'),
  hazardEntry('flooding', 'Flooding', '🌊', ['flood', 'water on road', 'flooded']),
  hazardEntry('animal', 'Animal', '🦌', ['deer', 'animal crossing'], 'Animal on Road'),
  hazardEntry('fire', 'Fire', '🔥', ['smoke', 'flames']),
  hazardEntry('closure', 'Road Closed', '⛔', ['road closed', 'lane closed', 'blocked', 'closure']),
  hazardEntry('disabled', 'Disabled Vehicle', '🚗', ['broken down', 'stalled', 'disabled car']),
];
