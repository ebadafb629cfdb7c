import type { EntityRow } from '@core/entity/entity-schema';
import { highlightedNodes } from '@core/widgets/highlighted-nodes';
import type { Columns } from './list-columns';
import type { Highlight } from './list-view';

interface TextCell {
  element: HTMLElement;
  text?: string;
  marked?: Highlight | null;
}

/** The cells of a row of which its columns say all there is to say: one element each, touched when it says something else. */
export class TextCells {
  private readonly cells = new Map<string, TextCell>();

  constructor(
    private readonly place: Element,
    /** The words to mark in a field. */
    private readonly marks: (field: string) => Highlight | null,
  ) {}

  show(row: EntityRow, columns: Columns): void {
    for (const [name, column] of Object.entries(columns)) {
      if (!column.cell) continue;
      const isShown = !column.shown || column.shown();
      const cell = this.cells.get(name) ?? (isShown ? this.add(name, columns) : undefined);
      if (!cell) continue;
      if (isShown) draw(cell, String(column.cell(row) ?? ''), this.marks(column.field ?? name));
      else {
        cell.element.remove();
        this.cells.delete(name);
      }
    }
  }

  /** Read aloud, they have the order of the columns. */
  private add(name: string, columns: Columns): TextCell {
    const element = document.createElement('span');
    element.setAttribute('track', name);
    element.style.gridArea = name;
    element.toggleAttribute('end', !!columns[name].isFigure);
    element.classList.toggle('row-quiet', !!columns[name].isRepeated);
    const order = Object.keys(columns);
    const isNext = (other: Element) =>
      order.indexOf(other.getAttribute('track') ?? '') > order.indexOf(name) || other.matches('.list-handle');
    this.place.insertBefore(element, [...this.place.children].find(isNext) ?? null);
    const cell = { element };
    this.cells.set(name, cell);
    return cell;
  }
}

function draw(cell: TextCell, text: string, marked: Highlight | null) {
  if (cell.text === text && cell.marked === marked) return;
  Object.assign(cell, { text, marked });
  cell.element.replaceChildren(...highlightedNodes(text, marked?.match, marked?.options));
}
