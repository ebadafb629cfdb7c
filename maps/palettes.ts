/** The colours of the ground. It is quiet: what lies on it is what people work with. */

export interface Palette {
  land: string;
  built: string;
  wood: string;
  park: string;
  beach: string;
  sea: string;
  street: string;
  /** Along streets, and around whatever must stand off the ground. */
  edge: string;
  road: string;
  pier: string;
  name: string;
  halo: string;
  waterName: string;
  natureName: string;
  hasNames: boolean;
  /** Land as it is seen from above, with trees and roofs. */
  isPhoto: boolean;
}

export const light: Palette = {
  land: '#f0f1f0',
  built: '#e6e8e8',
  wood: '#dfe8dc',
  park: '#d3e3d0',
  beach: '#f1e9d3',
  sea: '#c9dce8',
  street: '#ffffff',
  edge: '#d4d8db',
  road: '#ffffff',
  pier: '#d3d7d9',
  name: '#54585f',
  halo: '#ffffff',
  waterName: '#4a6d87',
  natureName: '#55705a',
  hasNames: true,
  isPhoto: false,
};

export const dark: Palette = {
  land: '#1b1e22',
  built: '#212529',
  wood: '#1a2520',
  park: '#1d2c24',
  beach: '#2c2a25',
  sea: '#0e161e',
  street: '#32373e',
  edge: '#14161a',
  road: '#3b4149',
  pier: '#3a3f47',
  name: '#a3a8b1',
  halo: '#14161a',
  waterName: '#7d93a6',
  natureName: '#86a08b',
  hasNames: true,
  isPhoto: false,
};

export const above: Palette = {
  land: '#6f7355',
  built: '#8b8579',
  wood: '#3f5236',
  park: '#52683f',
  beach: '#d9cba3',
  sea: '#1f4254',
  street: '#a9a59b',
  edge: '#6b675e',
  road: '#b8b4aa',
  pier: '#b3afa5',
  name: '#ffffff',
  halo: '#1c2420',
  waterName: '#cfe2ec',
  natureName: '#dbe8d2',
  hasNames: false,
  isPhoto: true,
};

const channels = (color: string) =>
  /^#[0-9a-f]{6}$/i.test(color) ? [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16)) : undefined;

const isDark = (color: string) => {
  const rgb = channels(color);
  return !!rgb && (rgb[0] + rgb[1] + rgb[2]) / 3 < 110;
};
/** Nearly without a hue. */
const isGrey = (color: string) => {
  const rgb = channels(color);
  return !!rgb && Math.max(...rgb) - Math.min(...rgb) < 12;
};

/** Colours of names that a screen has asked for, by what they name. */
export type NameColours = Partial<Record<string, { fill?: string; halo?: string }>>;

interface Rule {
  featureType?: string | null;
  elementType?: string | null;
  stylers: object[];
}

/**
 * Style rules are written for a map with colours of its own. Here their ground decides between day and night, and
 * their greys recolour the names, which is how screens make the base map step back.
 */
export function readStyles(
  mapTypeId: string,
  rules: readonly Rule[],
): { palette: Palette; names: NameColours } {
  const names: NameColours = {};
  let palette = light;
  for (const { featureType, elementType, stylers } of rules) {
    const { color } = Object.assign({}, ...stylers) as { color?: string };
    if (!color) continue;
    if (!featureType && elementType === 'geometry') palette = isDark(color) ? dark : light;
    const part = /^labels\.text\.(fill|stroke)$/.exec(elementType ?? '')?.[1];
    if (!featureType || !part || !isGrey(color)) continue;
    names[featureType] = { ...names[featureType], [part === 'fill' ? 'fill' : 'halo']: color };
  }
  if (mapTypeId === 'roadmap' || mapTypeId === 'terrain') return { palette, names };
  return { palette: { ...above, hasNames: mapTypeId === 'hybrid' }, names };
}
