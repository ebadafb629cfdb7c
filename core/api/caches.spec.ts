/*
 * Runs the stores of blobs, user settings and the signed-in user against the plugins of a test
 * injector, to see what outlives a restart or a change of user. `start()` builds a new injector
 * for each run of the console; `start(true)` carries only the two storage plugins across, so
 * whatever a service held in memory is lost. The server's part is played by calling `store` and
 * `updated.next` directly, or by flushing a request once `settle()` has let it go out.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideCore, settle } from '@core/testing/core-testing';
import { CredentialStorePlugin } from '../plugins/credential-store.plugin';
import { StoragePlugin } from '../plugins/storage.plugin';
import { ApiService } from './api.service';
import type { ApiUser } from './api-user';
import { ApiUserStore } from './api-user-store';
import { BlobService } from './blob.service';
import { UserSettingsService, type UserSettingsRecord } from './user-settings.service';

const ana = { idreg: 1, token: 'a' } as ApiUser;
const luis = { idreg: 2, token: 'b' } as ApiUser;
/**
 * The key follows from `idBlob`: `setting(1, 3, {}, 5)` is version 3 of `list5` for user 1.
 */
const setting = (idUser: number, version: number, value: unknown, idBlob = 4): UserSettingsRecord => ({
  idBlob,
  idUser,
  key: `list${idBlob}`,
  version,
  value,
});

