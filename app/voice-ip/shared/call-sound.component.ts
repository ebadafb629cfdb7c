/*
 * Plays the sound of one call. A ring starts after a short delay if the call is still in progress,
 * and ends with the first track event, with acceptance or with the component. The template gives
 * every stream of the session an audio element of its own, at the same volume as the ring.
 */
import { Component, ElementRef, inject, Input, type OnDestroy, type OnInit, viewChild } from '@angular/core';
import { within } from '@core/util/number';
import { Subscription } from 'rxjs';
import type { VoiceIpSession } from '../voice-ip-session';
import { VoiceIpService } from '../voice-ip.service';

/** Milliseconds: whoever is quicker hears no ring. */
const FIRST_RING_AFTER_MS = 300;
const [INCOMING, OUTGOING] = ['ring1.mp3', 'ring14.mp3'];

/** What is heard of a call: its ring, then the other side. It doesn't depend on which cards are in sight. */
@Component({
  selector: 'call-sound',
  template: `
    <audio #ring loop [id]="session.session.id"></audio>
    @for (stream of session.streams; track stream) {
      <audio autoplay [id]="stream.id" [srcObject]="stream" [volume]="volume"></audio>
    }
  `,
  styles: ':host { display: none }',
})
export class CallSound implements OnInit, OnDestroy {
  private readonly voiceIp = inject(VoiceIpService);
  private readonly ring = viewChild.required<ElementRef<HTMLAudioElement>>('ring');
  /**
   * Holds the session's subscriptions and the removal of the click listener, so that one
   * `unsubscribe()` ends them all.
   */
  private readonly heard = new Subscription();
  private timer?: ReturnType<typeof setTimeout>;

  @Input({ required: true }) session!: VoiceIpSession;

  get volume(): number {
    const { volume } = this.voiceIp.calls ?? {};
    // The setting is a percentage: 40 gives 0.4, none gives 1, and 150 is cut to 1, because an
    // audio element throws on a volume outside 0 to 1.
    return within((volume ?? 100) / 100, 0, 1);
  }

  ngOnInit(): void {
    this.timer = setTimeout(() => void this.playSoundRingRing(), FIRST_RING_AFTER_MS);
    this.heard.add(this.session.trackEventFired.subscribe(() => this.silence()));
    this.heard.add(
      this.session.statusChanged.subscribe((status) => status?.type === 'accepted' && this.silence()),
    );
  }

  ngOnDestroy(): void {
    this.heard.unsubscribe();
    this.silence();
  }

  private async playSoundRingRing(): Promise<void> {
    const { activateTone, tono } = this.voiceIp.calls ?? {};
    const isIncoming = this.session.originator === 'remote';
    // The timer or a late click may find the call already answered or over. The tone setting mutes
    // incoming calls alone, and one that was never set lets them ring.
    if (!this.session.isInProgress || (isIncoming && activateTone !== undefined && !activateTone)) return;
    const player = this.ring().nativeElement;
    player.src = `assets/audio/${isIncoming ? tono || INCOMING : OUTGOING}`;
    player.volume = this.volume;
    try {
      await player.play();
    } catch (error) {
      // Before the first click on a page that was read anew, browsers keep it silent.
      if ((error as Error).name !== 'NotAllowedError') return;
      const again = () => void this.playSoundRingRing();
      document.addEventListener('pointerdown', again, { once: true });
      // If the component has gone while `play()` was pending, `heard` is closed already and runs
      // this removal at once, so no listener stays behind.
      this.heard.add(() => document.removeEventListener('pointerdown', again));
    }
  }

  private silence(): void {
    // Pausing alone would not do: within the first 300 ms the ring has yet to start, and the timer
    // would still set it off.
    clearTimeout(this.timer);
    this.ring().nativeElement.pause();
  }
}
