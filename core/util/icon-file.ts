/**
 * What stands for a thing is drawn in lines, whoever names it, so that icons side by side are of one family. Filled is
 * what is on, chosen or rings.
 */
export const IN_LINES = [
  ...['airplane', 'ban', 'boat', 'business', 'calendar', 'car', 'car-sport', 'id-card'],
  ...['location', 'lock-open', 'mail', 'megaphone', 'navigate-circle', 'paper-plane', 'pencil', 'people'],
  ...['person', 'phone-portrait', 'print', 'send', 'thumbs-down', 'thumbs-up', 'ticket', 'time'],
  ...['train', 'trash', 'wallet'],
];

/** Where an icon's picture lies: a name without a path is one of the screen kit's own. */
export const iconFile = (name: string): string =>
  /[./]/.test(name) ? name : `svg/${name}${IN_LINES.includes(name) ? '-outline' : ''}.svg`;

/** A picture's bare file name is one of the console's own. */
export const iconOf = (icon?: string | null): string | undefined =>
  icon?.includes('.') && !icon.includes('/') ? `assets/icon/${icon}` : icon || undefined;
