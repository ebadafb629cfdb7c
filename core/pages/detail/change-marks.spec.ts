/*
 * Takes two fields through being typed in, changed by others, put back, saved and seen, reading
 * the mark that each leaves in `data-changed`.
 */
import { FormControl, FormGroup } from '@angular/forms';
import { ChangeMarks } from './change-marks';

describe('the marks of changed fields', () => {
  const form = new FormGroup({ alias: new FormControl('Marc 8'), telefono: new FormControl('612') });
  const fields = Object.entries(form.controls).map(([name, control]) => {
    return {
      path: [name],
      control,
      valueAccessor: { elementRef: { nativeElement: document.createElement('p') } },
    };
  });
  const marks = new ChangeMarks({ directives: fields as never });
  const shown = () =>
    fields.map(({ valueAccessor }) => valueAccessor.elementRef.nativeElement.dataset['changed']);
  const type = (name: 'alias' | 'telefono', value: string) => {
    form.controls[name].markAsDirty();
    form.controls[name].setValue(value);
  };

  it('tells what its user has changed from what others have, until it is stored or seen', () => {
    vi.useFakeTimers();
    marks.follow(form);
    // The first call only notes the values to compare with; each later `{}` is another object,
    // which counts as a new read.
    marks.stored({});
    expect(shown()).toEqual([undefined, undefined]);
    type('alias', 'Marc 9');
    expect(shown()).toEqual(['mine', undefined]);

    // Set without being dirty, so the change counts as somebody else's.
    form.controls.telefono.setValue('699');
    marks.stored({});
    expect(shown()).toEqual(['mine', 'theirs']);

    // While dirty, alias is still measured against 'Marc 8', so typing that again clears its mark.
    type('alias', 'Marc 8');
    expect(shown()).toEqual([undefined, 'theirs']);
    type('alias', 'Marc 10');
    form.markAsPristine();
    marks.stored({});
    expect(shown()[0]).toBeUndefined();

    // Keys are listened for only after ten seconds, so the first press fades nothing.
    const press = () => document.dispatchEvent(new Event('keydown'));
    press();
    expect(shown()[1]).toBe('theirs');
    vi.advanceTimersByTime(10_000);
    press();
    vi.advanceTimersByTime(400);
    expect(shown()[1]).toBeUndefined();
    marks.end();
    vi.useRealTimers();
  });
});
