/*
 * Builds the colour themes as maps from style sheet variables to values. A theme starts from
 * twelve base colours, each of which yields six variables; a ramp of mixed steps and a list of
 * surface colours are spread after them, and later entries win. Dark themes also carry a map for
 * iOS and one for Android, which the theme service writes over the root map, while light themes
 * leave those two empty.
 */
import { contrast, hexOf, rgbOf } from '../util/color';

export type ThemeMode = 'light' | 'dark';
export type StyleMap = Record<string, string>;

/** A named set of values for the colour variables of the page's style sheet. */
export interface ThemeScheme {
  /** Unique within its mode. */
  name: string;
  mode: ThemeMode;
  style: { root: StyleMap; ios: StyleMap; md: StyleMap };
}

const [BLACK, WHITE] = ['#000000', '#ffffff'];

/** Black or white, whichever reads better on the colour. */
function contrastOf(base: string): string {
  const on = (text: string) => contrast(rgbOf(text), rgbOf(base));
  // A tie goes to black. For #ffce00 the contrast is about 14 with black and 1.5 with white, so
  // its text is black.
  return on(BLACK) >= on(WHITE) ? BLACK : WHITE;
}

/**
 * The rgb text may be handed in; contrast, shade and tint still come from the base. For #ffce00
 * the shade is 88 % of each channel, 224, 181, 0 or #e0b500, and the tint goes a tenth of the way
 * to white, 255, 211, 26 or #ffd31a.
 */
function colorSet(name: string, base: string, rgb = rgbOf(base).join()): StyleMap {
  const text = contrastOf(base);
  const prefix = `--color-${name}`;
  return {
    [prefix]: base,
    [`${prefix}-rgb`]: rgb,
    [`${prefix}-contrast`]: text,
    [`${prefix}-contrast-rgb`]: rgbOf(text).join(),
    [`${prefix}-shade`]: hexOf(rgbOf(base).map((channel) => channel * 0.88)),
    [`${prefix}-tint`]: hexOf(rgbOf(base).map((channel) => channel + (255 - channel) * 0.1)),
  };
}

/**
 * Mixes 19 colours between the two ends, which get no variable themselves. An override replaces
 * the mixed colour: light's step 900 would come to 25.5 per channel, rounded to #1a1a1a, but is
 * set to #191919.
 */
function steps(from: string, to: string, overrides: Record<number, string | null> = {}): StyleMap {
  const [start, end] = [rgbOf(from), rgbOf(to)];
  const ramp: StyleMap = {};
  for (let step = 50; step <= 950; step += 50) {
    // Null leaves the variable out. The test must be exact, because a step without an override is
    // undefined and has to be mixed.
    if (overrides[step] === null) continue;
    const mixed = start.map((channel, at) => channel + ((end[at] - channel) * step) / 1000);
    ramp[`--color-step-${step}`] = overrides[step] ?? hexOf(mixed);
  }
  return ramp;
}

/**
 * Takes six digits only: "#aaa" would give 170,10,NaN, which is why short forms stand as plain
 * entries in the maps.
 */
const withRgb = (name: string, hex: string): StyleMap => ({
  [`--${name}`]: hex,
  [`--${name}-rgb`]: rgbOf(hex).join(),
});

type SetName =
  | 'primary'
  | 'secondary'
  | 'tertiary'
  | 'success'
  | 'warning'
  | 'danger'
  | 'dark'
  | 'medium'
  | 'light'
  | 'highlighted'
  | 'datetime'
  | 'icon-button';

/**
 * The compiler demands a base for each name of the union but doesn't check this list, so a new
 * name must be added here too or its variables are never written.
 */
const SET_ORDER: SetName[] = [
  'primary',
  'secondary',
  'tertiary',
  'success',
  'warning',
  'danger',
  'dark',
  'medium',
  'light',
  'highlighted',
  'datetime',
  'icon-button',
];

/** Values that other versions stored or compare with; they don't restate their base colour. */
const LEGACY_RGB: Partial<Record<SetName, string>> = { danger: '245, 61, 61' };
/**
 * Worked out from the bases, dark would be 34,36,40 and light 244,245,248.
 */
const LEGACY_LIGHT_RGB: Partial<Record<SetName, string>> = {
  ...LEGACY_RGB,
  dark: '34, 34, 34',
  light: '244, 244, 244',
};

/**
 * A name missing from rgb passes undefined, and colorSet then falls back to the numbers of the
 * base.
 */
function colorSets(bases: Record<SetName, string>, rgb: Partial<Record<SetName, string>>): StyleMap {
  return Object.assign({}, ...SET_ORDER.map((name) => colorSet(name, bases[name], rgb[name])));
}

const lightBases: Record<SetName, string> = {
  primary: '#ffce00',
  secondary: '#eeeeee',
  tertiary: '#3880ff',
  success: '#1f9d57',
  warning: '#ffb020',
  danger: '#f04141',
  dark: '#222428',
  medium: '#6b7078',
  light: '#f4f5f8',
  highlighted: '#3880ff',
  datetime: '#222428',
  'icon-button': '#3e3e3e',
};

