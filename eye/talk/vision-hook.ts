/*
 * Sorts one camera detection at a time by the words of its label. A road sign goes out as a window
 * event, and a reportable hazard becomes a toast that tells the driver what to say. The two checks
 * are independent, each with its own threshold, and the label is logged and kept as the latest one
 * whatever its score.
 */
import { kt2 } from '../../browser/kt2.ts';
import { HAZARD_KEYS } from '../../lib/hazards/kinds.ts';
import { REPORTED } from '../../lib/hazards/table.ts';
import { toast } from '../shown.ts';
import { eyeLog } from './diagnostics.ts';

const SIGN_FROM = 0.55;
const HAZARD_FROM = 0.75;

/**
 * The first pattern that matches decides, so order matters where a label fits two rows.
 */
const SIGNS: Array<[words: RegExp, type: string, label: string]> = [
  [/\bstop(?:\s*sign)?\b/, 'stop', '🛑 Stop sign'],
  [/\btraffic\s*(?:light|signal)\b|\bsignal\s*light\b/, 'traffic_signals', '🚦 Traffic light'],
  [/\byield(?:\s*sign)?\b|\bgive\s*way\b/, 'yield', '⚠️ Yield sign'],
  [/\bcrosswalk\b|\b(?:pedestrian|school)\s*cross(?:ing)?\b/, 'crossing', '🚸 Crossing'],
  [/\brail(?:road)?\s*cross(?:ing)?\b|\blevel\s*crossing\b/, 'level_crossing', '🚂 Railroad crossing'],
  [/\broundabout\b|\btraffic\s*circle\b/, 'roundabout', '🔄 Roundabout'],
  [/\bspeed\s*limit\b/, 'speed_limit', '🔢 Speed limit sign'],
  [/\btoll\b/, 'toll_booth', '💵 Toll booth'],
];

const HAZARDS = HAZARD_KEYS.flatMap((key) => REPORTED[key].camera.labels);

function signOf(label: string): { type: string; label: string } | null {
  const sign = SIGNS.find(([words]) => words.test(label.toLowerCase()));
  return sign ? { type: sign[1], label: sign[2] } : null;
}

/** Takes the strongest detections of each pass: signs are told to the road's modules, hazards to the driver. */
export function eyeVisionHook(label: string, confidence: number, meta?: { frameId?: unknown }): void {
  // A confidence that is no number counts as 0 and so reaches neither threshold.
  const score = Number(confidence) || 0;
  try {
    const sign = signOf(String(label));
    if (sign && score >= SIGN_FROM) {
      const raw = { label, confidence, meta };
      const detail = { ...sign, confidence: score, source: 'korvel_eye_vision', frameId: meta?.frameId ?? null, raw };
      window.dispatchEvent(new CustomEvent('korvel-eye:traffic-control-detected', { detail }));
    }
  } catch (error) {
    console.warn('[Korvel Eye] sign not passed on', error);
  }
  eyeLog('vision', label, { confidence, meta });
  // The label need only contain a hazard's word: "pothole" at 0.8 passes 0.75 and is shown, at 0.7
  // it is not.
  if (score >= HAZARD_FROM && HAZARDS.some((hazard) => String(label).toLowerCase().includes(hazard))) {
    toast(`👁️ ${label} detected — say "report ${label}" to flag it`);
  }
  kt2()._lastVisionLabel = { label, confidence, ts: Date.now(), meta };
}
