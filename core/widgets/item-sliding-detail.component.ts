import { Component, Input } from '@angular/core';
import { IonIcon } from '@ionic/angular';
import { addIcons } from 'ionicons';
import { ellipsisVertical } from 'ionicons/icons';

addIcons({ ellipsisVertical });

/** The hint at the end of a list item that more options lie behind it. */
@Component({
  selector: 'item-sliding-detail',
  imports: [IonIcon],
  template: `<ion-icon [name]="icon" size="small" />`,
  host: { 'aria-hidden': 'true' },
})
export class ItemSlidingDetailComponent {
  @Input() icon = 'ellipsis-vertical';
}
