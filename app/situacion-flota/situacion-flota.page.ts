/*
 * Keeps the map and the list of the fleet behind one address and passes Ionic's view hooks on to
 * whichever is in front. The address picks the tab and has its view made; a deferred step then
 * enters that view, provided the page itself has been entered. Entering the page tries the same
 * step, so whichever of the two comes last does the work. From entering to leaving, the page holds
 * one subscription to the service's live tracking.
 */
import { Component, inject, ViewChild } from '@angular/core';
import { NavigationEnd } from '@angular/router';
import { NotificationsButton } from '@app/notificaciones/shared/notifications-button.component';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { IonButton, IonIcon } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { filter } from 'rxjs';
import { SituacionFlotaListPage } from './list/situacion-flota-list.page';
import { SituacionFlotaMapPage } from './mapa/situacion-flota-map.page';
import { SituacionFlotaService } from './situacion-flota.service';

type Tab = 'map' | 'list';

/** The fleet, live: as a map and as a list. Both stay as one has left them, for as long as the page is there. */
@Component({
  selector: 'app-situacion-flota-page',
  imports: [
    IonButton,
    IonIcon,
    NotificationsButton,
    PageHeader,
    SituacionFlotaListPage,
    SituacionFlotaMapPage,
    TranslatePipe,
  ],
  templateUrl: './situacion-flota.page.html',
})
export class SituacionFlotaPage extends AbstractComponent {
  readonly service = inject(SituacionFlotaService);
  @ViewChild(SituacionFlotaListPage) list?: SituacionFlotaListPage;
  @ViewChild(SituacionFlotaMapPage) map?: SituacionFlotaMapPage;

  tab: Tab = 'map';
  /** Views are made when they are first looked at. */
  readonly made = { map: false, list: false };
  private isInside = false;
  /** The view that has been told that it is in front. */
  private entered?: AbstractComponent;

  get helpEntity(): string {
    return `situacion-flota-${this.tab}`;
  }

  override ngOnInit(): void {
    super.ngOnInit();
    this.followAddress(this.router.url);
    const ended = this.router.events.pipe(filter((event) => event instanceof NavigationEnd));
    this.follow(ended, ({ urlAfterRedirects }) => this.followAddress(urlAfterRedirects));
  }

  private followAddress(url: string) {
    // "/situacion-flota/list?x=1" gives "list"; the bare address or another page's gives nothing,
    // and the tab stays as it was.
    const [, tab] = /^\/situacion-flota\/(map|list)\b/.exec(url) ?? [];
    if (!tab) return;
    this.tab = tab as Tab;
    this.made[this.tab] = true;
    // The view is there after the next check.
    this.later(0, () => this.enterTab());
  }

  private enterTab() {
    const shown = this[this.tab];
    // Navigation and page entry both end up here, so a view already in front must not get its
    // hooks again.
    if (!this.isInside || !shown || shown === this.entered) return;
    this.leaveTab();
    this.entered = shown;
    shown.ionViewWillEnter();
    shown.ionViewDidEnter();
  }
  private leaveTab() {
    this.entered?.ionViewWillLeave();
    this.entered?.ionViewDidLeave();
    this.entered = undefined;
  }

  override ionViewDidEnter(): void {
    super.ionViewDidEnter();
    this.isInside = true;
    this.service.subscribeTracking();
    this.enterTab();
  }

  override ionViewDidLeave(): void {
    super.ionViewDidLeave();
    this.leave();
  }

  override ngOnDestroy(): void {
    this.leave();
    super.ngOnDestroy();
  }

  private leave() {
    // Leaving and then destroying the page both come here. A second unsubscribe would lower the
    // service's count of viewers once too often and could stop tracking for another screen.
    if (!this.isInside) return;
    this.isInside = false;
    this.leaveTab();
    this.service.unsubscribeTracking();
  }
}
