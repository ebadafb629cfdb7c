import { booleanAttribute, Component, EventEmitter, Input, Output } from '@angular/core';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { ChevronForwardDownComponent } from '@core/widgets/chevron-forward-down.component';
import {
  IonButton,
  IonIcon,
  IonItem,
  IonItemOption,
  IonItemOptions,
  IonItemSliding,
  IonLabel,
} from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircle, removeCircleOutline } from 'ionicons/icons';

addIcons({ addCircle, removeCircleOutline });

/**
 * The rows linked to a record, under a title that folds them away. A link is removed by sliding it, or by the
 * button that shows while the pointer or the focus is on it.
 */
@Component({
  selector: 'link-list',
  imports: [
    ChevronForwardDownComponent,
    IonButton,
    IonIcon,
    IonItem,
    IonItemOption,
    IonItemOptions,
    IonItemSliding,
    IonLabel,
    TranslatePipe,
  ],
  styleUrl: './link-list.component.css',
  template: `
    <header>
      <button type="button" [attr.aria-expanded]="expanded" (click)="expandedChange.emit(!expanded)">
        <chevron-forward-down [expanded]="expanded" />
        {{ title | translate }} <span class="count">( {{ links.length }} )</span>
      </button>
      @if (canAdd) {
        <ion-button fill="clear" [attr.aria-label]="addLabel | translate" (click)="add.emit()">
          <ion-icon slot="icon-only" name="add-circle" />
        </ion-button>
      }
    </header>
    @if (expanded) {
      @for (link of links; track link.idreg === NEW ? link : link.idreg) {
        <ion-item-sliding #sliding [disabled]="!canRemove">
          <ion-item lines="none">
            <ion-icon slot="start" aria-hidden="true" [icon]="icon" />
            <ion-label>{{ text(link) }}</ion-label>
            @if (canRemove) {
              <ion-button
                slot="end"
                fill="clear"
                color="danger"
                [attr.aria-label]="('buttons.delete' | translate) + ' ' + text(link)"
                (click)="remove.emit({ link, sliding })"
              >
                <ion-icon slot="icon-only" name="remove-circle-outline" />
              </ion-button>
            }
          </ion-item>
          <ion-item-options side="end">
            <ion-item-option color="danger" (click)="remove.emit({ link, sliding })">
              <ion-icon slot="icon-only" name="remove-circle-outline" />
            </ion-item-option>
          </ion-item-options>
        </ion-item-sliding>
      }
    }
  `,
})
export class LinkListComponent<Link extends EntityRow> {
  /** Translation key. */
  @Input({ required: true }) title!: string;
  @Input({ required: true }) links!: Link[];
  /** What a link reads. */
  @Input({ required: true }) text!: (link: Link) => string | undefined;
  /** An icon's name, or the path of a picture. */
  @Input() icon = '';
  @Input() expanded = true;
  @Output() readonly expandedChange = new EventEmitter<boolean>();
  @Input({ transform: booleanAttribute }) canAdd = false;
  /** Translation key of what the add button does. */
  @Input() addLabel = 'buttons.add';
  @Input({ transform: booleanAttribute }) canRemove = false;
  @Output() readonly add = new EventEmitter<void>();
  @Output() readonly remove = new EventEmitter<{ link: Link; sliding: IonItemSliding }>();
  readonly NEW = NEW;
}
