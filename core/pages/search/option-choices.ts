import { FormArray, FormControl, FormGroup } from '@angular/forms';
import type { CodeOption } from '@core/constants/option';

/** For the form of an advanced search: which of these options the found rows may have. None is chosen yet. */
export const optionChoices = (options: readonly CodeOption[]): FormArray =>
  new FormArray(
    options.map(
      ({ display, value }) =>
        new FormGroup({
          display: new FormControl(display),
          value: new FormControl(value),
          selected: new FormControl(false),
        }),
    ),
  );
