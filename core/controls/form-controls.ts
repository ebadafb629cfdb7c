import { BareNumericInputComponent } from './bare-numeric-input.component';
import { CheckboxComponent } from './checkbox.component';
import { DatetimeEditComponent } from './datetime/datetime-edit.component';
import { DatetimeComponent } from './datetime/datetime.component';
import { HintDirective } from './hint.directive';
import { InputComponent } from './input.component';
import { JsonFieldsEditorComponent } from './json-fields/json-fields-editor.component';
import { JsonFieldsViewerComponent } from './json-fields/json-fields-viewer.component';
import { NumericInputComponent } from './numeric-input.component';
import { RangeComponent } from './range.component';
import { SegmentComponent } from './segment.component';
import { SelectForeignComponent } from './select-foreign.component';
import { SelectComponent } from './select.component';
import { TextareaComponent } from './textarea.component';
import { ToggleComponent } from './toggle.component';

// A page's compiler reaches the members of the list below through this file alone.
export { BareNumericInputComponent } from './bare-numeric-input.component';
export { CheckboxComponent } from './checkbox.component';
export { DatetimeEditComponent } from './datetime/datetime-edit.component';
export { DatetimeComponent } from './datetime/datetime.component';
export { HintDirective } from './hint.directive';
export { InputComponent } from './input.component';
export { JsonFieldsEditorComponent } from './json-fields/json-fields-editor.component';
export { JsonFieldsViewerComponent } from './json-fields/json-fields-viewer.component';
export { NumericInputComponent } from './numeric-input.component';
export { RangeComponent } from './range.component';
export { SegmentComponent } from './segment.component';
export { SelectForeignComponent } from './select-foreign.component';
export { SelectComponent } from './select.component';
export { TextareaComponent } from './textarea.component';
export { ToggleComponent } from './toggle.component';

/** Every form control, for the `imports` of a record page. */
export const FormControlsBarrel = [
  BareNumericInputComponent,
  CheckboxComponent,
  DatetimeComponent,
  DatetimeEditComponent,
  HintDirective,
  InputComponent,
  JsonFieldsEditorComponent,
  JsonFieldsViewerComponent,
  NumericInputComponent,
  RangeComponent,
  SegmentComponent,
  SelectComponent,
  SelectForeignComponent,
  TextareaComponent,
  ToggleComponent,
] as const;
