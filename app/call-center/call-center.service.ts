import { inject, Injectable } from '@angular/core';
import type { Params } from '@angular/router';
import type { InteractionSession } from '@app/interactions/interaction.model';
import type { Persona } from '@app/personas/persona.model';
import type { VoiceIpReservarRequest } from '@app/voice-ip/voice-ip.model';
import { VoiceIpService } from '@app/voice-ip/voice-ip.service';
import type { PanelWindow } from '@core/base/panel-window';
import { AppEntityService } from '@core/entity/app-entity.service';
import { Latest } from '@core/util/latest';
import { merge, Subject } from 'rxjs';

/** A taxi is wanted, now or at another time: for somebody in a conversation, or for whoever will be said. */
export interface ReservaRequest extends VoiceIpReservarRequest {
  interactionSession?: InteractionSession;
  persona?: Persona;
}

export interface TripsPanel {
  readonly panel: PanelWindow;
  /** Brings it back where it was put away: nobody looks for what opened unseen. */
  show(): void;
  /** Closes the booking that is open; false when somebody wants to go on with it. */
  makeWay(): Promise<boolean>;
  /** Opens a caller's trips, in place of those of the caller before. */
  openCaller(queryParams: Params): Promise<void>;
}

/** What the panels of the operator console have in common. */
@Injectable({ providedIn: 'root' })
export class CallCenterService extends AppEntityService {
  readonly voiceIp = inject(VoiceIpService);
  readonly reservaRequested = new Subject<ReservaRequest>();
  /** What was wanted for somebody last: trips that are still looked up for whoever was before open over nothing. */
  readonly wanted = new Latest();
  /** The panel of the trips, while the console is in front. */
  trips?: TripsPanel;

  /** The panel of calls and chats, while the console is in front. */
  calls?: { isShown(): boolean };
  /** Calls ring and are ended in the console itself: nothing moves there because somebody rings. */
  get showsCalls(): boolean {
    return !!this.calls?.isShown();
  }

  constructor() {
    super();
    merge(this.reservaRequested, this.voiceIp.reservar).subscribe(() => this.wanted.begin());
  }

  /** A caller's trips: those of their clients, or of their number. */
  async showTripsOf(queryParams: Params): Promise<void> {
    if (this.trips) await this.trips.openCaller(queryParams);
    else await this.navigate(['/servicios'], { queryParams });
  }
}
