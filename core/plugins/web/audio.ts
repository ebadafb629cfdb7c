/*
 * Plays sounds by asset id, through the native plugin where there is one and otherwise through the
 * page's audio elements. In the browser, preload fills a map that the other operations look into,
 * so a sound has to be loaded before it can be played or measured, and unload drops it again.
 */
import { within } from '@core/util/number';
import { ListenerHandle, nativePlugin } from '../native-host';

export interface AudioAsset {
  assetId: string;
}

interface AudioSide {
  preload(
    options: AudioAsset & { assetPath: string; audioChannelNum: number; isUrl: boolean },
  ): Promise<void>;
  play(options: AudioAsset): Promise<void>;
  loop(options: AudioAsset): Promise<void>;
  stop(options: AudioAsset): Promise<void>;
  unload(options: AudioAsset): Promise<void>;
  setVolume(options: AudioAsset & { volume: number }): Promise<void>;
  getDuration(options: AudioAsset): Promise<{ duration: number }>;
  getCurrentTime(options: AudioAsset): Promise<{ currentTime: number }>;
  isPlaying(options: AudioAsset): Promise<{ isPlaying: boolean }>;
  addListener(event: 'complete', handler: (event: AudioAsset) => void): Promise<ListenerHandle>;
}

export function audioSide(): AudioSide {
  return (nativePlugin<AudioSide>('NativeAudio') as AudioSide) ?? browserAudio;
}

const sounds = new Map<string, HTMLAudioElement>();

/**
 * Throws for an id that isn't loaded; stop, unload and isPlaying read the map themselves and so
 * put up with one.
 */
function sound({ assetId }: AudioAsset): HTMLAudioElement {
  const found = sounds.get(assetId);
  if (!found) throw new Error(`The sound ${assetId} is not loaded.`);
  return found;
}

/** Asset paths are relative to the assets folder's own "audio" room. */
const addressOf = (path: string) => new URL(path.replace(/^\.\.\//, 'assets/'), document.baseURI).href;

const browserAudio: AudioSide = {
  async preload({ assetId, assetPath, isUrl }) {
    // A path such as "../audio/tap.mp3" becomes "assets/audio/tap.mp3" under the document's base
    // address.
    const audio = new Audio(isUrl ? assetPath : addressOf(assetPath));
    // The map changes only after this wait, so a failed load leaves an earlier sound of the same
    // id in place.
    await new Promise<void>((resolve, reject) => {
      audio.addEventListener('canplaythrough', () => resolve());
      audio.addEventListener('error', () => reject(new Error(`The sound ${assetId} can't be loaded.`)));
      audio.load();
    });
    // Once replaced, the old element could no longer be reached to silence it.
    sounds.get(assetId)?.pause();
    sounds.set(assetId, audio);
  },
  play: (options) => sound(options).play(),
  async loop(options) {
    sound(options).loop = true;
  },
  async stop({ assetId }) {
    sounds.get(assetId)?.pause();
  },
  async unload({ assetId }) {
    sounds.get(assetId)?.pause();
    sounds.delete(assetId);
  },
  async setVolume({ volume, ...options }) {
    // An audio element throws for a volume outside 0 to 1.
    sound(options).volume = within(volume, 0, 1);
  },
  getDuration: async (options) => ({ duration: sound(options).duration }),
  getCurrentTime: async (options) => ({ currentTime: sound(options).currentTime }),
  async isPlaying({ assetId }) {
    const audio = sounds.get(assetId);
    return { isPlaying: !!audio && !audio.paused && !audio.ended };
  },
  addListener: async () => ({ remove: () => undefined }),
};
