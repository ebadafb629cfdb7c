import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { Alignment, Content } from 'pdfmake';
import type { FileAnswer } from '../trips/export.ts';

const require = createRequire(import.meta.url);
const fonts = dirname(require.resolve('@expo-google-fonts/inter/package.json'));
const font = (weight: string) => join(fonts, weight, `Inter_${weight}.ttf`);
const [normal, bold] = [font('400Regular'), font('600SemiBold')];

type Printer = typeof import('pdfmake');
let loaded: Printer | undefined;

/** Loaded by the first document: it takes its time, and a test runner's imports trip over what it requires. */
function printer(): Printer {
  if (loaded) return loaded;
  loaded = require('pdfmake') as Printer;
  loaded.setFonts({ Inter: { normal, bold, italics: normal, bolditalics: bold } });
  // A document fetches nothing, and reads nothing but its fonts.
  loaded.setUrlAccessPolicy(() => false);
  loaded.setLocalAccessPolicy((path: string) => path === normal || path === bold);
  return loaded;
}

const money = (most: number) =>
  new Intl.NumberFormat('es-ES', {
    style: 'currency',
    currency: 'EUR',
    maximumFractionDigits: most,
    useGrouping: 'always',
  } as never);
const [amounts, prices] = [money(2), money(4)];
export const euros = (amount: unknown): string => amounts.format(Number(amount) || 0);
/** What one of many costs can be less than a cent. */
export const unitPrice = (price: unknown): string => prices.format(Number(price) || 0);
export const text = (value: unknown) => (value === null || value === undefined ? '' : String(value));
export const percent = (rate: unknown): string =>
  `${Math.round(Number(rate) * 1000) / 10} %`.replace('.', ',');
export const day = (date: unknown): string =>
  String(date ?? '')
    .slice(0, 10)
    .split('-')
    .reverse()
    .join('/');

export interface Printed {
  title: string;
  content: Content[];
  /** Across every page. */
  watermark?: string;
  isWide?: boolean;
  /** One strip of paper, as long as it needs. */
  isReceipt?: boolean;
}

/** Pages of A4 with Inter, numbered. */
export async function printed(
  name: string,
  { title, content, watermark, isWide, isReceipt }: Printed,
): Promise<FileAnswer> {
  const document = printer().createPdf({
    info: { title },
    content,
    defaultStyle: { font: 'Inter', fontSize: 9, lineHeight: 1.25 },
    ...(isReceipt
      ? { pageSize: { width: 260, height: 'auto' }, pageMargins: 24 }
      : {
          pageSize: 'A4',
          pageOrientation: isWide ? 'landscape' : 'portrait',
          pageMargins: [40, 40, 40, 48],
          footer: (page: number, pages: number) => ({
            text: `${title} · ${page} / ${pages}`,
            alignment: 'center',
            color: '#666',
            fontSize: 8,
            margin: [0, 16, 0, 0],
          }),
        }),
    ...(watermark && { watermark: { text: watermark.toUpperCase(), opacity: 0.12 } }),
  });
  return {
    fileName: `${name}.pdf`,
    fileType: 'pdf',
    base64: (await document.getBuffer()).toString('base64'),
  };
}

/** Rows under titles that stand on every page; what is money or a rate keeps to the right. */
export function table(
  widths: (string | number)[],
  titles: string[],
  rows: string[][],
  right: number[],
): Content {
  const row = (texts: string[], bold?: boolean) =>
    texts.map((text, column) => {
      const alignment: Alignment = right.includes(column) ? 'right' : 'left';
      return { text, bold, alignment };
    });
  return {
    layout: 'lightHorizontalLines',
    margin: [0, 8, 0, 8],
    table: {
      headerRows: 1,
      dontBreakRows: true,
      widths,
      body: [row(titles, true), ...rows.map((texts) => row(texts))],
    },
  };
}
