/** Longitude and latitude in turn. */
type Flat = readonly number[];

/** What the ground is drawn from, lowest first. */
export interface GroundData {
  areas: { kind: 'wood' | 'sea' | 'beach' | 'built' | 'park'; line: Flat }[];
  lines: { kind: 'river' | 'pier' | 'runway'; line: Flat }[];
  streets: { name: string; kind: 'motorway' | 'road' | 'lane' | 'avenue' | 'street'; line: Flat }[];
  /** `size` tells a city (3) from a village (1). */
  labels: {
    name: string;
    kind: 'town' | 'sea' | 'bay' | 'nature' | 'site';
    size: number;
    at: { lat: number | string; lng: number | string };
    /** What a click on the name gives. */
    placeId?: string;
  }[];
}
