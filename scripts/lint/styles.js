/*
 * Finds font sizes, radii, opacities and colours written out in CSS and reports them by line. Both
 * rules hand their text to one scanner: one rule reads the file from disk, the other takes the
 * template under a component's `styles`. The scanner counts lines from zero, and each rule adds
 * the line where its text begins.
 */
import { readFileSync } from 'node:fs';

/**
 * Screens take sizes and colours from `app/styles/tokens.css`: in the styles of app/ no font size, radius, opacity or
 * colour stands by itself.
 */

const ALLOWED = /^(inherit|initial|unset|currentcolor|transparent|none|0|1|100%|50%)$/i;
/**
 * As `rem` also ends in `em`, `1.2rem` first becomes `1.x` and so counts as loose, while `1.2em`
 * passes.
 */
const LOOSE = {
  'font-size': (value) => !/var\(|em$/.test(value.replace(/[\d.]rem$/, 'x')),
  'border-radius': (value) => !value.includes('var('),
  opacity: (value) => !value.includes('var('),
};
const COLOUR = /#[0-9a-f]{3,8}\b|\b(rgba?|hsla?)\(/i;

export function looseStyles(css) {
  const found = [];
  // Comments turn into blanks but keep their line breaks, so the declarations after them still
  // report the right line.
  css
    .replace(/\/\*[\s\S]*?\*\//g, (comment) => comment.replace(/[^\n]/g, ' '))
    .split('\n')
    .forEach((line, at) => {
      for (const [, name, given] of line.matchAll(/(?:^|[\s;{])([\w-]+)\s*:\s*([^;{}]+);?/g)) {
        const value = given.trim();
        if (ALLOWED.test(value)) continue;
        if (LOOSE[name]?.(value) || COLOUR.test(value)) found.push({ line: at, name, value });
      }
    });
  return found;
}

const message = ({ name, value }) => `'${name}: ${value}' is loose: take it from app/styles/tokens.css.`;

/** For files of styles. */
export const styleFile = {
  meta: { type: 'problem', schema: [] },
  create: (context) => ({
    Program() {
      for (const loose of looseStyles(readFileSync(context.filename, 'utf8')))
        context.report({ loc: { line: loose.line + 1, column: 0 }, message: message(loose) });
    },
  }),
};

/** For the styles inside a component. */
export const inlineStyles = {
  meta: { type: 'problem', schema: [] },
  create: (context) => ({
    'Property[key.name="styles"] > TemplateLiteral'(node) {
      for (const loose of looseStyles(node.quasis[0].value.raw))
        context.report({
          loc: { line: node.loc.start.line + loose.line, column: 0 },
          message: message(loose),
        });
    },
  }),
};
