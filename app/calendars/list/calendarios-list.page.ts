/*
 * Lists the calendar names that the user has stored, and lets them be added or removed once the
 * phone grants access to its calendars. Access is asked for on entering the page, and again when
 * the app comes back to the front without it. After each change the calendar service loads again,
 * so that its matches, and with them the faded rows here, follow what is stored. Names without a
 * calendar on this device are shown faded.
 */
import { Component, inject } from '@angular/core';
import { MiPerfilService } from '@app/mi-perfil/mi-perfil.service';
import { showOverlay } from '@core/base/show-overlay';
import { NEW } from '@core/entity/entity-schema';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { ListParts } from '@core/pages/list/list-parts';
import { AppPlugin } from '@core/plugins/app.plugin';
import { GeolocationPlugin } from '@core/plugins/geolocation.plugin';
import { IonButton } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import type { Calendario, DeviceCalendar } from '../calendar.model';
import { calendariosSchema } from '../calendarios.schema';
import { CalendarsService } from '../calendars.service';

/** The calendars that get a copy of each booking. They are chosen on a phone; here one sees which. */
@Component({
  selector: 'app-calendarios-list',
  imports: [...ListParts, IonButton, TranslatePipe],
  styles: `
    p {
      color: var(--muted);
      margin: 0;
      padding: var(--space-3) var(--space-4);
    }
    .elsewhere {
      opacity: var(--faded);
    }
  `,
  template: `
    <list-frame help="mis-calendarios" [list]="this" [showAdd]="calendarPermitted">
      <ng-template listSlot="toolbar">
        <p>{{ 'calendarios.calendariosText' | translate }}</p>
      </ng-template>
      <ng-template [listRow]="this" let-calendario>
        <i start rowIcon="calendar-outline" [class.elsewhere]="!isMatched(calendario)"></i>
        <h3 [class.elsewhere]="!isMatched(calendario)" [colorized]="filter">{{ calendario.calendario }}</h3>
        @if (calendarPermitted) {
          <i end rowIcon="trash-outline" label="buttons.delete"></i>
        }
      </ng-template>
      <ng-template listSlot="empty">
        <p>{{ 'calendarios.noHayCalendarios' | translate }}</p>
      </ng-template>
      @if (isPhone && !calendarPermitted) {
        <ng-template listSlot="footer">
          <ion-button expand="block" id="openSettings" (click)="openSettings()">
            {{ 'launchNavigator.openSettings' | translate }}
          </ion-button>
        </ng-template>
      }
    </list-frame>
  `,
})
export class CalendariosListPage extends AbstractListComponent<Calendario> {
  override readonly service = inject(MiPerfilService);
  override readonly schema = calendariosSchema;
  private readonly calendars = inject(CalendarsService);
  /**
   * Used here just to open the phone's settings.
   */
  private readonly geolocation = inject(GeolocationPlugin);
  /**
   * Read once, as the kind of device doesn't change while the page is open.
   */
  protected readonly isPhone = this.service.user.device.instant.isRealPhone;
  /** A click takes a calendar out: there is nothing more to see of it. */
  override canDetail = false;
  /** The phone lets the console read and write its calendars. */
  calendarPermitted = false;

  constructor() {
    super();
    this.subscriptions.push(
      inject(AppPlugin).stateChangedSubject.subscribe(({ isActive }) => {
        // Back from the phone's settings.
        if (isActive && !this.calendarPermitted) void this.checkPermissions();
      }),
    );
  }

  /**
   * Runs at each entry and not just the first, since Ionic may keep a page alive and access can
   * change in between.
   */
  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    void this.checkPermissions();
  }

  async checkPermissions(): Promise<boolean> {
    const { calendars } = this;
    // The system's dialog is asked for only when there is no access yet.
    this.calendarPermitted = (await calendars.hasAccess()) || (await calendars.requestReadWritePermission());
    // Awaited before answering, so that the matches are there for whoever goes on from here.
    if (this.calendarPermitted) await calendars.load();
    return this.calendarPermitted;
  }

  /**
   * Compared by name, as a stored row knows no id of any phone. While nothing is matched every row
   * is faded.
   */
  isMatched({ calendario }: Calendario): boolean {
    return this.calendars.matchedCalendars.some(({ name }) => name === calendario);
  }

  /**
   * The add button opens the phone's calendars in place of an empty form.
   */
  override createNewRow(): void {
    void this.addCalendar();
  }
  /**
   * A row has no page of its own, so selecting it means deleting it. Nothing happens for an empty
   * selection or for the mark of a new row.
   */
  override selectRow(row?: Calendario | typeof NEW | null): void {
    if (row && row !== NEW) void this.deleteRow(row);
  }

  async addCalendar(): Promise<void> {
    if (!this.calendarPermitted) return;
    // The component is imported only when it is needed, and what it closes with is the picked
    // calendar.
    const picked = await showOverlay<DeviceCalendar>(this.service, 'calendars', async () => {
      const { DeviceCalendarsListComponent } = await import('./device-calendars-list.component');
      return this.modalCtrl.create({ component: DeviceCalendarsListComponent });
    });
    // Closed without a choice.
    if (!picked) return;
    // Just the name is stored: the id of the picked calendar would mean nothing on another phone.
    const row: Calendario = { idreg: NEW, idUser: Number(this.service.user.idreg), calendario: picked.name };
    await this.saveRow(row).catch((error: unknown) => this.tellFailure(error));
    // Also after a save that failed and was told: the matches then simply come out as they were.
    await this.calendars.load();
  }

  /**
   * Loading again makes the service drop the calendar, which would otherwise keep getting bookings
   * until the next start. It is done even if the deletion was called off, and the caller still
   * gets the outcome of the deletion itself.
   */
  override async deleteRow(row: Calendario): Promise<boolean> {
    if (!this.calendarPermitted) return false;
    const isDeleted = await super.deleteRow(row);
    await this.calendars.load();
    return isDeleted;
  }

  async openSettings(): Promise<void> {
    await this.geolocation.openSettings();
  }
}
