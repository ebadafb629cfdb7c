/*
 * Checks the model's filtering and grouping, then runs the real service against a fake socket,
 * microphone and audio player. Tests push clips and sign-ins through subjects and tell the fake
 * player which media event to fire. Each test gets a new service and new subjects, while the
 * microphone's mocks are shared and cleared. The names of the inner tests complete the sentence
 * that 'carries words' begins.
 */
import { TestBed } from '@angular/core/testing';
import { DevicesService } from '@app/devices/devices.service';
import { AuthService } from '@core/auth/auth.service';
import { UserService } from '@core/auth/user.service';
import { NativeAudioPlugin } from '@core/plugins/native-audio.plugin';
import { WebsocketService } from '@core/realtime/websocket.service';
import { provideCore, settle } from '@core/testing/core-testing';
import { BehaviorSubject, Subject } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { groupByFlota, speakableWith, type WalkieSubscriptor } from './walkie-talkie.model';
import { WalkieTalkieService } from './walkie-talkie.service';

/**
 * The name is empty for those of no fleet, so that groupByFlota has to supply '(General)'.
 */
const person = (idreg: number, idAbstractRole: number, idRole: number, idFlota: number | null) =>
  ({
    idreg,
    idAbstractRole,
    idRole,
    idFlota,
    flotaNombre: idFlota ? `Flota ${idFlota}` : '',
  }) as WalkieSubscriptor;

