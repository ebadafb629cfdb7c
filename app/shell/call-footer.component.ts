import { NgComponentOutlet } from '@angular/common';
import { Component, inject, type Type } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { merge } from 'rxjs';
import { goOnWith } from '@core/util/told';
import { VoiceIpService } from '../voice-ip/voice-ip.service';

/** The place of the calls. What shows them comes with the first exchange, long before somebody rings. */
@Component({
  selector: 'call-footer',
  imports: [NgComponentOutlet],
  host: { style: 'display: contents' },
  template: '<ng-container *ngComponentOutlet="bar" />',
})
export class CallFooterComponent {
  private readonly voiceIp = inject(VoiceIpService);
  bar: Type<unknown> | null = null;

  constructor() {
    const { serverStatusChangedSubject, webRTCSessionChangedSubject } = this.voiceIp;
    merge(serverStatusChangedSubject, webRTCSessionChangedSubject)
      .pipe(takeUntilDestroyed())
      .subscribe(() => void this.load());
    void this.load();
  }

  private async load(): Promise<void> {
    if (this.bar || !this.voiceIp.servers.some(({ ready }) => ready)) return;
    // Should it fail, the next news of a call or a server tries again.
    const file = await import('../voice-ip/shared/calls-bar.component').catch(goOnWith());
    this.bar = file?.CallsBar ?? null;
  }
}
