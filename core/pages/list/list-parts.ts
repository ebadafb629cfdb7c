import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonIcon } from '@ionic/angular';
import { Colorized } from './colorized.directive';
import { ListFrame } from './list-frame.component';
import { ListRow, ListSlot } from './list-slots';
import { Track } from './track.directive';

// A page's compiler reaches the members of the list below through this file alone.
export { RowIcon } from '@core/widgets/row-icon.directive';
export { IonIcon } from '@ionic/angular';
export { Colorized } from './colorized.directive';
export { ListFrame } from './list-frame.component';
export { ListRow, ListSlot } from './list-slots';
export { Track } from './track.directive';

/** What the template of a list page is made of, for its `imports`. */
export const ListParts = [Colorized, IonIcon, ListFrame, ListRow, ListSlot, RowIcon, Track] as const;