const lightSurfaces = (): StyleMap => ({
  ...steps('#ffffff', '#000000', { 900: '#191919' }),
  ...withRgb('text-color', '#000000'),
  ...withRgb('background-color', '#ffffff'),
  ...withRgb('border-color', '#dcdee3'),
  '--toolbar-background': '#f2f2f2',
  '--item-background': '#ffffff',
  '--tab-bar-background': '#f7f7f7',
  '--card-background': '#ffffff',
  '--item-divider-background-color': '#eef0f3',
  '--item-highlighted-background-color': '#fff6cc',
  '--header-background-color': '#000000',
  '--header-text-color': '#ffffff',
  '--placeholder-color': '#aaa',
  '--search-result-background-color': '#ffffff',
  '--footer-background-animado': '#f2f2f2',
});

const darkBases: Record<SetName, string> = {
  primary: '#ffce00',
  secondary: '#454545',
  tertiary: '#3880ff',
  success: '#2fbf71',
  warning: '#ffb020',
  danger: '#f04141',
  dark: '#f4f5f8',
  medium: '#9aa0a8',
  light: '#222428',
  highlighted: '#ffce00',
  datetime: '#f4f5f8',
  'icon-button': '#dedede',
};

/**
 * Step 700 is left out of the root map, so a dark theme sets it only through its iOS and Android
 * maps.
 */
const darkSurfaces = (): StyleMap => ({
  ...steps('#000000', '#ffffff', { 700: null }),
  ...withRgb('text-color', '#fdfdfd'),
  ...withRgb('background-color', '#000000'),
  ...withRgb('border-color', '#333333'),
  '--toolbar-background': '#0d0d0d',
  '--item-background': '#000000',
  '--tab-bar-background': '#1f1f1f',
  '--card-background': '#1c1c1d',
  '--item-divider-background-color': '#1a1a1b',
  '--item-highlighted-background-color': '#3a3200',
  '--header-background-color': '#3e3e3e',
  '--background-text-area': '#1c1c1d',
  '--color-text-area': '#fdfdfd',
  '--placeholder-color': '#aaa',
  '--search-result-background-color': '#1c1c1d',
  '--footer-background-animado': '#1c1c1d',
});

const darkIos = (): StyleMap => ({
  ...withRgb('background-color', '#000000'),
  ...withRgb('text-color', '#ffffff'),
  ...steps('#000000', '#ffffff'),
  '--toolbar-background': '#0d0d0d',
  '--item-background': '#000000',
  '--card-background': '#1c1c1d',
});

/**
 * The ramp starts at this map's own background, #121212: step 50 is 18 + 237 * 0.05 = 29.85,
 * rounded to #1e1e1e.
 */
const darkMd = (): StyleMap => ({
  ...withRgb('background-color', '#121212'),
  ...withRgb('text-color', '#ffffff'),
  '--border-color': '#222222',
  ...steps('#121212', '#ffffff'),
  '--item-background': '#1e1e1e',
  '--toolbar-background': '#1f1f1f',
  '--tab-bar-background': '#1f1f1f',
  '--card-background': '#1e1e1e',
});

// Each works its values out when it is put on: a start needs those of one.
const light = (
  name: string,
  bases: Record<SetName, string>,
  rgb: Partial<Record<SetName, string>> = {},
  own: StyleMap = {},
): ThemeScheme => ({
  name,
  mode: 'light',
  // Each read builds new maps, so changing a returned one leaves the theme as it was. The theme's
  // own values are spread last and win over the shared surfaces.
  get style() {
    return { root: { ...colorSets(bases, rgb), ...lightSurfaces(), ...own }, ios: {}, md: {} };
  },
});

const dark = (name: string, bases: Record<SetName, string>): ThemeScheme => ({
  name,
  mode: 'dark',
  get style() {
    const root = { ...colorSets(bases, LEGACY_RGB), ...darkSurfaces() };
    return { root, ios: darkIos(), md: darkMd() };
  },
});

export const defaultLightTheme = light('default', lightBases, LEGACY_LIGHT_RGB, {
  '--background-text-area': '#f7f8fa',
  '--color-text-area': '#000000',
});

/**
 * Without rgb overrides the numbers follow the bases, so danger becomes 235,68,90.
 */
export const oceanTheme = light('ocean', {
  ...lightBases,
  primary: '#3880ff',
  secondary: '#3dc2ff',
  tertiary: '#5260ff',
  success: '#2dd36f',
  warning: '#ffc409',
  danger: '#eb445a',
  medium: '#666b75',
});

export const defaultDarkTheme = dark('default', darkBases);

export const silverTheme = dark('silver', {
  ...darkBases,
  primary: '#dedede',
  secondary: '#adadad',
  tertiary: '#5c5c5c',
});

/**
 * Names may repeat across modes, as "default" does; a theme is identified by name and mode
 * together.
 */
export const themes: ThemeScheme[] = [defaultLightTheme, defaultDarkTheme, oceanTheme, silverTheme];
