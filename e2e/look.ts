/*
 * Measures how readable the texts of a page are, and sets the theme they are shown in. seenTexts
 * takes a screenshot and hands it to readTexts, which runs in the browser, walks through the
 * document and its shadow roots and passes the texts it meets to look. There, what is out of sight
 * or switched off is dropped, and the computed colour is compared with the picture. The page has
 * to stand still in between, since positions read from the document are looked up in the
 * screenshot.
 */
import type { Page } from '@playwright/test';

export interface SeenText {
  text: string;
  /** Between the text and what is behind it, as painted. */
  contrast: number;
  /** Large or bold letters are read with less. */
  needed: number;
  cut: boolean;
}

export interface Theme {
  mode: 'light' | 'dark';
  name: string;
}

/** Chooses the theme as the display settings do; it shows from the next start on. */
export async function chooseTheme(page: Page, { mode, name }: Theme): Promise<void> {
  await page.emulateMedia({ colorScheme: mode });
  // The mode's own entry overwrites its default: dark with silver stores light as default and dark
  // as silver.
  await page.evaluate(
    (settings) =>
      new Promise<void>((resolve, reject) => {
        // The app must have created this database before: opened for the first time from here it
        // would be empty, and the transaction on values would throw.
        const opening = indexedDB.open('quendra', 1);
        opening.onerror = () => reject(opening.error);
        opening.onsuccess = () => {
          const writing = opening.result.transaction('values', 'readwrite');
          writing.objectStore('values').put(settings, 'com.quendra.app.app_theme');
          // Resolves on the commit, not on the put, so a reload right after finds the settings.
          writing.oncomplete = () => resolve();
        };
      }),
    { light: 'default', dark: 'default', [mode]: name, mode, statusBarVisible: true, textZoom: 100 },
  );
}

/** Every text that can be seen on the page, placeholders too, what is switched off excepted. */
export async function seenTexts(page: Page): Promise<SeenText[]> {
  // With scale css one pixel of the picture is one CSS pixel, so element rectangles can be used on
  // it unchanged.
  const picture = (await page.screenshot({ scale: 'css', caret: 'hide' })).toString('base64');
  // The function is sent as source text, so it can use nothing from this module but what is passed
  // in.
  return page.evaluate(readTexts, picture);
}

