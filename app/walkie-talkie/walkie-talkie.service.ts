/*
 * Records what the user says and sends it through the websocket as a data address, and plays
 * arriving clips one at a time from a queue. Admission and the device's settings decide whether it
 * subscribes; the socket's events then tell whether it is connected. Starts and stops of the
 * recording form one promise chain, so a quick release waits for the microphone. Signing out ends
 * recording, playback and subscription and empties the lists.
 */
import { inject, Injectable } from '@angular/core';
import type { DeviceSettingsChange, DeviceWalkieSettings } from '@app/devices/device.model';
import { DevicesService } from '@app/devices/devices.service';
import { AuthService } from '@core/auth/auth.service';
import { openPage } from '@core/base/open-page';
import { AppEntityService } from '@core/entity/app-entity.service';
import { NativeAudioPlugin } from '@core/plugins/native-audio.plugin';
import { WebsocketService } from '@core/realtime/websocket.service';
import { goOnWith } from '@core/util/told';
import {
  groupByFlota,
  speakableWith,
  type WalkieClip,
  type WalkieFlotaGroup,
  type WalkieSubscriptor,
  type WalkieTarget,
} from './walkie-talkie.model';

/** Words from console to console: spoken while a button is held, heard one after another. */
@Injectable({ providedIn: 'root' })
export class WalkieTalkieService extends AppEntityService {
  private readonly ws = inject(WebsocketService);
  private readonly audio = inject(NativeAudioPlugin);

  isRecording = false;
  /** What somebody has said is being played. */
  isTransmitting = false;
  walkieSubscriptors: WalkieSubscriptor[] = [];
  flotaGroups: WalkieFlotaGroup[] = [];
  readonly audioQueue: WalkieClip[] = [];

  private isConnected = false;
  /** The recording that begins, or has begun. */
  private recording?: Promise<boolean>;

  constructor() {
    super();
    const { ws } = this;
    ws.userWalkieConnected.subscribe(() => (this.isConnected = true));
    ws.userWalkieDisconnected.subscribe(() => (this.isConnected = false));
    ws.statusChanged.subscribe((status) => {
      // Any other status makes the service not ready, and only another userWalkieConnected makes
      // it ready again.
      if (status !== 'connected') this.isConnected = false;
    });
    ws.userWalkieListSubject.subscribe((users) => this.onUserList(users));
    ws.audioStreamSubject.subscribe((clip) => this.receiveAudioTransmission(clip));
    inject(DevicesService).deviceWalkieChanged.subscribe((change) => void this.onSettingsChanged(change));
    // A subject that replays its value, as the spec's does, runs listen or forget right here,
    // which works because the field initialisers have run before.
    inject(AuthService).admission.subscribe((isAdmitted) => {
      if (isAdmitted) this.listen(this.user.instant?.device?.walkie);
      else this.forget();
    });
  }

  get readyToTransmit(): boolean {
    return this.isConnected;
  }

  /** By whoever uses this device, who then neither hears nor is heard. */
  get isSwitchedOff(): boolean {
    // Missing settings count as both switches being off.
    const { activateFlota, activateSuper } = (this.user.instant?.device?.walkie ??
      {}) as Partial<DeviceWalkieSettings>;
    return !activateFlota && !activateSuper;
  }

  // Speaking

  startTransmission(): void {
    if (this.isRecording) return;
    // Set before the microphone has opened, so that a release in the meantime finds something to
    // end.
    this.isRecording = true;
    // Whoever has let go before the microphone was open has said nothing, and the next word waits its turn.
    const before = this.recording ?? Promise.resolve(false);
    // Resolves to true only if the microphone has opened; endRecording relies on that to know
    // whether there is anything to stop.
    this.recording = before
      .then(async () => {
        const answer = await this.audio.startRecording();
        if (answer !== true && this.isRecording) this.sayNoMicrophone(answer);
        return answer === true;
      })
      .catch(goOnWith(false));
  }

  /** Whoever holds the button believes that they are heard. An alert could catch the hand that lets go. */
  private sayNoMicrophone(answer: false | Error): void {
    // The release that follows then finds nothing to end and sends nothing.
    this.isRecording = false;
    // A plain false has no name, so it leads to 'microphoneMissing', as does a NotFoundError.
    const isRefused = (answer as Error).name === 'NotAllowedError';
    const message = `walkieTalkie.${isRefused ? 'noMicrophone' : 'microphoneMissing'}`;
    void this.showToast({ header: 'voiceIp.noMicrophone', message, color: 'danger', duration: 5_000 });
  }

  /** Ends the recording and sends it. */
  async stopTransmission({ idUser, idFlota }: WalkieTarget): Promise<void> {
    const audio = await this.endRecording();
    // No audio means that nothing was recorded, which passes silently; only a refused sending is
    // told.
    if (audio && !this.ws.startAudioTransmission({ audio, idUser, idFlota })) {
      await this.showToast({ message: 'walkieTalkie.notSent', color: 'danger' });
    }
  }

  /** Ends the recording, and nobody hears it. */
  async cancelTransmission(): Promise<void> {
    await this.endRecording();
  }

