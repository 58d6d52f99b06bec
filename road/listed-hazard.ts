/** A hazard as the backend lists it; readers take what is there. */
export interface ListedHazard {
  hazardId?: string;
  id?: string;
  type?: string;
  hazardType?: string;
  lat?: number;
  lng?: number;
  label?: string;
  title?: string;
  note?: string;
  description?: string;
  /** The reporter's direction of travel. */
  headingDeg?: number | null;
  _distM?: number;
  distanceMeters?: number;
  confidence?: number;
  weight?: number;
  lastConfirmedAt?: string | number | null;
  lastSeenAt?: string | number | null;
  firstReportedAt?: string | number | null;
  createdAt?: string | number | null;
}

export type PlacedHazard = Pick<ListedHazard, 'id' | 'type' | 'lat' | 'lng'>;

export interface HazardList {
  ok?: boolean;
  results?: ListedHazard[];
}
