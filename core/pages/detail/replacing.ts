import { type AbstractControl, FormGroup } from '@angular/forms';
import { escapeHtml } from '@core/util/html';
import { type Clash, valueAt } from './clashes';
import type { DetailForm } from './detail-form';
import { differs } from './pristine';

/** How the fields of a record speak of themselves; its frame knows them. */
export interface FieldsInWords {
  /**
   * What a field is called, or one of the fields in it, and values as it would show them; nothing of a field that
   * doesn't show.
   */
  inWords(
    control: AbstractControl,
    values: readonly unknown[],
    part?: string | number,
  ): { title: string; texts: (string | undefined)[] } | undefined;
}

type Page = Pick<
  DetailForm,
  'fieldWords' | 'frm' | 'localize' | 'pristine' | 'row' | 'showAlert' | 'translate'
>;

/**
 * What somebody else has typed into the fields that were changed here: whoever saves over it is asked first, also when
 * the news came long before.
 */
export class Replacing {
  private readonly noted = new Map<string, Clash & { agreed?: { theirs: unknown } }>();

  constructor(private readonly page: Page) {}

  note(found: readonly Clash[]): void {
    for (const clash of found) {
      // What the page works out by itself isn't asked about.
      const isTyped = partsOf(clash).some(({ path }) => controlAt(this.page.frm, path).control?.dirty);
      if (!clash.title && !clash.field && !isTyped) continue;
      const name = clash.path.join('.');
      this.noted.set(name, { ...this.noted.get(name), ...clash });
    }
  }

  forget(): void {
    this.noted.clear();
  }

  /** Whether what was typed here may take the place of theirs; nothing where there is nothing to be asked. */
  async ask(): Promise<boolean | undefined> {
    const open = [...this.noted.values()].flatMap((clash) => {
      const [theirs, mine] = this.sidesOf(clash);
      const isSettled = !differs(theirs, mine) || (clash.agreed && !differs(clash.agreed.theirs, theirs));
      const text = isSettled ? undefined : this.inWords(clash);
      return text ? { clash, text, theirs } : [];
    });
    if (!open.length) return undefined;
    const { page } = this;
    const lines = new Set(open.map(({ text }) => escapeHtml(text)));
    const message = [page.translate.instant('common.cambiadoPorOtro'), '', ...lines].join('<br>');
    const question = { header: 'common.Atencion', message, YesNo: true, isRisky: true };
    if (!(await page.showAlert(question))) return false;
    for (const { clash, theirs } of open) clash.agreed = { theirs };
    return true;
  }

  private sidesOf(clash: Clash): [theirs: unknown, mine: unknown] {
    const { pristine, row } = this.page;
    const at = (record: unknown) => {
      const values = partsOf(clash).map(({ path }) => valueAt(record, path));
      return clash.group ? values : values[0];
    };
    return [at(pristine), at(row)];
  }

  /** "Pagado: 20,00 € → 30,00 €" */
  private inWords(clash: Clash): string | undefined {
    const { field, group, path, title } = clash;
    if (group && !field) {
      const parts = partsOf(clash).filter((part) => differs(...this.sidesOf(part)));
      return (
        parts
          .map((part) => this.inWords(part))
          .filter(Boolean)
          .join(', ') || undefined
      );
    }
    const { fieldWords, frm, localize, translate } = this.page;
    const say = (key: string) => translate.instant(key) as string;
    const sides = this.sidesOf(clash);
    if (!title && !field) {
      const { control, part } = controlAt(frm, path);
      const said = control && fieldWords?.inWords(control, sides, part);
      return said && (said.texts.includes(undefined) ? said.title : `${said.title}: ${change(said.texts)}`);
    }
    if (!field)
      return change(sides.map((row) => (row ? title!(row, say, localize) : say('common.eliminado'))));
    const { as, label } = field;
    const records = this.sidesOf({ path: path.slice(0, -1) });
    const texts =
      typeof as === 'function'
        ? records.map((record) => (record ? as(record, say, localize) : null) ?? '')
        : sides.map((value) => (as ? localize[as](value as never) : String(value ?? '')));
    // Two ways to say the same.
    if (texts[0] === texts[1]) return undefined;
    return `${title ? `${title(records[0], say, localize)}, ` : ''}${say(label)}: ${change(texts)}`;
  }
}

/** The fields that it is about. */
const partsOf = ({ group, path }: Clash): Clash[] =>
  group?.map((name) => ({ path: [...path.slice(0, -1), name] })) ?? [{ path }];

const change = (texts: readonly (string | undefined)[]): string =>
  texts.map((text) => text || '—').join('\u00a0→ ');

/** A flat row keeps at its top level what its form has in groups. */
function controlAt(
  form: FormGroup,
  [name, ...inner]: Clash['path'],
): { control?: AbstractControl; part?: string | number } {
  const groups = Object.values(form.controls).filter((control) => control instanceof FormGroup);
  const control = form.controls[name] ?? groups.find(({ controls }) => name in controls)?.controls[name];
  return control instanceof FormGroup && inner.length
    ? controlAt(control, inner)
    : { control, part: inner[0] };
}
