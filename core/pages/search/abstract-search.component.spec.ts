/*
 * Tries the base search through a small concrete one, drawn in the real frame with a modal that
 * merely records its answer. What matters is where the form's values come from at each opening and
 * what reaches `dismiss`. The pipe is tried by itself, without a component.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { UntypedFormControl, UntypedFormGroup, Validators } from '@angular/forms';
import type { EntitySchema } from '@core/entity/entity-schema';
import { provideCore } from '@core/testing/core-testing';
import { AbstractSearchComponent } from './abstract-search.component';
import { EvalOrExprPipe } from './eval-or-expr.pipe';
import { SearchFrame } from './search-frame.component';

const schema: EntitySchema = {
  name: 'zonas',
  list: {
    filter: {
      pipe: 'nombre',
      frm: new UntypedFormGroup({
        words: new UntypedFormControl('todo', Validators.required),
        deleted: new UntypedFormControl(false),
      }),
    },
  },
};

@Component({
  imports: [SearchFrame],
  template: `<search-frame [search]="this"><input name="words" /></search-frame>`,
})
class ZonasSearch extends AbstractSearchComponent {
  readonly schema = schema;
}

describe('AbstractSearchComponent', () => {
  const open = (filter?: Record<string, unknown> | null) => {
    const fixture = TestBed.createComponent(ZonasSearch);
    const search = fixture.componentInstance;
    const dismiss = vi.fn(() => Promise.resolve(true));
    search.modal = { dismiss } as never;
    // Left out and null differ: without an argument the setter never runs and the schema's values
    // stay, whereas null resets the form.
    if (filter !== undefined) search.filter = filter;
    fixture.detectChanges();
    return { search, dismiss, host: fixture.nativeElement as HTMLElement };
  };
  beforeEach(() => TestBed.configureTestingModule({ providers: provideCore() }));

  it('starts each time from the schema, and from the last values when there are some', () => {
    open().search.frm.setValue({ words: 'typed', deleted: true });
    expect(open().search.frm.value).toEqual({ words: 'todo', deleted: false });
    // `patchValue` touches the named control alone; `deleted` keeps the schema's false.
    expect(open({ words: 'last' }).search.frm.value).toEqual({ words: 'last', deleted: false });
    // A reset gives null in both controls, not the values they were built with.
    expect(open(null).search.frm.value).toEqual({ words: null, deleted: null });
  });

  it('answers its values once they are valid, or nothing when it is closed', () => {
    // Empty words fail `Validators.required`, so the first Enter must not close anything.
    const { search, dismiss, host } = open({ words: '' });
    // The event has to bubble, since the input has no handler of its own in the template.
    const enter = () =>
      host
        .querySelector('input')!
        .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    enter();
    expect(dismiss).not.toHaveBeenCalled();
    search.frm.patchValue({ words: 'centro' });
    enter();
    expect(dismiss).toHaveBeenLastCalledWith({ words: 'centro', deleted: false });
    host.querySelector<HTMLElement>('#dismissModalButton')!.click();
    expect(dismiss).toHaveBeenLastCalledWith(undefined);
  });
});

describe('EvalOrExprPipe', () => {
  // A missing value counts as true, while an explicit false stays false.
  it.each([
    [undefined, true],
    ['text', 'text'],
    [false, false],
    [{ expr: '1 + 2' }, 3],
  ])('shows %j as %j', (value, shown) => expect(new EvalOrExprPipe().transform(value)).toBe(shown));
});
