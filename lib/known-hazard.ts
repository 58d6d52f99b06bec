/** The service's answer to a report of what is on the map already. The report then counts as a confirmation. */
export const KNOWN_HAZARD = 'duplicate_hazard_claim';

/** What the driver is told in place of "Hazard reported." */
export const KNOWN_HAZARD_TOLD = 'This hazard is already on the map.';
