import { Injectable } from '@angular/core';
import { pause } from '@core/util/pause';
import { PlatformWrapper } from './platform-wrapper';
import { AudioAsset, audioSide } from './web/audio';
import { Recording, voiceRecorder } from './web/voice-recorder';

export interface PlayAudioOptions {
  /** Path under the assets folder, such as "audio/notification1.mp3"; an address when `external`. */
  src: string;
  external?: boolean;
  /** 0 to 1; absent or 0 keeps the player's volume. */
  volumen?: number;
  loop?: boolean;
}

const LOOK_EVERY_MS = 100;

const orError = <T>(answer: Promise<T>): Promise<T | Error> => answer.catch((error: Error) => error);

/**
 * The console's sounds, one of them current at a time, and voice recordings. The questions answer a failure as
 * their value: compare with what you expect instead of testing for truth.
 */
@Injectable({ providedIn: 'root' })
export class NativeAudioPlugin extends PlatformWrapper {
  protected override readonly className = 'NativeAudioPlugin';
  private assetId?: string;
  /** How often somebody has asked for silence: what was still loading by then doesn't begin. */
  private stops = 0;
  private plays = 0;

  /** Plays a sound and answers its path when it has ended. */
  async play({ src, external = false, volumen, loop }: PlayAudioOptions): Promise<string> {
    this.debug('play', src);
    const { stops } = this;
    const turn = ++this.plays;
    const isRealPhone = await this.device.isRealPhone;
    const path = (isRealPhone ? 'public/assets/' : '../') + src;
    const asset = { assetId: src };
    this.assetId = src;
    await audioSide().preload({
      ...asset,
      assetPath: external ? src : path,
      audioChannelNum: 1,
      isUrl: external,
    });
    if (stops !== this.stops) {
      // The same sound may have been asked for again.
      if (turn === this.plays || this.assetId !== src) await this.release(src);
      return path;
    }
    if (volumen) await audioSide().setVolume({ ...asset, volume: volumen });
    const ended = isRealPhone ? this.completionOf(src) : undefined;
    await audioSide().play(asset);
    if (loop) await audioSide().loop(asset);
    await (ended ?? this.silenceOf(asset));
    await this.release(src);
    return path;
  }

  async stop(): Promise<void> {
    const assetId = this.assetId;
    this.stops++;
    if (!assetId) return;
    await audioSide().stop({ assetId });
    await this.release(assetId);
  }

  async isPlaying(): Promise<boolean | Error> {
    const assetId = this.assetId;
    if (!assetId) return false;
    return orError(
      audioSide()
        .isPlaying({ assetId })
        .then((answer) => answer.isPlaying),
    );
  }

  async requestAudioRecordingPermission(): Promise<boolean> {
    return (await voiceRecorder().requestAudioRecordingPermission()).value;
  }

  async hasAudioRecordingPermission(): Promise<boolean> {
    return (await voiceRecorder().hasAudioRecordingPermission()).value;
  }

  startRecording(): Promise<boolean | Error> {
    return orError(
      voiceRecorder()
        .startRecording()
        .then((answer) => answer.value),
    );
  }

  stopRecording(): Promise<Recording | Error> {
    return orError(voiceRecorder().stopRecording());
  }

  private async release(assetId: string) {
    await audioSide().unload({ assetId });
    if (this.assetId === assetId) this.assetId = undefined;
  }

  private async completionOf(assetId: string): Promise<void> {
    let finish = () => {};
    const ended = new Promise<void>((resolve) => (finish = resolve));
    const listener = await audioSide().addListener('complete', (event) => {
      if (!event?.assetId || event.assetId === assetId) finish();
    });
    await ended;
    await listener.remove();
  }

  /** A player that can't say whether it plays has fallen silent. */
  private async silenceOf(asset: AudioAsset): Promise<void> {
    const isPlaying = () =>
      audioSide()
        .isPlaying(asset)
        .then(
          (answer) => answer.isPlaying === true,
          () => false,
        );
    do await pause(LOOK_EVERY_MS);
    while (await isPlaying());
  }

  // Nothing uses these at present.

  async unload(): Promise<void> {
    if (this.assetId) await this.release(this.assetId);
  }

  getAssetId(): string | undefined {
    return this.assetId;
  }

  async setVolume(volume: number): Promise<void> {
    if (this.assetId) await audioSide().setVolume({ assetId: this.assetId, volume });
  }

  /** Seconds. */
  getDuration(): Promise<number | Error> {
    const asset = { assetId: this.assetId ?? '' };
    return orError(
      audioSide()
        .getDuration(asset)
        .then((answer) => answer.duration),
    );
  }

  /** Seconds. */
  getCurrentTime(): Promise<number | Error> {
    const asset = { assetId: this.assetId ?? '' };
    return orError(
      audioSide()
        .getCurrentTime(asset)
        .then((answer) => answer.currentTime),
    );
  }

  async canDeviceVoiceRecord(): Promise<boolean> {
    return (await voiceRecorder().canDeviceVoiceRecord()).value;
  }
}
