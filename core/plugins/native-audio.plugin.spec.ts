import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import { leavePlatform, standOn } from '@core/testing/platform';
import { NativeAudioPlugin } from './native-audio.plugin';

describe('NativeAudioPlugin', () => {
  const audio = {
    preload: vi.fn(async () => undefined),
    play: vi.fn(async () => undefined),
    loop: vi.fn(async () => undefined),
    stop: vi.fn(async () => undefined),
    unload: vi.fn(async () => undefined),
    setVolume: vi.fn(async () => undefined),
    isPlaying: vi.fn(async () => ({ isPlaying: true })),
  };
  const open = () => {
    standOn('desktop', { NativeAudio: audio });
    TestBed.configureTestingModule({ providers: [provideCore()] });
    return TestBed.inject(NativeAudioPlugin);
  };

  beforeEach(() => vi.useFakeTimers());
  afterEach(() => {
    vi.useRealTimers();
    vi.clearAllMocks();
    leavePlatform();
  });

  it.each([
    ['falls silent', () => audio.isPlaying.mockResolvedValue({ isPlaying: false })],
    ['can no longer tell', () => audio.isPlaying.mockRejectedValue(new Error('gone'))],
  ])('answers when the player %s, and releases the sound', async (_, end) => {
    audio.isPlaying.mockResolvedValue({ isPlaying: true });
    const plugin = open();
    const ended = vi.fn();
    void plugin.play({ src: 'audio/a.mp3', volumen: 0, loop: true }).then(ended);
    await vi.advanceTimersByTimeAsync(1000);
    expect(ended).not.toHaveBeenCalled();
    expect(plugin.getAssetId()).toBe('audio/a.mp3');
    end();
    await vi.advanceTimersByTimeAsync(100);
    expect(ended).toHaveBeenCalledWith('../audio/a.mp3');
    expect(audio.unload).toHaveBeenCalledWith({ assetId: 'audio/a.mp3' });
    expect(audio.setVolume).not.toHaveBeenCalled();
    expect(plugin.getAssetId()).toBeUndefined();
  });

  it('begins nothing that was still loading when silence was asked for', async () => {
    const plugin = open();
    let load = () => {};
    audio.preload.mockReturnValueOnce(new Promise((resolve) => (load = () => resolve(undefined))));
    const played = plugin.play({ src: 'audio/a.mp3' });
    await plugin.stop();
    load();
    expect(await played).toBe('../audio/a.mp3');
    expect(audio.play).not.toHaveBeenCalled();
    expect(audio.unload).toHaveBeenCalledWith({ assetId: 'audio/a.mp3' });
  });

  it('asks nothing of the player without a sound', async () => {
    const plugin = open();
    expect(await plugin.isPlaying()).toBe(false);
    await Promise.all([plugin.stop(), plugin.unload(), plugin.setVolume(1)]);
    for (const operation of [audio.isPlaying, audio.stop, audio.unload, audio.setVolume]) {
      expect(operation).not.toHaveBeenCalled();
    }
  });
});
