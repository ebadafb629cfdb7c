/*
 * Shows the links that a record's row holds in one of its lists, and lets the user add or remove
 * them. The `LinkSet` names the list, the key columns and the texts, so one component serves
 * different kinds of link. Both changes are made on `record.row` itself and mark the record as
 * dirty; storing them is left to the page's own saving, which passes through `linksToSave`.
 */
import { booleanAttribute, Component, Input } from '@angular/core';
import { type EntityRow, NEW } from '@core/entity/entity-schema';
import { IonIcon } from '@ionic/angular';
import type { DetailRow } from './detail-row';
import { type Link, type LinkSet, notLinked } from './links';
import { shownRows, withoutRow } from './own-rows';
import { RecordRow, RecordRows } from './record-rows.component';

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
  imports: [IonIcon, RecordRow, RecordRows],
  host: { style: 'display: contents' },
  template: `
    <record-rows
      folds
      [enabled]="enabled"
      [expanded]="expanded"
      [title]="of.title"
      (add)="add()"
      (remove)="remove($event)"
    >
      <ng-template let-link [recordRow]="links">
        <ion-icon aria-hidden="true" [icon]="of.icon" />
        <span>{{ text(link) }}</span>
      </ng-template>
    </record-rows>
  `,
})
export class LinkList {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- records of any row have links
  @Input({ required: true }) record!: LinkedRecord<any>;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  @Input({ required: true }) of!: LinkSet<any>;
  @Input({ transform: booleanAttribute }) expanded = true;
  /** Links can be added and removed. */
  @Input({ transform: booleanAttribute }) enabled = false;

  get links(): Link[] {
    return shownRows(this.record.row[this.of.list] as Link[]);
  }

  text(link: Link): string | undefined {
    const { joined, shows } = this.of;
    // A link that came without its joined row gives undefined instead of throwing.
    return (link[joined] as Record<string, string> | undefined)?.[shows];
  }

  async add(): Promise<void> {
    const { record, of } = this;
    // A missing list is put on the row first, so that the later push reaches the record.
    const links = (record.row[of.list] ??= []) as Link[];
    // With `canReturn` only the shown links count as taken; otherwise the whole list does.
    const row = await record.service.pickRow<EntityRow>({
      route: of.route,
      filter: notLinked(of.canReturn ? shownRows(links) : links, of.key),
    });
    if (!row) return;
    const owner = of.owner && { [of.owner]: record.row.idreg };
    // The picked row goes along under `joined`, because `text` reads the label from there before
    // anything is stored.
    links.push({ idreg: NEW, ...owner, [of.key]: Number(row.idreg), [of.joined]: row });
    record.markAsDirty();
  }

  async remove(link: Link): Promise<void> {
    const { record, of } = this;
    if (!(await record.showAlert({ ...of.question, YesNo: true, isRisky: true }))) return;
    record.row[of.list] = withoutRow(record.row[of.list] as Link[], link);
    record.markAsDirty();
  }
}
