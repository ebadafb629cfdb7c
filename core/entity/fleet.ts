/** A page that is about one fleet, or about all where it names none. */
export interface OfFleet {
  idFlota?: number | null;
}

/** Its fleet as a request says it: of lists and records, exports and prints. */
export const fleetParam = ({ idFlota }: OfFleet): string => `idFlota=${idFlota || ''}`;
