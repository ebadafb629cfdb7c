/*
 * Runs a table of rules against a real form and checks validity, visibility and fixedness after
 * each change. The form writes its values into a plain row, from which the rules then work out
 * their states.
 */
import { FormControl, FormGroup } from '@angular/forms';
import { RecordRules } from './record-rules';

interface Row {
  kind: string;
  share: number | null;
}

const page = (row: Row) => {
  const frm = new FormGroup({ kind: new FormControl(row.kind), share: new FormControl(row.share) });
  // The rules decide from the row, not the form, so it must be up to date before `follow` or
  // `apply` runs; `valueChanges` fires within `setValue`, which sees to that.
  frm.valueChanges.subscribe((value) => Object.assign(row, value));
  return { frm, row };
};

describe('a table of rules', () => {
  it('asks only for what can be filled in, and draws consequences once', () => {
    const record = page({ kind: 'share', share: null });
    const rules = new RecordRules(record, {
      fields: {
        share: { shown: ({ kind }: Row) => kind !== 'none', required: true, right: 'positive' },
        kind: { fixed: ({ kind }) => kind === 'fixed' },
      },
      of: (row) => row,
      locked: ({ kind }) => kind === 'locked',
      following: (before, now) => (before.kind !== now.kind ? { share: null } : {}),
    });
    const { kind, share } = record.frm.controls;
    const choose = (value: string) => {
      kind.setValue(value);
      // From 'share' to 'none', the first call empties `share` and answers true; the second finds
      // `kind` unchanged, applies the rules and answers false, which ends the loop.
      while (rules.follow());
      return [record.frm.valid, rules.shows('share'), rules.isFixed('kind')];
    };
    rules.apply();
    expect(record.frm.valid).toBe(false);
    share.setValue(-2);
    expect(share.hasError('pattern')).toBe(true);
    expect(choose('none')).toEqual([true, false, false]);
    expect(share.value).toBeNull();
    expect(choose('fixed')).toEqual([false, true, true]);
    // Who may only read is asked for nothing.
    expect(choose('locked')).toEqual([true, true, true]);
  });

  it('takes no share below zero, but none', () => {
    const record = page({ kind: '', share: 0 });
    new RecordRules(record, { fields: { share: { right: 'notNegative' } }, of: (row) => row }).apply();
    // `Validators.min` passes over null, so an empty share is valid while -0.03 isn't.
    const isValid = (share: number | null) => (record.frm.patchValue({ share }), record.frm.valid);
    expect([0, 0.1, null, -0.03].map(isValid)).toEqual([true, true, true, false]);
  });
});
