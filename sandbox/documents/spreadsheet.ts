/*
 * Builds an XLSX workbook as a handful of XML texts and hands them to `zip`. Each row goes through
 * `line`, which gives every cell its place and style, and `cell`, which picks the XML by the type
 * of the value. Styles are plain numbers that point into the style part, so the constants and that
 * part have to change together.
 */
import { zip } from './zip.ts';

export type Cell = string | number | Date | null | undefined;

export interface Column {
  title: string;
  /** In characters. */
  width?: number;
  /** Amounts are shown in euros. */
  money?: boolean;
}

export const SPREADSHEET = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';
const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const RELATIONS = 'http://schemas.openxmlformats.org/package/2006/relationships';
const DOCUMENT = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const TYPES = 'application/vnd.openxmlformats-officedocument.spreadsheetml';
/**
 * Places in `cellXfs` of `xl/styles.xml`, counted from 0: a format inserted there in the middle
 * would shift the look of those behind it.
 */
const [PLAIN, BOLD, MOMENT, MONEY, WORDS] = [0, 1, 2, 3, 4];
/** What a spreadsheet would calculate as soon as somebody touches it. */
const FORMULA = /^[=+\-@]/;

// Control characters can't stand in XML, not even escaped.
const CONTROL = /[\x00-\x08\x0b\x0c\x0e-\x1f]/g;
/**
 * The ampersand goes first, or the `&lt;` made from `<` would turn into `&amp;lt;`. Quotes are
 * escaped because the sheet's name stands inside an attribute.
 */
const escape = (text: string) =>
  text.replace(CONTROL, '').replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('"', '&quot;');

/** Column 0 is A, column 26 is AA. */
const letters = (index: number): string =>
  (index > 25 ? letters(Math.floor(index / 26) - 1) : '') + String.fromCharCode(65 + (index % 26));

/** Days since 1900 as spreadsheets count them, in local time. */
const serial = (date: Date) => (date.getTime() - date.getTimezoneOffset() * 60_000) / 86_400_000 + 25_569;

function cell(value: Cell, place: string, style: number): string {
  // An empty cell can be left out, since each of the others names its own place. Zero is not empty
  // and is written.
  if (value === null || value === undefined || value === '') return '';
  // A date keeps its own format whatever the column asks for.
  if (value instanceof Date) return `<c r="${place}" s="${MOMENT}"><v>${serial(value)}</v></c>`;
  if (typeof value === 'number') return `<c r="${place}" s="${style}"><v>${value}</v></c>`;
  // A text such as `-5` or `=A1` in a plain column gets the text format, so that it stays text
  // when edited. Titles stay bold, and texts in a money column keep that style.
  const look = style === PLAIN && FORMULA.test(value) ? WORDS : style;
  return `<c r="${place}" s="${look}" t="inlineStr"><is><t xml:space="preserve">${escape(value)}</t></is></c>`;
}

/** A workbook with one sheet: bold titles that stay in sight, and a filter over them. */
export function spreadsheet(
  name: string,
  columns: readonly Column[],
  rows: readonly (readonly Cell[])[],
): Buffer {
  // `index` is the sheet's row, counted from 1, while `at` counts columns from 0: the second cell
  // of row 3 is `B3`.
  const line = (cells: readonly Cell[], index: number, style: (column: number) => number) =>
    `<row r="${index}">${cells.map((value, at) => cell(value, letters(at) + index, style(at))).join('')}</row>`;
  const widths = columns.map(
    ({ width = 14 }, at) => `<col min="${at + 1}" max="${at + 1}" width="${width}" customWidth="1"/>`,
  );
  const titles = columns.map(({ title }) => title);
  // The titles take row 1, so the first data row is 2. A row may be shorter than `columns` but not
  // longer: a cell without its column would throw here.
  const body = rows.map((cells, at) =>
    line(cells, at + 2, (column) => (columns[column].money ? MONEY : PLAIN)),
  );
  // Titles included: three columns and ten rows give `A1:C11`.
  const range = `A1:${letters(columns.length - 1)}${rows.length + 1}`;
  // The names are paths inside the archive; the content types and relationships refer to them, so
  // renaming a part means changing those too.
  return zip({
    '[Content_Types].xml': `${HEAD}<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/workbook.xml" ContentType="${TYPES}.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="${TYPES}.worksheet+xml"/><Override PartName="/xl/styles.xml" ContentType="${TYPES}.styles+xml"/></Types>`,
    '_rels/.rels': `${HEAD}<Relationships xmlns="${RELATIONS}"><Relationship Id="rId1" Type="${DOCUMENT}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    'xl/workbook.xml': `${HEAD}<workbook xmlns="${MAIN}" xmlns:r="${DOCUMENT}"><sheets><sheet name="${escape(name)}" sheetId="1" r:id="rId1"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': `${HEAD}<Relationships xmlns="${RELATIONS}"><Relationship Id="rId1" Type="${DOCUMENT}/worksheet" Target="worksheets/sheet1.xml"/><Relationship Id="rId2" Type="${DOCUMENT}/styles" Target="styles.xml"/></Relationships>`,
    'xl/styles.xml': `${HEAD}<styleSheet xmlns="${MAIN}"><numFmts count="2"><numFmt numFmtId="164" formatCode="dd/mm/yyyy\\ hh:mm"/><numFmt numFmtId="165" formatCode="#,##0.00\\ &quot;€&quot;"/></numFmts><fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border/></borders><cellStyleXfs count="1"><xf/></cellStyleXfs><cellXfs count="5"><xf/><xf fontId="1" applyFont="1"/><xf numFmtId="164" applyNumberFormat="1"/><xf numFmtId="165" applyNumberFormat="1"/><xf numFmtId="49" applyNumberFormat="1" quotePrefix="1"/></cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`,
    'xl/worksheets/sheet1.xml': `${HEAD}<worksheet xmlns="${MAIN}"><sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews><cols>${widths.join('')}</cols><sheetData>${line(titles, 1, () => BOLD)}${body.join('')}</sheetData><autoFilter ref="${range}"/></worksheet>`,
  });
}
