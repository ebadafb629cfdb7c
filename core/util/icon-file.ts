/** Where an icon's picture lies: a name without a path is one of the screen kit's own. */
export const iconFile = (name: string): string => (/[./]/.test(name) ? name : `svg/${name}.svg`);
