import { booleanAttribute, Component, Input } from '@angular/core';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { addIcons } from 'ionicons';
import { addCircle, removeCircleOutline } from 'ionicons/icons';
import type { DetailRow } from './detail-row';
import { type Link, type LinkSet, notLinked, removeLink, shownLinks } from './links';

addIcons({ addCircle, removeCircleOutline });

/** A record page that has links. */
export type LinkedRecord<Row extends EntityRow> = Pick<
  DetailRow<Row>,
  'markAsDirty' | 'row' | 'service' | 'showAlert'
>;

/**
 * The rows linked to a record, under a title that folds them away; they are picked, and asked about before they go:
 *
 *     <link-list [record]="this" [of]="links.flotas" [enabled]="user.isSuper" />
 */
@Component({
  selector: 'link-list',
  imports: [IonIcon, TranslatePipe],
  host: { class: 'section' },
  template: `
    <div class="section-head">
      <button
        type="button"
        class="section-title"
        [attr.aria-expanded]="expanded"
        (click)="expanded = !expanded"
      >
        <i class="chevron chevron-forward" [class.chevron-turned]="expanded"></i>
        {{ of.title | translate }} <span>( {{ links.length }} )</span>
      </button>
      @if (enabled) {
        <button type="button" class="tool" [attr.aria-label]="'buttons.add' | translate" (click)="add()">
          <ion-icon name="add-circle" aria-hidden="true" />
        </button>
      }
    </div>
    @if (expanded) {
      @for (link of links; track identity(link)) {
        <div class="linked-row" [attr.data-changed]="link.idreg === NEW ? 'mine' : null">
          <ion-icon aria-hidden="true" [icon]="of.icon" />
          <span>{{ text(link) }}</span>
          @if (enabled) {
            <button
              type="button"
              class="tool remove"
              [attr.aria-label]="('buttons.delete' | translate) + ' ' + text(link)"
              (click)="remove(link)"
            >
              <ion-icon name="remove-circle-outline" aria-hidden="true" />
            </button>
          }
        </div>
      }
    }
  `,
})
export class LinkList {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- records of any row have links
  @Input({ required: true }) record!: LinkedRecord<any>;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  @Input({ required: true }) of!: LinkSet<any>;
  @Input({ transform: booleanAttribute }) expanded = true;
  protected readonly NEW = NEW;
  /** Links can be added and removed. */
  @Input({ transform: booleanAttribute }) enabled = false;

  get links(): Link[] {
    return shownLinks(this.record.row[this.of.list] as Link[]);
  }

  text(link: Link): string | undefined {
    const { joined, shows } = this.of;
    return (link[joined] as Record<string, string> | undefined)?.[shows];
  }

  /** New links share their key. */
  identity = (link: Link): unknown => (link.idreg === NEW ? link : link.idreg);

  async add(): Promise<void> {
    const { record, of } = this;
    const links = (record.row[of.list] ??= []) as Link[];
    const row = await record.service.pickRow<EntityRow>({
      route: of.route,
      filter: notLinked(of.canReturn ? shownLinks(links) : links, of.key),
    });
    if (!row) return;
    const owner = of.owner && { [of.owner]: record.row.idreg };
    links.push({ idreg: NEW, ...owner, [of.key]: Number(row.idreg), [of.joined]: row });
    record.markAsDirty();
  }

  async remove(link: Link): Promise<void> {
    const { record, of } = this;
    if (!(await record.showAlert({ ...of.question, YesNo: true }))) return;
    removeLink(record.row[of.list] as Link[], link, of.key);
    record.markAsDirty();
  }
}
