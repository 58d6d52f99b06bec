/** What the backend reads from one picture of the road. Every field may be missing. */
export interface SceneContext {
  /** "near_intersection", "mid_block", "near_destination_frontage", "near_entrance" or another text. */
  visualPositionHint?: string;
  laneMarkingsVisible?: boolean;
  /** 0 to 1. */
  confidence?: number;
  /** "none" means none. */
  hazards?: string[];
  communityEventCandidate?: { type?: string; confidence?: number; shouldRequireUserConfirmation?: boolean };
  timingAdjustment?: string;
  recommendedLaneSide?: string;
  laneCount?: number;
  oneway?: boolean | string;
  direction?: string;
  reason?: string;
  sceneType?: string;
  visibleScene?: string;
  roadVisible?: boolean;
  roadCondition?: string;
}
