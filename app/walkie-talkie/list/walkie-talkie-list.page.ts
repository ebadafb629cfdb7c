/*
 * Keeps track of whom a held button addresses and leaves recording and sending to the shared
 * service. Starting a hold only remembers the target for display and opens the microphone; the
 * target reaches the service when the hold ends. Speaking needs both a connected service and a
 * granted microphone.
 */
import { Component, inject } from '@angular/core';
import { AbstractComponent } from '@core/base/abstract-component';
import { PageHeader } from '@core/pages/header/page-header.component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { IonContent } from '@ionic/angular';
import { TranslatePipe } from '@ngx-translate/core';
import { HoldToTalk } from '../shared/hold-to-talk.directive';
import type { WalkieSubscriptor } from '../walkie-talkie.model';
import { WalkieTalkieService } from '../walkie-talkie.service';

/** Hold a person, a fleet or everybody, and speak. */
@Component({
  selector: 'app-walkie-talkie-list',
  imports: [HoldToTalk, IonContent, PageHeader, RowIcon, TranslatePipe],
  styleUrl: './walkie-talkie-list.page.css',
  templateUrl: './walkie-talkie-list.page.html',
})
export class WalkieTalkieListPage extends AbstractComponent {
  readonly service = inject(WalkieTalkieService);
  hasPermision = false;
  /** To whom this page speaks. */
  transmittingUser?: number;
  transmittingFlota?: number;

  override ionViewWillEnter(): void {
    super.ionViewWillEnter();
    // Asked on every entry; until the answer comes readyTotransmit keeps the value of the previous
    // visit, at first false.
    void this.service.askForMicrophone().then((answer) => (this.hasPermision = answer));
  }
  override ionViewWillLeave(): void {
    super.ionViewWillLeave();
    // Ionic can keep a left page alive, so leaving has to end the recording itself.
    this.abandon();
  }

  get readyTotransmit(): boolean {
    return this.service.readyToTransmit && this.hasPermision;
  }

  startTransmission(idUser?: number): void {
    this.transmittingUser = idUser;
    this.service.startTransmission();
  }
  stopTransmission(idUser?: number): void {
    this.transmittingUser = undefined;
    // Without an id neither a person nor a fleet is named, which means everybody.
    void this.service.stopTransmission({ idUser });
  }
  startTransmissionFlota(idFlota: number): void {
    this.transmittingFlota = idFlota;
    this.service.startTransmission();
  }
  stopTransmissionFlota(idFlota: number): void {
    this.transmittingFlota = undefined;
    void this.service.stopTransmission({ idFlota });
  }
  abandon(): void {
    // Clears both targets because the caller doesn't say which hold was lost.
    this.transmittingUser = this.transmittingFlota = undefined;
    void this.service.cancelTransmission();
  }

  isUserTransmitting(id: number): boolean {
    // While everybody is addressed the target is undefined, which equals no id, so no person is
    // highlighted.
    return this.transmittingUser === id;
  }
  isFlotaTransmitting(id: number): boolean {
    return this.transmittingFlota === id;
  }
  isInUserListTransmitting({ isTransmitting }: WalkieSubscriptor): boolean {
    return !!isTransmitting;
  }
}