describe('the walkie-talkie', () => {
  it('shows a fleet its own people and those above it, by rank', () => {
    const people = [
      person(1, 7, 20, 2),
      person(2, 2, 9, null),
      person(3, 5, 15, 2),
      person(4, 7, 20, 3),
      person(5, 7, 20, 2),
    ];
    const shown = (idFlota: number | null) =>
      groupByFlota(speakableWith(people, idFlota)).map(({ flotaNombre, idFlota: id, users }) => [
        ...[flotaNombre, id],
        users.map(({ idreg }) => idreg),
      ]);
    // Person 4 belongs to fleet 3 and falls out. Person 3 ranks as 5015, persons 1 and 5 both as
    // 7020; the sort is stable, so these two keep their order.
    expect(shown(2)).toEqual([
      ['(General)', -1, [2]],
      ['Flota 2', 2, [3, 1, 5]],
    ]);
    // Without a fleet nobody is filtered out, which leaves the general group and fleets 2 and 3.
    expect(shown(null)).toHaveLength(3);
  });

  describe('carries words', () => {
    // A real EventTarget, so the service's own listeners, with their once option, are put to work.
    class Player extends EventTarget {
      static made: Player[] = [];
      /**
       * Has to return a promise, because the service calls catch on the result.
       */
      play = vi.fn(async () => undefined);
      pause = vi.fn();
      constructor(readonly src: string) {
        super();
        Player.made.push(this);
      }
      /**
       * Dispatching is synchronous: when this returns, the service has already made the next
       * player.
       */
      tell = (event: string) => this.dispatchEvent(new Event(event));
    }
    const audio = { startRecording: vi.fn(), stopRecording: vi.fn() };
    const channel = () => ({
      userWalkieConnected: new Subject(),
      userWalkieDisconnected: new Subject(),
      userWalkieListSubject: new Subject(),
      audioStreamSubject: new Subject(),
      statusChanged: new Subject(),
      subscribeWalkie: vi.fn(),
      unsubscribeWalkie: vi.fn(),
      startAudioTransmission: vi.fn(() => true),
    });
    let ws: ReturnType<typeof channel>;
    let admission: BehaviorSubject<boolean>;
    let service: WalkieTalkieService;

    beforeEach(() => {
      vi.stubGlobal('Audio', Player);
      Player.made = [];
      vi.clearAllMocks();
      ws = channel();
      // Replays false to the service's constructor, which therefore starts signed out.
      admission = new BehaviorSubject(false);
      audio.startRecording.mockResolvedValue(true);
      audio.stopRecording.mockResolvedValue({ value: { mimeType: 'audio/webm', recordDataBase64: 'QQ==' } });
      // Numbers instead of booleans, so the sign-in test also covers their conversion.
      const user = { idFlota: null, instant: { device: { walkie: { activateFlota: 1, activateSuper: 0 } } } };
      TestBed.configureTestingModule({
        providers: [
          provideCore(),
          { provide: WebsocketService, useValue: ws },
          { provide: UserService, useValue: user },
          { provide: AuthService, useValue: { admission } },
          { provide: DevicesService, useValue: { deviceWalkieChanged: new Subject() } },
          { provide: NativeAudioPlugin, useValue: audio },
        ],
      });
      // Comes after the fakes are in place, since the constructor subscribes at once.
      service = TestBed.inject(WalkieTalkieService);
    });
    afterEach(() => vi.unstubAllGlobals());

    it('after every sign-in', () => {
      admission.next(true);
      expect(ws.subscribeWalkie).toHaveBeenCalledWith(true, false);
      admission.next(false);
      expect(ws.unsubscribeWalkie).toHaveBeenCalled();
    });

    it('one after another, and goes on after those that can not be played', () => {
      for (const clip of ['data:1', 'nothing', 'data:2', 'data:3'])
        ws.audioStreamSubject.next({ audio: clip });
      const playing = () => Player.made.map(({ src }) => src);
      // A player is made on arrival, before any media event; the other clips wait in the queue.
      expect(playing()).toEqual(['data:1']);
      Player.made[0].tell('canplaythrough');
      Player.made[0].tell('ended');
      // 'nothing' isn't a data address and never gets a player.
      expect(playing()).toEqual(['data:1', 'data:2']);
      Player.made[1].tell('error');
      expect(playing()).toEqual(['data:1', 'data:2', 'data:3']);
    });

    it('until its listener signs out, and none of them to the next one', () => {
      for (const audio of ['data:1', 'data:2']) ws.audioStreamSubject.next({ audio });
      Player.made[0].tell('canplaythrough');
      admission.next(false);
      expect(Player.made[0].pause).toHaveBeenCalled();
      // This clip gets a player at once, which shows that signing out has both dropped 'data:2'
      // and released the playing state.
      ws.audioStreamSubject.next({ audio: 'data:3' });
      expect(Player.made.map(({ src }) => src)).toEqual(['data:1', 'data:3']);
    });

    it.each([
      ['NotFoundError', 'walkieTalkie.microphoneMissing'],
      ['NotAllowedError', 'walkieTalkie.noMicrophone'],
    ])('of nobody without a microphone, who is told: %s', async (name, message) => {
      const toast = vi.spyOn(service, 'showToast').mockResolvedValue();
      // The error is the resolved answer, not a rejection, which is how the service tells the
      // reasons apart.
      audio.startRecording.mockResolvedValueOnce(new DOMException('', name));
      service.startTransmission();
      await settle();
      expect(service.isRecording).toBe(false);
      expect(toast).toHaveBeenCalledWith(expect.objectContaining({ message }));
      // The button is still let go after the failure, and that must send nothing.
      await service.stopTransmission({});
      expect(ws.startAudioTransmission).not.toHaveBeenCalled();
    });

    it('only when they were meant: not those of a slow microphone, nor of a hold that was lost', async () => {
      // Replaced by the promise's resolve, so the test decides when the microphone opens.
      let open = (_answer: boolean) => {};
      audio.startRecording.mockReturnValueOnce(new Promise((resolve) => (open = resolve)));
      service.startTransmission();
      const sent = service.stopTransmission({ idUser: 3 });
      await settle();
      // The release has come, but the stop waits for the start to be answered.
      expect(audio.stopRecording).not.toHaveBeenCalled();
      open(true);
      await sent;
      expect(audio.stopRecording).toHaveBeenCalledTimes(1);

      service.startTransmission();
      await service.cancelTransmission();
      await service.stopTransmission({});
      // One stop for the sent hold and one for the cancelled; the last call finds no recording and
      // adds none.
      expect(audio.stopRecording).toHaveBeenCalledTimes(2);
      // Only the first hold was sent; the cancelled one was stopped and thrown away.
      expect(ws.startAudioTransmission.mock.calls).toEqual([
        [{ audio: 'data:audio/webm;base64,QQ==', idUser: 3, idFlota: undefined }],
      ]);
    });
  });
});
