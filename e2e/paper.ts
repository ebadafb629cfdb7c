/*
 * Turns a PDF into plain text. The bytes are split into numbered objects, each font's ToUnicode
 * table becomes an array from glyph number to letters, and the drawing commands are then replayed
 * against those arrays. Fonts must be read first, since a glyph number means nothing without its
 * font.
 */
import type { Download } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import { inflateSync } from 'node:zlib';

/** What stands on a printed document, the cells of a table one after the other. */
export const readPaper = async (document: Download): Promise<string> =>
  paperText(await readFile(await document.path()));

export function paperText(document: Buffer): string {
  // Latin-1 gives one character per byte, so packed streams survive the way into a string and
  // back.
  const bytes = document.toString('latin1');
  const objects = new Map<string, string>();
  for (const [, id, body] of bytes.matchAll(/(?:^|\n)(\d+) 0 obj\n(.*?)\nendobj/gs)) objects.set(id, body);
  const streamOf = (body = '') => {
    const [, packed] = /stream\r?\n(.*)\r?\nendstream/s.exec(body) ?? [];
    if (packed === undefined) return '';
    const content = Buffer.from(packed, 'latin1');
    return (body.includes('/FlateDecode') ? inflateSync(content) : content).toString('latin1');
  };

  // Each font has letters of its own.
  const letters = new Map<string, string[]>();
  for (const [, name, id] of bytes.matchAll(/\/(F\d+) (\d+) 0 R/g)) {
    const [, map] = /\/ToUnicode (\d+) 0 R/.exec(objects.get(id) ?? '') ?? [];
    const ranges = streamOf(objects.get(map)).matchAll(/<(\w{4})> <\w{4}> \[(.*?)\]/gs);
    const known: string[] = [];
    // A range from 0003 with the list 0041, 0042 puts A at 3 and B at 4. The hex is big-endian
    // UTF-16 and Node decodes little-endian, hence the swap.
    for (const [, from, list] of ranges)
      for (const [index, [, code]] of [...list.matchAll(/<([\w ]*)>/g)].entries())
        known[parseInt(from, 16) + index] = Buffer.from(code.replace(/ /g, ''), 'hex')
          .swap16()
          .toString('utf16le');
    letters.set(name, known);
  }

  const texts: string[] = [];
  for (const body of objects.values()) {
    let font: string[] = [];
    for (const [, name, shown] of streamOf(body).matchAll(/\/(F\d+) [\d.]+ Tf|\[([^\]]*)\] TJ/g)) {
      if (name) font = letters.get(name) ?? [];
      else {
        // Four hex digits make one glyph: 00030004 is glyphs 3 and 4. Those the font does not list
        // are left out.
        const glyphs = [...shown.matchAll(/<(\w*)>/g)].flatMap(([, hex]) => hex.match(/.{4}/g) ?? []);
        texts.push(glyphs.map((glyph) => font[parseInt(glyph, 16)] ?? '').join(''));
      }
    }
  }
  return texts.join(' ').replace(/\s+/g, ' ');
}

/** "1.234,50 €" */
export const eurosOf = (text: string): number => Number(text.replace(/[^\d,-]/g, '').replace(',', '.'));
