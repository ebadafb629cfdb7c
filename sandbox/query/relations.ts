/**
 * The notation of the `rel` parameter: `proveedor{idProveedor}(idUser),[user(nombre,apellidos)]`.
 * An item is a table with an optional alias, join and column list; a bracketed list nests under the
 * item before it.
 */
export interface Relation {
  table: string;
  /** Name given behind "->", empty when there is none. */
  alias: string;
  join: string;
  columns: string;
  children: Relation[];
}

const NO_RELATIONS: readonly Relation[] = [];

/** Names that questions have given to related rows. */
export const aliases = new Set<string>();

const parsed = new Map<string, readonly Relation[]>();

export function parseRelations(text: string | undefined): readonly Relation[] {
  if (!text) return NO_RELATIONS;
  let relations = parsed.get(text);
  if (!relations) {
    relations = new Reader(text).list();
    parsed.set(text, relations);
  }
  return relations;
}

class Reader {
  private position = 0;
  constructor(private readonly text: string) {}

  list(): Relation[] {
    const items: Relation[] = [];
    while (this.position < this.text.length) {
      const char = this.text[this.position];
      if (char === ']') {
        this.position++;
        break;
      }
      if (char === '[') {
        this.position++;
        const nested = this.list();
        const parent = items.at(-1);
        if (parent) parent.children.push(...nested);
        else items.push(...nested);
      } else if (char === ',' || char === ' ') this.position++;
      else items.push(this.item());
    }
    return items;
  }

  private item(): Relation {
    const head = this.until(/[{(,[\]]/);
    const join = this.group('{', '}');
    const columns = this.group('(', ')');
    const [table, alias = ''] = head.split('->').map((part) => part.trim().replace(/\?$/, ''));
    if (alias) aliases.add(alias);
    return { table, alias, join, columns, children: [] };
  }

  private until(end: RegExp): string {
    const start = this.position;
    while (this.position < this.text.length && !end.test(this.text[this.position])) this.position++;
    return this.text.slice(start, this.position);
  }

  private group(open: string, close: string): string {
    if (this.text[this.position] !== open) return '';
    const end = this.text.indexOf(close, this.position);
    const stop = end < 0 ? this.text.length : end;
    const content = this.text.slice(this.position + 1, stop).trim();
    this.position = stop + 1;
    return content;
  }
}
