import { ReactiveFormsModule } from '@angular/forms';
import { FormControlsBarrel } from '@core/controls/form-controls';
import { LinkList } from './link-list.component';
import { RecordFrame } from './record-frame.component';
import { RecordRow, RecordRows } from './record-rows.component';
import { RecordSection } from './record-section.component';
import { SumLadder, SumStep } from './sum-ladder.component';

// A page's compiler reaches the members of the list below through this file alone.
export { ReactiveFormsModule } from '@angular/forms';
export * from '@core/controls/form-controls';
export { LinkList } from './link-list.component';
export { RecordFrame } from './record-frame.component';
export { RecordRow, RecordRows } from './record-rows.component';
export { RecordSection } from './record-section.component';
export { SumLadder, SumStep } from './sum-ladder.component';

/** What the template of a record page is made of, for its `imports`. */
export const RecordParts = [
  ...FormControlsBarrel,
  LinkList,
  ReactiveFormsModule,
  RecordFrame,
  RecordRow,
  RecordRows,
  RecordSection,
  SumLadder,
  SumStep,
] as const;
