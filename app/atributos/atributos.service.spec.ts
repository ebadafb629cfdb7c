import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { AuthService } from '@core/auth/auth.service';
import { ATTR_ENTIDAD } from '@core/constants/attributes';
import { provideCore, settle } from '@core/testing/core-testing';
import { Subject } from 'rxjs';
import { AtributosService } from './atributos.service';

const { Vehiculo, Conductor } = ATTR_ENTIDAD;
const atributo = (idreg: number, attrName: string, entidad = Vehiculo, requerido = 0) => ({
  idreg,
  attrName,
  labelName: attrName,
  entidad,
  tipo: 1,
  requerido,
});
/**
 * Only 'plazas' is required, so it turns up for every fleet, though no activation names it.
 */
const CATALOGUE = [
  atributo(1, 'plazas', Vehiculo, 1),
  atributo(2, 'wifi'),
  atributo(3, 'mascotas'),
  atributo(4, 'ingles', Conductor),
];
/**
 * Fleet 3 has wifi, fleet 7 has wifi and mascotas, the latter with its ids as text. The last two
 * rows must be ignored: there is no fleet 0 and no attribute 99.
 */
const ACTIVATIONS = [
  { idFlota: 3, idAtributo: 2 },
  { idFlota: 7, idAtributo: 2 },
  { idFlota: '7', idAtributo: '3' },
  { idFlota: 0, idAtributo: 3 },
  { idFlota: 3, idAtributo: 99 },
];

