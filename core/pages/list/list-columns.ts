type Names<Of> = keyof NonNullable<Of> & string;
type Into = '.' | '?.';
/** Members of a row, or of a record in it: "numero", "empresa?.razonSocial", "apellidos,nombre". */
type FieldOf<Row> = {
  [Name in keyof Row & string]:
    | Name
    | `${Name},${string}`
    | `${Name}${Into}${Names<Row[Name]>}`
    | `${Name}${Into}${Names<Row[Name]>}${Into}${string}`;
}[keyof Row & string];

/** A column of the table view. */
export interface ListColumn<Field extends string = string, Row = unknown> {
  /** Translation key, or the text itself. */
  title?: string | (() => string);
  /** Shows in place of the title, which is then its tooltip; an empty one where the cells speak for themselves. */
  icon?: string;
  /** Beside the icon, where the same one stands over other columns: a translation key. */
  word?: string;
  /** What a tap on the title orders the rows by. */
  field?: Field;
  /** What the server calls it, where `field` is the screen's own; empty if it knows no such thing. */
  serverField?: string | (() => string);
  /** "5rem", or for texts "minmax(8rem, 22rem)": from the least to what they need. */
  width: string;
  /** What its cells say. One that shows more stands in the template of the row, under its name: `<b track="numero">`. */
  cell?(row: Row): string | number | null | undefined;
  /** Figures stand at the right edge, and so does their title. */
  isFigure?: boolean;
  /** The same few words stand on many rows: they leave the eye to the others. */
  isRepeated?: boolean;
  /** Whether there is such a column now; there is without it. Its cells ask the same. */
  shown?: () => boolean;
}

/** The columns by their names, in their order. */
export type ListColumns<Row> = Readonly<Record<string, ListColumn<FieldOf<Row>, Row>>>;
export type Columns = Readonly<Record<string, ListColumn>>;

export const shownColumns = (columns: Columns): [name: string, column: ListColumn][] =>
  Object.entries(columns).filter(([, { shown }]) => !shown || shown());

/** Fails where a cell has no place of its own: it would make a second line of every row. */
export function checkCells(row: Element, grid: string, isTable: boolean): void {
  const names = new Set(grid.match(/'[^']*'/g)?.flatMap((line) => line.slice(1, -1).split(' ')));
  for (const cell of row.querySelectorAll(':scope > :not(.list-handle)')) {
    const name = cell.getAttribute('track');
    if (name === null ? isTable : !names.has(name)) {
      throw new Error(
        `<${cell.localName} track="${name ?? ''}"> has no column: the list has '${[...names].join(' ')}'.`,
      );
    }
  }
}

/**
 * The grid that titles and rows share: "'estado numero' / 2rem 9rem". Room that no column needs stands behind the last
 * text, so that a row keeps together and figures keep the right edge.
 */
export function gridOf(columns: Columns): string {
  const shown = shownColumns(columns);
  const widths = shown.map(([, { width }]) => width);
  const last = widths.map((width) => width.startsWith('minmax')).lastIndexOf(true);
  if (last >= 0 && !widths.join().includes('fr')) widths[last] = widths[last].replace(/, .*/, ', 1fr)');
  return `'${shown.map(([name]) => name).join(' ')}' / ${widths.join(' ')}`;
}
