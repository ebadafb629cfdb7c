/*
 * Shows the operators that the telephone gateways report, with counts of who is free, busy or
 * absent, and lets the user pause their own extension. News from the voice service is gathered
 * into bursts, and each burst rebuilds the whole state from the gateways instead of patching it. A
 * pause is only sent as a command: the new state shows once a later refresh brings it, and that
 * refresh also frees the button. Folding is kept apart from the rebuilt state and so outlives it.
 */
import { booleanAttribute, Component, inject, Input } from '@angular/core';
import { VoiceIpService } from '@app/voice-ip/voice-ip.service';
import { UserService } from '@core/auth/user.service';
import { AbstractComponent } from '@core/base/abstract-component';
import { ExpandButtonComponent } from '@core/widgets/expand-button.component';
import { RowIcon } from '@core/widgets/row-icon.directive';
import { TranslatePipe } from '@ngx-translate/core';
import { auditTime, merge } from 'rxjs';
import {
  countOperadores,
  gatherOperadores,
  isOwn,
  nameOf,
  type Operadores,
  type VoiceIpAggregatedMember,
} from '../reglas/operadores';
import { type Figure, MetricsBlock } from './metrics-block.component';

/** Milliseconds in which whatever the exchanges tell becomes one refresh. */
const BURST_MS = 50;
/** How long the button waits for the exchange to say that somebody pauses. */
const ANSWER_WITHIN_MS = 5_000;

const LABELS: Readonly<Record<string, string | undefined>> = {
  idle: 'Lliure',
  busy: 'En tasca',
  paused: 'Pausat',
  unavailable: 'Absent',
  unknown: 'Desconegut',
};
const COLORS: Readonly<Record<string, string | undefined>> = {
  success: 'var(--green)',
  warning: 'var(--orange)',
  danger: 'var(--red)',
};
/**
 * Presences that show even while absent operators are hidden; a presence not listed here counts as
 * absent for that purpose.
 */
const PRESENT = ['idle', 'busy', 'paused'];

/** Who answers the telephones: free, busy or paused, and what waits in their queues. */
@Component({
  selector: 'app-call-center-operadores',
  imports: [ExpandButtonComponent, MetricsBlock, RowIcon, TranslatePipe],
  styleUrl: './call-center-operadores.component.css',
  templateUrl: './call-center-operadores.component.html',
})
export class CallCenterOperadoresComponent extends AbstractComponent {
  private readonly voiceIp = inject(VoiceIpService);
  private readonly user = inject(UserService);

  @Input({ transform: booleanAttribute }) mostrarMetricas = true;
  @Input({ transform: booleanAttribute }) mostrarOperadoresAusentes = false;

  /**
   * Gathered from nothing, so the template and the first refresh have a complete object to read.
   */
  now: Operadores = gatherOperadores([]);
  figures: readonly Figure[] = [];
  /** A pause is on its way. */
  isRefreshing = false;
  /** Extensions whose queues show. */
  private readonly unfolded = new Set<string>();
  readonly nameOf = nameOf;

  override ngOnInit(): void {
    super.ngOnInit();
    this.refreshSnapshot();
    const { serverStatusChangedSubject, voiceIpSnapshotChangedSubject } = this.voiceIp;
    const news = merge(serverStatusChangedSubject, voiceIpSnapshotChangedSubject);
    // The first event opens a window of 50 ms and the refresh comes at its end: events at 0, 20
    // and 45 ms give one refresh at 50. A steady stream can't put it off, as it could with a
    // debounce.
    this.follow(news.pipe(auditTime(BURST_MS)), () => this.refreshSnapshot());
  }

  refreshSnapshot(): void {
    // Read before the state is replaced, because the extension known so far goes into the next
    // gathering.
    const { userExtension } = this.now;
    const seesAll = this.user.isDeveloper;
    this.now = gatherOperadores(this.voiceIp.gateways.values(), { userExtension, seesAll });
    const counts = countOperadores(this.now.members);
    this.figures = [
      { value: counts.availableMembersCount, text: 'lliures', color: 'var(--green)' },
      { value: counts.busyMembersCount, text: 'en trucada', color: 'var(--orange)' },
      { value: counts.unavailableMembersCount, text: 'absents', color: 'var(--red)' },
    ];
    // Whichever refresh comes first ends the wait for a pause, usually well before the time limit.
    this.isRefreshing = false;
  }

  isCurrentUser(member: VoiceIpAggregatedMember): boolean {
    return isOwn(member, this.now.userExtension);
  }
  showOperador({ presence }: VoiceIpAggregatedMember): boolean {
    return this.mostrarOperadoresAusentes || PRESENT.includes(presence);
  }
  isOperadorAusente(deviceState?: string): boolean {
    // Judges the device, not the presence that decides whether a row shows; an undefined state is
    // not absent.
    return deviceState === 'unavailable' || deviceState === 'invalid';
  }

  getPresenceLabel(presence?: string): string {
    // A presence without a label is shown as it came; undefined and the empty string both give
    // 'Sense presencia'.
    return presence ? (LABELS[presence] ?? presence) : 'Sense presencia';
  }
  getStatusColor(presence = ''): string {
    // Two steps: the service turns a presence into a name such as 'success', and COLORS turns that
    // into a CSS variable. A name that is missing or unlisted ends up muted.
    return COLORS[this.voiceIp.voiceIpQueueMemberPresenceColor(presence) ?? ''] ?? 'var(--muted)';
  }

  isUnfolded({ memberKey }: VoiceIpAggregatedMember): boolean {
    return this.unfolded.has(memberKey);
  }
  toggleSummary({ memberKey }: VoiceIpAggregatedMember): void {
    // Set.delete tells whether the key was there, so one call both tests and folds; only a key
    // that was absent is added.
    if (!this.unfolded.delete(memberKey)) this.unfolded.add(memberKey);
  }

  /** The own telephone takes no calls for a while, or does so again. */
  togglePauseMember(): void {
    const { currentMember } = this.now;
    // Without an own member there is nothing to pause, and a second press during the wait would
    // send the command twice.
    if (!currentMember || this.isRefreshing) return;
    this.isRefreshing = true;
    // Without an answer one may try again.
    this.later(ANSWER_WITHIN_MS, () => (this.isRefreshing = false));
    // Chosen from the last snapshot: a paused member sends 'unpauseMember'.
    const type = currentMember.paused ? 'unpauseMember' : 'pauseMember';
    const { extension } = currentMember;
    const { idCallCenter } = this.user;
    this.voiceIp.sendCommand({ type, idCallCenter, extension }, (answer) => this.onPaused(answer));
  }

  private onPaused({ failed }: { failed?: unknown } = {}) {
    // Success needs nothing here, as the refresh shows it. The answer may also arrive after the
    // component is gone, when no alert should open.
    if (!failed || this.destroyed) return;
    // Back inside Angular's zone, so the freed button is drawn even if the answer came from
    // outside it.
    this.zone.run(() => {
      this.isRefreshing = false;
      void this.showAlert({ header: 'common.Atencion', message: 'callCenter.pauseFailed' });
    });
  }
}
