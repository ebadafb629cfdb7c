import { Component, EventEmitter, inject, Output, ViewChild } from '@angular/core';
import type { Params } from '@angular/router';
import { ServiciosService } from '@app/servicios/servicios.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { mayTakeFocus, openIn } from '@core/base/panel-window';
import { expectKeys, forgetKeys } from '@core/base/type-ahead';
import { PagePanel } from '@core/pages/panels/page-panel.component';
import { Latest } from '@core/util/latest';
import { filter, take } from 'rxjs';
import { CallCenterService, type ReservaRequest, type TripsPanel } from '../call-center.service';
import { lookUpsOf } from '../look-ups';
import { type LookUps, resolveReservarInitialization } from '../reglas/for-whom';

const BOOKING = 'app-reservar';
/** Of what lies over the trips only a booking says that it is confirmed and goes on by itself. */
type OpenedPage = AbstractComponent & { readonly isConfirming?: boolean };

/** The trips, and over them whatever is opened from there: a trip, its history, and every booking of the console. */
@Component({
  selector: 'app-call-center-servicios',
  imports: [PagePanel],
  styleUrl: './call-center-servicios.component.css',
  template: `
    <app-panel route="servicios" [contrastarTitulos]="contrastarTitulos" (pageMade)="followPage($event)" />
  `,
})
export class CallCenterServiciosComponent extends AbstractComponent implements TripsPanel {
  private readonly servicios = inject(ServiciosService);
  /** Something is about to open here. */
  @Output() readonly wanted = new EventEmitter<void>();
  @ViewChild(PagePanel, { static: true }) panel!: PagePanel;
  /** Only the newest request opens a booking. */
  private readonly latest = new Latest();
  private booking?: OpenedPage;
  /** The trips of whoever called last. */
  private ofCaller?: object;
  /** Open questions for whom a taxi is wanted. */
  private questions = 0;

  constructor() {
    super();
    this.follow(inject(CallCenterService).reservaRequested, (request) => {
      this.show();
      void openIn(this.panel, () => this.openReserva(request));
    });
  }

  followPage(page: AbstractComponent): void {
    if (page.elementRef.nativeElement.localName === BOOKING) this.booking = page;
  }

  show(): void {
    this.wanted.emit();
  }

  /** A booking that was confirmed goes on below the next one: nobody waits for it. */
  makeWay(): Promise<boolean> {
    const { booking } = this;
    return booking && !booking.isConfirming ? this.panel.leave(booking) : Promise.resolve(true);
  }

  async openCaller(queryParams: Params): Promise<void> {
    const { panel, router } = this;
    const address = router.createUrlTree(['/servicios'], { queryParams });
    this.show();
    if (panel.url === router.serializeUrl(address)) return;
    await openIn(panel, async () => {
      if (this.ofCaller && !(await panel.leave(this.ofCaller))) return;
      this.ofCaller = await panel.open(address);
    });
  }

  async openReserva(request: ReservaRequest): Promise<void> {
    const { servicios } = this;
    if (servicios.isCalendarioRequired) return void servicios.calendars?.alertCalendarioObligatorio();
    const isNewest = this.latest.begin();
    // Nobody waits for the answer to the one before.
    if (this.questions) this.panel.moved.next();
    const { host } = request;
    let isOpen = false;
    if (host) host.preloading = 'reservar';
    // What is typed from here on is for the booking.
    expectKeys({ selector: BOOKING });
    try {
      const found = await resolveReservarInitialization(request, this.lookUps);
      const isWanted = () => isNewest() && !this.destroyed;
      if (!found || !isWanted() || !(await this.makeWay()) || !isWanted()) return;
      expectKeys({ hasEnter: true, selector: BOOKING });
      const address = this.router.createUrlTree(['/reservar', 'new']);
      const initialization = { ...found, callCenter: true };
      isOpen = !!(await this.panel.open(address, { inputs: { initialization }, isApart: true }));
      if (isOpen) this.followBooking(() => isNewest() && request.goOn?.());
    } finally {
      if (host) host.preloading = false;
      if (isNewest() && !isOpen) forgetKeys();
    }
  }

  /** Once nothing over the trips asks for anything any more, whoever has booked goes on. */
  private followBooking(goOn: () => unknown): void {
    const { panel } = this;
    const whenGone = panel.moved.pipe(
      filter(() => panel.opened.every((page: OpenedPage) => page.isConfirming)),
      take(1),
    );
    this.follow(whenGone, () => mayTakeFocus(panel.element) && goOn());
  }

  private readonly answers = lookUpsOf(this.servicios);
  private readonly lookUps: LookUps = {
    ...this.answers,
    choose: (...question) => {
      this.questions++;
      return this.answers.choose(...question).finally(() => this.questions--);
    },
  };
}
