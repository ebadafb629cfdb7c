export interface PdfLine {
  text: string;
  /** Stands at the right edge of the same line. */
  right?: string;
  size?: number;
  bold?: boolean;
  /** Free space above, in points. */
  above?: number;
}

/** Characters beyond Latin-1 that the standard fonts know. */
const EXTRA: Readonly<Record<string, number>> = { '€': 0x80, '…': 0x85, '’': 0x92, '–': 0x96, '—': 0x97 };

const encode = (text: string) =>
  [...text]
    .map((char) => {
      const code = EXTRA[char] ?? char.charCodeAt(0);
      if (code > 255) return '?';
      return '()\\'.includes(char) ? `\\${char}` : String.fromCharCode(code);
    })
    .join('');

/** Wide enough for digits and short words, which is all that stands on the right. */
const widthOf = (text: string, size: number) =>
  [...text].reduce(
    (sum, char) => sum + (/[ ,.:]/.test(char) ? 0.278 : /[A-Z]/.test(char) ? 0.68 : 0.556),
    0,
  ) * size;

const MARGIN = 24;

/** One page of text, as wide as a receipt and as long as it needs. */
export function pdf(lines: readonly PdfLine[], width = 260): Buffer {
  const spaces = lines.map(({ size = 9, above = 0 }) => size * 1.5 + above);
  const height = spaces.reduce((sum, space) => sum + space, 2 * MARGIN);
  let y = height - MARGIN;
  const drawn = lines.map(({ text, right, size = 9, bold }, index) => {
    y -= spaces[index];
    const font = `/F${bold ? 2 : 1} ${size} Tf`;
    const write = (x: number, part: string) =>
      `BT ${font} ${x.toFixed(1)} ${y.toFixed(1)} Td (${encode(part)}) Tj ET`;
    return [write(MARGIN, text), right && write(width - MARGIN - widthOf(right, size), right)]
      .filter(Boolean)
      .join('\n');
  });
  const content = drawn.join('\n');
  const font = (name: string) => `<</Type/Font/Subtype/Type1/BaseFont/${name}/Encoding/WinAnsiEncoding>>`;
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${width} ${Math.ceil(height)}]/Contents 4 0 R/Resources<</Font<</F1 5 0 R/F2 6 0 R>>>>>>`,
    `<</Length ${content.length}>>\nstream\n${content}\nendstream`,
    font('Helvetica'),
    font('Helvetica-Bold'),
  ];
  let text = '%PDF-1.4\n';
  const offsets = objects.map((object, index) => {
    const offset = text.length;
    text += `${index + 1} 0 obj\n${object}\nendobj\n`;
    return offset;
  });
  const entries = offsets.map((offset) => `${String(offset).padStart(10, '0')} 00000 n \n`);
  const end = `trailer\n<</Size ${objects.length + 1}/Root 1 0 R>>\nstartxref\n${text.length}\n%%EOF\n`;
  text += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${entries.join('')}${end}`;
  return Buffer.from(text, 'latin1');
}