describe('the attribute catalogue', () => {
  let service: AtributosService;
  let http: HttpTestingController;
  const validated = new Subject<'login' | 'refresh'>();

  beforeEach(() => {
    const auth = { validated, silentlyRefreshedToken: new Subject(), authenticationChanged: new Subject() };
    TestBed.configureTestingModule({
      providers: [...provideCore(), { provide: AuthService, useValue: auth }],
    });
    service = TestBed.inject(AtributosService);
    http = TestBed.inject(HttpTestingController);
  });
  // Fails a test that leaves a request unanswered, which also catches requests nobody expected.
  afterEach(() => http.verify());

  /** The one request of a path that waits for its answer. */
  const waiting = async (path: string) => {
    await settle();
    // expectOne fails on two matches as well as on none, so each use also proves that callers
    // share one request.
    return http.expectOne(({ url }) => url.endsWith(`/${path}`));
  };
  const load = async () => {
    // The repeated 7 and the -1 are there on purpose: neither may disturb the loading.
    const loaded = service.requestAtributosJsonFieldsByFlotas(Vehiculo, [3, 7, 7, -1]);
    (await waiting('atributos')).flush(CATALOGUE);
    (await waiting('flotasAtributos')).flush(ACTIVATIONS);
    await loaded;
  };
  const names = (fields?: { key: string }[]) => fields?.map(({ key }) => key).join();

  it('tells what the fleets use, asking once', async () => {
    await load();
    const fields = async (...args: Parameters<AtributosService['requestAtributosJsonFields']>) =>
      names(await service.requestAtributosJsonFields(...args));
    // Fleets 7 and 3 together have wifi and mascotas, but only wifi in common, which is what the
    // default mode in the next line gives.
    expect(await fields(Vehiculo, [7, 3], 'union')).toBe('plazas,wifi,mascotas');
    expect(await fields(Vehiculo, [7, 3])).toBe('plazas,wifi');
    // Without a usable fleet id only the required attribute is left.
    expect(await fields(Vehiculo, [0, -4])).toBe('plazas');
    expect(await fields([Conductor, Vehiculo])).toBe('ingles,plazas,wifi,mascotas');
    // toBe compares identity: [7, 7] shrinks to one fleet, for which the mode plays no part, so
    // both calls must return the very same array.
    expect(service.getCachedAtributosJsonFields(Vehiculo, [7, 7], 'union')).toBe(
      service.getCachedAtributosJsonFields(Vehiculo, 7),
    );
    expect(names(service.getCachedAtributosJsonFields(Vehiculo))).toBe('plazas');
    // Fleet 55 has no activations and is given the whole vehicle catalogue.
    expect(names(service.getAtributosJsonFields(Vehiculo, 55))).toBe('plazas,wifi,mascotas');
    expect(service.getDefaultAtributos(Vehiculo, 3)).toEqual({ idreg: 'new', plazas: false, wifi: false });
    expect(() => service.getDefaultAtributos(Conductor, 3)).toThrow("Els atributs de l'entitat 2 no");
  });

  it('never keeps an answer that is older than a new session', async () => {
    const asked = service.requestAtributosJsonFields(Vehiculo);
    const old = await waiting('atributos');
    validated.next('login');
    // This answer arrives after the login and must be dropped. The service asks again by itself,
    // and the promise handed out before resolves with the new catalogue.
    old.flush([atributo(8, 'deOtraPersona')]);
    (await waiting('atributos')).flush(CATALOGUE);
    expect(names(await asked)).toBe('plazas,wifi,mascotas');

    // The catalogue is known by now, so only the activations are asked for. The refresh outdates
    // both, which is why both requests come again, and the late answer with mascotas for fleet 3
    // doesn't show in the result.
    const forFleet = service.requestAtributosJsonFields(Vehiculo, 3);
    const activations = await waiting('flotasAtributos');
    validated.next('refresh');
    activations.flush([{ idFlota: 3, idAtributo: 3 }]);
    (await waiting('atributos')).flush(CATALOGUE);
    (await waiting('flotasAtributos')).flush(ACTIVATIONS);
    expect(names(await forFleet)).toBe('plazas,wifi');
  });

  it('asks again after a failure', async () => {
    // Two callers share one request and both see it fail. The failure isn't kept, so the next call
    // sends a new one.
    const asked = [service.requestDefinidos(), service.requestDefinidos()];
    (await waiting('atributos')).flush(null, { status: 500, statusText: 'Error' });
    await Promise.all(asked.map((one) => expect(one).rejects.toBeTruthy()));
    const again = service.requestDefinidos();
    (await waiting('atributos')).flush(CATALOGUE);
    expect(await again).toHaveLength(4);
  });

  it('has open lists ask again together, however many there are and however long it takes', async () => {
    vi.useFakeTimers();
    vi.spyOn(console, 'warn').mockReturnValue();
    const list = vi.fn(() => service.requestForChips([{ entidad: Vehiculo }], [3]));
    // Each list asks again whenever the cache is cleared, as open pages would.
    const lists = [1, 2, 3].map(() => service.cacheCleared.subscribe(() => void list()));
    service.cacheCleared.next();
    for (const times of [1, 2, 3, 4]) {
      await vi.advanceTimersByTimeAsync(100);
      for (const path of ['atributos', 'flotasAtributos'])
        for (const one of http.match(({ url }) => url.endsWith(`/${path}`)))
          if (!one.cancelled) one.flush(null, { status: 502, statusText: 'Away' });
      await vi.advanceTimersByTimeAsync(5_000);
      // The first clearing makes 3 calls and each failed round adds exactly 3: 6 after the first,
      // 15 after the fourth. More would mean that the lists set each other off.
      expect(list).toHaveBeenCalledTimes(3 * (times + 1));
    }
    for (const one of lists) one.unsubscribe();
    vi.useRealTimers();
    // Takes the requests still open out of the queue, or the check after each test would fail on
    // them.
    http.match(() => true);
  });

  it("takes a row's own activations for its one fleet", async () => {
    const own = [{ idAtributo: 3 }];
    // Attribute 3 comes from the row itself, so the activations of the fleet aren't requested and
    // wifi is absent. With two fleets it would be unclear whose activations these are, hence the
    // error below.
    const asked = service.requestAtributosJsonFields(Vehiculo, 3, own);
    (await waiting('atributos')).flush(CATALOGUE);
    expect(names(await asked)).toBe('plazas,mascotas');
    await expect(service.requestAtributosJsonFields(Vehiculo, [2, 9], own)).rejects.toThrow('única flota');
  });

  it('keeps the stored values of a row whose fleet changes back and forth', async () => {
    await load();
    const definitions = service.getAtributosJsonFields(Vehiculo, 3);
    const row = { idAtributosVehiculo: 15, atributosVehiculo: { idreg: 15, wifi: true } };
    const hydrate = (fields: typeof definitions, target: object = row) =>
      AtributosService.hydrateAtributosEntidad(target, 'capacidades', Vehiculo, fields);
    // Run twice because the negative mark must not flip back: 15 becomes -15 and stays so, with
    // the value of wifi untouched.
    hydrate([]);
    hydrate([]);
    expect(row).toEqual({ idAtributosVehiculo: 15, atributosVehiculo: { idreg: -15, wifi: true } });
    // Once the fields are back the id is positive again, wifi keeps its stored value and plazas is
    // filled in with false.
    hydrate(definitions);
    expect(row.atributosVehiculo).toEqual({ idreg: 15, plazas: false, wifi: true });

    const fresh: { idAtributosVehiculo?: unknown; atributosVehiculo?: unknown } = {};
    hydrate(definitions, fresh);
    expect(fresh.idAtributosVehiculo).toBe('new');
    // Nothing was ever stored for this row, so there is nothing to delete: the values go and the
    // id becomes null.
    hydrate([], fresh);
    expect(fresh).toEqual({ idAtributosVehiculo: null });
  });

  it('searches a column of its own, or inside the JSON of the others', () => {
    const clause = AtributosService.generateApiSerachClause;
    // With a column of its own the value stays a boolean. Inside JSON it is compared as the text
    // 'true', and the relation's name goes before the column.
    expect(clause('wifi', false, true, 'data')).toEqual(['wifi', '=', false]);
    expect(clause('wifi', true, false, 'data', 'requisitosVehiculo')).toEqual([
      "JSON_EXTRACT(requisitosVehiculo.data, '$.wifi')",
      '=',
      'true',
    ]);
  });
});