describe('What the device keeps', () => {
  let storage: StoragePlugin;
  let http: HttpTestingController;

  /** Starts the console on a new device, or again on the same one. */
  const start = (again = false) => {
    // The instances have to be taken before the reset below; afterwards `inject` would no longer
    // give those of the previous run.
    const device = again
      ? [StoragePlugin, CredentialStorePlugin].map((provide: Type<unknown>) => ({
          provide,
          useValue: TestBed.inject<unknown>(provide),
        }))
      : [];
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({ providers: [provideCore(), device] });
    storage = TestBed.inject(StoragePlugin);
    http = TestBed.inject(HttpTestingController);
    return {
      blobs: TestBed.inject(BlobService),
      settings: TestBed.inject(UserSettingsService),
      store: TestBed.inject(ApiUserStore),
    };
  };

  describe('blobs', () => {
    it('survive a restart and are asked for by version', async () => {
      await start().blobs.store([
        { idreg: 12, key: 'bookingSettings', version: 7, value: { a: 1 } },
        { idreg: 13, key: 'mapsSettings', version: 2, value: { b: 1 } },
      ]);
      const { blobs } = start(true);
      const live = await blobs.get('bookingSettings');
      expect(live.value).toEqual({ a: 1 });
      expect(blobs.param(await blobs.resume())).toBe('12:7,13:2');
      expect(blobs.param(await blobs.resume('force'))).toBe('');
      // A blob that is held is asked for with its version; one that isn't goes by its bare key or
      // id.
      expect(blobs.param(await blobs.resume([12, 'other', 99]))).toBe('12:7,other,99');
      blobs.updated.next({ key: 'bookingSettings', value: { a: 2 } });
      expect((await blobs.get('bookingSettings')).value).toEqual({ a: 2 });
      expect(await blobs.get('bookingSettings')).toBe(live);
    });

    it('go when the server deletes them, while readers keep the last value', async () => {
      const { blobs } = start();
      // Each `store` reads the list of versions and writes it back whole. Started together they
      // have to take turns, or the later write would drop the entry of the other one.
      await Promise.all([
        blobs.store([{ idreg: 12, key: 'a', version: 1, value: 'x' }]),
        blobs.store([{ idreg: 13, key: 'b', version: 1, value: 'y' }]),
      ]);
      const live = await blobs.get('a');
      await blobs.store([{ deleted: 12 }, { deleted: 'unknown' }]);
      expect(await blobs.versions()).toEqual([{ idreg: 13, key: 'b', version: 1 }]);
      expect(await blobs.read('a')).toBeUndefined();
      expect(live.value).toBe('x');
    });
  });

  describe('user settings', () => {
    it('are reported with the version of their blob, and sent back only when changed', async () => {
      const { settings, store, blobs } = start();
      await store.set(ana);
      await blobs.store([{ idreg: 4, key: 'list4', version: 2, value: 1 }]);
      await settings.store([setting(1, 9, { rows: 10 }), setting(1, 3, {}, 5)]);
      // Blob id, blob version, setting version: 4, 2 and 9. Blob 5 itself isn't held, so only the
      // setting's version 3 follows its id.
      expect(settings.param(await settings.resume())).toBe('4:2:9,5:3');

      // Neither call may send anything: the first value equals the one held, and the second key
      // has no setting. A request from either would make `expectOne` or `verify` fail.
      await settings.set('list4', { rows: 10 });
      await settings.set('never sent', { rows: 10 });
      const sent = settings.set('list4', { rows: 20 });
      await settle();
      const request = http.expectOne('https://api.test/pro/api/list4');
      // The change goes out with the version it started from, 9. The answer brings 10, which is
      // reported from then on.
      expect(request.request.body).toEqual(setting(1, 9, { rows: 20 }));
      request.flush({ data: setting(1, 10, { rows: 20 }) });
      await sent;
      expect(settings.param(await settings.resume())).toBe('4:2:10,5:3');
      http.verify();
    });

    it('belong to one user: the next one neither sees, reports nor sends them', async () => {
      const { settings, store } = start();
      await store.set(ana);
      await settings.store([setting(1, 9, 'of ana'), setting(1, 9, 'of ana', 5)]);
      // Obtained under the first user and kept: this same subject has to show the next user's
      // value later.
      const live = await settings.get('list4');
      expect(live.value).toMatchObject({ value: 'of ana' });

      await store.remove();
      expect(settings.param(await settings.resume())).toBe('');
      // The answer of the sign-in arrives before its user is known.
      await settings.store([setting(2, 9, 'of luis')]);
      settings.updated.next(setting(2, 9, 'of luis'));
      await store.set(luis);
      await settle();
      expect(live.value).toMatchObject({ value: 'of luis' });
      expect(settings.param(await settings.resume())).toBe('4:9');
      expect(await settings.read('list5')).toBeUndefined();
      // Looks past the service: the stored value itself has gone from the device, not merely from
      // view.
      expect(await storage.get('userSettings_list5')).toBeUndefined();
      await settings.set('list5', 'changed');
      http.verify();
    });

    it('left by somebody else are not there for the user', async () => {
      const { settings, store } = start();
      await settings.store([setting(1, 9, 'of ana')]);
      await store.set(luis);
      expect(settings.param(await settings.resume())).toBe('');
      expect((await settings.get('list4')).value).toBeUndefined();
      await settings.set('list4', 'changed');
      http.verify();
    });

    it('are asked for again when somebody else signs in over a session', async () => {
      const { settings, store } = start();
      // Has to exist before the users are set: its constructor subscribes to `userUpdated`, which
      // leads to the request expected below.
      TestBed.inject(ApiService);
      await store.set(ana);
      await settings.store([setting(1, 9, 'of ana')]);
      await store.set(luis);
      await settle();
      // The parameter is there but empty, because a forced question reports no versions.
      http.expectOne('https://api.test/pro/api/blobs?userSettings=');
      expect((await settings.get('list4')).value).toBeUndefined();
    });
  });

  describe('the signed-in user', () => {
    it('survives a restart, and is gone after signing out, even while being read', async () => {
      await start().store.set(ana);
      expect(await storage.get('api_user')).toBeUndefined();
      const { store } = start(true);
      expect(store.idreg).toBe('new');
      expect(await store.get()).toEqual(ana);
      expect(store.idreg).toBe(1);

      const later = start(true).store;
      // Not awaited yet: the sign-out comes in between, and the late result must not bring the
      // user back.
      const reading = later.get();
      await later.remove();
      await reading;
      expect(later.instant).toBeUndefined();
      expect(await later.get()).toBeUndefined();
    });

    it('is stored by their own windows only: no other one overwrites or erases the newest sign-in', async () => {
      const first = start().store;
      await first.set(ana);
      // Acts as a second window over the same plugins, while `first` goes on with its own, older
      // sign-in.
      const second = start(true).store;
      await second.set(luis);
      await first.set({ ...ana, apiToken: 'renewed' });
      expect(await start(true).store.get()).toEqual(luis);
      await first.remove();
      expect(await start(true).store.get()).toEqual(luis);
      await second.remove();
      expect(await start(true).store.get()).toBeUndefined();
    });

    it('keeps secrets in protected storage only, also those that an earlier version left readable', async () => {
      const { store } = start();
      const credentials = { email: 'a@b.c', password: 'Clave123' };
      await storage.set('user_credentials', credentials);
      await store.set(ana);
      await store.remove();
      expect(await store.getCredentials()).toEqual(credentials);
      // The readable copy has gone by now, so the next reading can't come from there. Signing out
      // left the credentials in place; only `removeCredentials` takes them away.
      expect(await storage.keys()).toEqual(['allowBiometricValidation']);
      expect(await store.getCredentials()).toEqual(credentials);
      await store.removeCredentials();
      expect(await store.getCredentials()).toBeUndefined();
    });

    it('answers who it is and what it may do', async () => {
      const { store } = start();
      expect([store.hasPermission('a'), store.isAbstractRole(2)]).toEqual([false, false]);
      await store.set({ ...ana, idAbstractRole: 2, permissions: ['zonas.edit'], device: { idreg: 3 } });
      expect([store.hasPermission('zonas.edit'), store.hasPermission('zonas')]).toEqual([true, false]);
      // One matching role of a list is enough. The text '2' doesn't count as the number 2; the
      // cast only gets it past the type check.
      expect([store.isAbstractRole([1, 2]), store.isAbstractRole('2' as never)]).toEqual([true, false]);
      // An empty token counts as none, and the record's own `token` goes before that of its
      // device.
      expect(store.resolveToken({ apiToken: '', token: 't', device: { apiToken: 'd' } })).toBe('t');
      expect((await store.storeDevice({ deviceToken: 'p' })).device).toEqual({ idreg: 3, deviceToken: 'p' });
    });
  });
});
