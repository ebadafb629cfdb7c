import { rgbOf } from '../util/color';

/** Pure colour rules behind the phone's status bar. */

interface RgbComponents {
  R: number;
  G: number;
  B: number;
}

/** Components of a colour written "#rrggbb"; any other form gives no numbers. */
export function getRGBComponents(colour: string): RgbComponents {
  const [R, G, B] = rgbOf(colour);
  return { R, G, B };
}

/** Black text on light colours, white on the others and on colours in an unknown form. */
export function idealTextColor(colour: string): '#000000' | '#ffffff' {
  const { R, G, B } = getRGBComponents(colour);
  return 255 - (R * 0.299 + G * 0.587 + B * 0.114) < 105 ? '#000000' : '#ffffff';
}

/** Background of a screen's header, else of its content area; nothing when it has neither. */
export function findBackgroundColor(element: Element): string | undefined {
  const header = element.querySelector('ion-header');
  const target = header ? header.querySelector('ion-toolbar') : element.querySelector('ion-content');
  return target ? getComputedStyle(target).getPropertyValue('--background').trim() : undefined;
}