  private async endRecording(): Promise<string | undefined> {
    if (!this.isRecording) return undefined;
    // Taken down before any waiting, so a second call, such as leaving the page just after a
    // release, gets undefined instead of stopping twice.
    this.isRecording = false;
    const { recording } = this;
    const ended = (async () => {
      // Waits for the start to be answered, since a recording can't be stopped before it has
      // begun.
      const answer = (await recording) ? await this.audio.stopRecording() : undefined;
      if (!answer || answer instanceof Error) return undefined;
      const { mimeType, recordDataBase64 } = answer.value;
      return recordDataBase64 ? `data:${mimeType};base64,${recordDataBase64}` : undefined;
    })();
    // The next start chains on this, so it waits until the microphone is closed; a failed stop
    // also becomes false and doesn't block it.
    this.recording = ended.then(
      () => false,
      () => false,
    );
    return ended;
  }

  // Listening

  receiveAudioTransmission(clip: WalkieClip): void {
    this.audioQueue.push(clip);
    this.playNext();
  }

  private playNext(): void {
    // The clip stays queued; the end of the current one calls playNext again.
    if (this.isTransmitting) return;
    const clip = this.audioQueue.shift();
    if (!clip) return;
    // Passes over what can't be played: of 'nothing' and 'data:2' the first is dropped and the
    // second gets the player.
    if (typeof clip.audio !== 'string' || !clip.audio.startsWith('data')) return this.playNext();
    this.isTransmitting = true;
    const player = new Audio(clip.audio);
    let isOver = false;
    // Reached when the clip ends, fails or is cut off by forget. Only the first call counts: a
    // late event of an old player would otherwise clear isTransmitting while the next clip plays,
    // and two would sound at once.
    const end = () => {
      if (isOver) return;
      isOver = true;
      player.pause();
      this.mark(clip, false);
      this.isTransmitting = false;
      this.playNext();
    };
    const begin = () => {
      this.mark(clip, true);
      const play = () =>
        !isOver &&
        player.play().catch((error: Error) => {
          // Before the first click on a page that was read anew, browsers play nothing: the words wait for it.
          if (error.name === 'NotAllowedError') {
            // The retry goes through play, which checks isOver, so a click after signing out
            // doesn't wake an old clip.
            document.addEventListener('pointerdown', () => void play(), { once: true });
          } else end();
        });
      void play();
    };
    this.endPlaying = end;
    player.addEventListener('ended', end);
    player.addEventListener('error', end);
    // The browser can fire this event again during playback, and the clip is to begin once.
    player.addEventListener('canplaythrough', begin, { once: true });
  }

  private endPlaying?: () => void;

  private mark({ idUser }: WalkieClip, isTransmitting: boolean): void {
    const speaker = this.walkieSubscriptors.find(({ idreg }) => idreg === idUser);
    if (speaker) speaker.isTransmitting = isTransmitting;
  }

  private onUserList(users: readonly WalkieSubscriptor[]): void {
    // The new list brings new objects, so who is being played is carried over by id; mark also
    // searches by id and later finds the new object.
    const speaking = new Set(
      this.walkieSubscriptors.filter((user) => user.isTransmitting).map(({ idreg }) => idreg),
    );
    this.walkieSubscriptors = speakableWith(users, this.user.idFlota).map((user) => ({
      ...user,
      isTransmitting: speaking.has(user.idreg),
    }));
    // Groups hold the same objects as the flat list, so one change by mark shows in both.
    this.flotaGroups = groupByFlota(this.walkieSubscriptors);
  }

  // Who hears whom

  private async onSettingsChanged(change: DeviceSettingsChange<DeviceWalkieSettings>): Promise<void> {
    const { idDevice, previous, current } = change;
    // A change without a device id applies here too.
    if (idDevice && idDevice !== this.user.instant?.device?.idreg) return;
    const isSame =
      !!previous.activateFlota === !!current.activateFlota &&
      !!previous.activateSuper === !!current.activateSuper;
    if (isSame) return;
    // The answer isn't used: someone who refuses the microphone is still subscribed as a listener.
    if (current.activateFlota || current.activateSuper) await this.askForMicrophone();
    this.listen(current);
  }

  /** Whoever doesn't want to speak still hears the others. */
  async askForMicrophone(): Promise<boolean> {
    const { audio } = this;
    const has = await audio.hasAudioRecordingPermission().catch(goOnWith(false));
    return has || audio.requestAudioRecordingPermission().catch(goOnWith(false));
  }

  private listen({ activateFlota, activateSuper }: Partial<DeviceWalkieSettings> = {}): void {
    // Settings may be numbers: 1 and 0 become true and false.
    if (activateFlota || activateSuper) this.ws.subscribeWalkie(!!activateFlota, !!activateSuper);
    else this.ws.unsubscribeWalkie();
  }

  private forget(): void {
    void this.cancelTransmission();
    this.ws.unsubscribeWalkie();
    this.isConnected = false;
    // Emptied before endPlaying, whose end callback calls playNext and would start the next
    // waiting clip.
    this.audioQueue.length = 0;
    this.endPlaying?.();
    this.walkieSubscriptors = [];
    this.flotaGroups = [];
  }

  openUserListModal(): Promise<unknown> {
    return openPage(this, 'walkie-talkie', { present: 'modal', cssClass: 'user-list-modal' });
  }
}
