import { FormControl, FormGroup } from '@angular/forms';

type Values = Record<string, unknown>;

/**
 * Some forms nest controls whose values the row keeps at its top level, for example two password fields
 * under one validator. These two go from one shape to the other.
 */
export function groupRowByForm<Row extends object>(row: Row, form: FormGroup): Row {
  const grouped = { ...row } as Values;
  for (const [name, group] of groupsOf(form)) {
    const values: Values = {};
    for (const [key, control] of Object.entries(group.controls)) {
      if (!(control instanceof FormControl) || !Object.hasOwn(grouped, key)) continue;
      values[key] = grouped[key];
      delete grouped[key];
    }
    grouped[name] = values;
  }
  return grouped as Row;
}

export function unGroupRowByForm<Row extends object>(value: Row, form: FormGroup): Row {
  const flat = { ...value } as Values;
  for (const [name, group] of groupsOf(form)) {
    const values = (flat[name] ?? {}) as Values;
    delete flat[name];
    for (const [key, control] of Object.entries(group.controls)) {
      const moves = control instanceof FormControl || control instanceof FormGroup;
      if (moves && Object.hasOwn(values, key)) flat[key] = values[key];
    }
  }
  return flat as Row;
}

const groupsOf = (form: FormGroup) =>
  Object.entries(form.controls).filter(
    (entry): entry is [string, FormGroup] => entry[1] instanceof FormGroup,
  );
