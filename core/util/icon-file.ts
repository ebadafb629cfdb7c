/** Where an icon's picture lies: a name without a path is one of the screen kit's own. */
export const iconFile = (name: string): string => (/[./]/.test(name) ? name : `svg/${name}.svg`);

/** A picture's bare file name is one of the console's own. */
export const iconOf = (icon?: string | null): string | undefined =>
  icon?.includes('.') && !icon.includes('/') ? `assets/icon/${icon}` : icon || undefined;