/** Runs in the page. The background is what the screenshot shows most of around the letters. */
async function readTexts(picture: string): Promise<SeenText[]> {
  type Colour = [number, number, number, number];
  const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
  const image = new Image();
  image.src = `data:image/png;base64,${picture}`;
  await image.decode();
  [canvas.canvas.width, canvas.canvas.height] = [image.width, image.height];
  canvas.drawImage(image, 0, 0);
  const one = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;

  const colourOf = (css: string): Colour => {
    // Without clearing, a translucent colour would mix with the one painted before.
    one.clearRect(0, 0, 1, 1);
    one.fillStyle = css;
    one.fillRect(0, 0, 1, 1);
    const [r, g, b, a] = one.getImageData(0, 0, 1, 1).data;
    return [r, g, b, a / 255];
  };
  // Counts identical colours in the rectangle and takes the most frequent, as letters usually
  // cover less than the ground between them. A gradient or photo behind the text yields whichever
  // single shade occurs most.
  const backgroundOf = ({ x, y, width, height }: DOMRect): Colour => {
    const { data } = canvas.getImageData(x, y, Math.max(width, 1), Math.max(height, 1));
    const seen = new Map<string, number>();
    for (let at = 0; at < data.length; at += 4) {
      // Below the window's edge there is no picture.
      if (!data[at + 3]) continue;
      const colour = data.slice(at, at + 3).join();
      seen.set(colour, (seen.get(colour) ?? 0) + 1);
    }
    const [most] = [...seen].sort(([, a], [, b]) => b - a)[0];
    return [...most.split(',').map(Number), 1] as Colour;
  };
  const luminance = (colour: number[]) => {
    const [r, g, b] = colour.map((channel) => {
      const share = channel / 255;
      return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
    });
    return 0.2126 * r + 0.7152 * g + 0.0722 * b;
  };
  // Mixes the ink into the ground by its alpha and the opacity, then takes the WCAG ratio. Black
  // on white gives 1.05 / 0.05 = 21; at half opacity it becomes a mid grey and about 4.
  const contrastOf = (ink: Colour, ground: Colour, opacity: number) => {
    const share = ink[3] * opacity;
    const painted = [0, 1, 2].map((at) => ink[at] * share + ground[at] * (1 - share));
    const [light, dark] = [luminance(painted), luminance(ground.slice(0, 3))].sort((a, b) => b - a);
    return (light + 0.05) / (dark + 0.05);
  };

  const isOpaque = (element: Element) => colourOf(getComputedStyle(element).backgroundColor)[3] > 0.5;

  /** Up the page as it is painted: a slotted text has the colour of its slot. */
  const above = (node: Node): Element | null =>
    (node as Element | Text).assignedSlot ??
    node.parentElement ??
    (node.getRootNode() as ShadowRoot).host ??
    null;
  const ancestors = (element: Element) => {
    const line: Element[] = [];
    for (let next: Element | null = element; next; next = above(next)) line.push(next);
    return line;
  };
  const region = (line: Element[]) =>
    line.find(({ localName }) =>
      /^ion-(header|content|footer|alert|popover|menu|toast|modal)$/.test(localName),
    );
  // elementFromPoint stops at a shadow host, so this goes down root by root until nothing deeper
  // is met.
  const hit = (x: number, y: number) => {
    let found = document.elementFromPoint(x, y);
    for (let root = found?.shadowRoot; root; root = found?.shadowRoot) {
      const inner: Element | null = root.elementFromPoint(x, y);
      if (!inner || inner === found) break;
      found = inner;
    }
    return found;
  };

  const texts: SeenText[] = [];
  const look = (text: string, rect: DOMRect, element: Element, pseudo?: string) => {
    const [x, y] = [rect.x + rect.width / 2, rect.y + rect.height / 2];
    if (rect.width < 2 || rect.height < 2 || x < 0 || y < 0 || x > innerWidth || y > innerHeight) return;
    const line = ancestors(element);
    const met = hit(x, y);
    // Another region at the middle of the text means that, for example, an alert lies over the
    // page; what is behind it isn't judged.
    if (!met || region(ancestors(met)) !== region(line)) return;
    // A button that floats above a list has a ground of its own.
    const isCovered = [rect.left + 1, rect.right - 1].some((side) => {
      const over = hit(side, y);
      return (
        !!over &&
        ancestors(over).some((one) => !line.includes(one) && isOpaque(one) && !one.contains(element))
      );
    });
    if (isCovered) return;
    const off = (one: Element) =>
      one.matches(':disabled, [aria-disabled=true]') ||
      /(^| )[\w-]+-disabled( |$)/.test(one.getAttribute('class') ?? '');
    if (line.some(off)) return;
    const style = getComputedStyle(element, pseudo);
    // Opacity multiplies up the line: 0.5 inside 0.5 leaves 0.25.
    const opacity = line.reduce((share, one) => share * Number(getComputedStyle(one).opacity), 1);
    if (!opacity) return;
    const size = parseFloat(style.fontSize);
    const large = size >= 24 || (size >= 18.6 && Number(style.fontWeight) >= 700);
    // What can be moved into sight isn't cut.
    const scroller = line.findIndex(
      (one) => /auto|scroll/.test(getComputedStyle(one).overflowX) && one.scrollWidth > one.clientWidth,
    );
    // Looks for clipping below the nearest sideways scroller, or along the whole line if there is
    // none. One pixel of overhang is tolerated, and boxes up to 2 pixels wide are left out.
    const cutter = line.slice(0, scroller < 0 ? undefined : scroller).find((one) => {
      const box = one.getBoundingClientRect();
      const clips = getComputedStyle(one).overflowX !== 'visible' && box.width > 2;
      return clips && (rect.right > box.right + 1 || rect.left < box.left - 1);
    });
    // What ends in an ellipsis on purpose has its whole text as a tooltip.
    const cut = !!cutter && getComputedStyle(cutter).textOverflow !== 'ellipsis';
    // A placeholder isn't an element of the line, so its own opacity comes on top.
    const own = pseudo ? opacity * Number(style.opacity) : opacity;
    texts.push({
      text,
      contrast: contrastOf(colourOf(style.color), backgroundOf(rect), own),
      needed: large ? 3 : 4.5,
      cut,
    });
  };

  const visit = (root: Document | ShadowRoot) => {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
    const range = document.createRange();
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      if (node instanceof Element) {
        // A tree walker doesn't enter shadow roots by itself.
        if (node.shadowRoot) visit(node.shadowRoot);
        if (node.matches('input, textarea') && !(node as HTMLInputElement).value) {
          const { placeholder } = node as HTMLInputElement;
          if (placeholder) look(placeholder, node.getBoundingClientRect(), node, '::placeholder');
        }
      } else if (
        node.textContent?.trim() &&
        node.parentElement?.checkVisibility({ visibilityProperty: true })
      ) {
        // The range measures the letters; the parent's box could hide that they hang over.
        range.selectNodeContents(node);
        look(node.textContent.trim(), range.getBoundingClientRect(), above(node)!);
      }
    }
  };
  visit(document);
  return texts;
}
