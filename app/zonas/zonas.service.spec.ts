/*
 * Tests the catalogue of zones against a simulated back-end, and the wording of zone rules as a
 * plain function. The sign-in service is replaced by bare subjects, so a test plays a new sign-in
 * by firing `validated`. A catalogue test starts a request, lets it go out with `settle`, and then
 * answers it by hand; after each one, `verify` fails if a request was left open.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { AuthService } from '@core/auth/auth.service';
import { provideCore, settle } from '@core/testing/core-testing';
import { Subject } from 'rxjs';
import { type SummarizedRegla, summarizeZonaRegla, type ZonaReglaSummaryOptions } from './regla-resumen';
import { ZonasService } from './zonas.service';

describe('the catalogue of zones', () => {
  const validated = new Subject<void>();
  const auth = { validated, silentlyRefreshedToken: new Subject(), authenticationChanged: new Subject() };
  let service: ZonasService;
  let http: HttpTestingController;
  // `expectOne` throws on none and on more than one, so each use also proves that exactly one
  // request is waiting.
  const request = () => http.expectOne(({ url }) => url.endsWith('/zonas'));

  beforeEach(() => {
    TestBed.configureTestingModule({
      providers: [...provideCore(), { provide: AuthService, useValue: auth }],
    });
    service = TestBed.inject(ZonasService);
    http = TestBed.inject(HttpTestingController);
  });
  afterEach(() => http.verify());

  it('is asked for once, and holds rows with a key', async () => {
    // Both ask before there is an answer and must share one request. Of its rows only 12 stays: 0
    // and -3 aren't above zero, and 'x' becomes NaN.
    const both = Promise.all([service.requestZonas(), service.requestZonas()]);
    await settle();
    request().flush([{ idreg: 12 }, { idreg: 0 }, { idreg: -3 }, { idreg: 'x' }]);
    expect(await both).toEqual([[{ idreg: 12 }], [{ idreg: 12 }]]);
    expect([service.getZona('12'), service.getZonas().length]).toEqual([{ idreg: 12 }, 1]);
    // Must be answered from what is held: nobody would answer a second request here.
    await service.requestZonas();
  });

  it('is not filled by an answer for whoever was here before', async () => {
    const early = service.requestZonas();
    await settle();
    const late = request();
    // The new sign-in comes while the request is under way. Whoever asked still gets the answer,
    // but the catalogue stays empty, and the next call has to ask again.
    validated.next();
    late.flush([{ idreg: 1 }]);
    expect([await early, service.getZonas()]).toEqual([[{ idreg: 1 }], []]);
    void service.requestZonas();
    await settle();
    request().flush([]);
  });

  it('is asked for again after a failure', async () => {
    const failing = service.requestZonas().catch((error: { status: number }) => error.status);
    await settle();
    request().flush(null, { status: 500, statusText: 'x' });
    expect(await failing).toBe(500);
    // The failure must not be kept: a new request goes out, and the null that answers it counts as
    // no zones.
    void service.requestZonas();
    await settle();
    request().flush(null);
  });

  // Fleet 7 gets the zones without a fleet and its own. 'x' becomes NaN, which isn't above zero,
  // so it is treated as no fleet: no clauses, and nothing after `idFlota=`.
  it.each([
    [
      7,
      {
        OR: [
          ['idFlota', 'is', null],
          ['idFlota', '=', 7],
        ],
      },
      'idFlota=7',
    ],
    ['x', null, 'idFlota='],
  ])('has a part for the map of fleet %s', async (idFlota, clauses, params) => {
    const zonas = service.getFleetMapContext(idFlota);
    await settle();
    const asked = http.expectOne(({ url }) => url.includes('search/zonas'));
    expect([asked.request.body, asked.request.url.endsWith(`?orderBy=descripcion&${params}`)]).toEqual([
      clauses,
      true,
    ]);
    asked.flush([{ idreg: 1 }]);
    expect(await zonas).toEqual([{ idreg: 1 }]);
  });
});

describe('a zone rule in words', () => {
  const TEXTS: Record<string, string> = {
    'effect.allow.reservations': 'Permitidas',
    'service.reservations': 'las reservas',
    'service.services': 'los servicios',
    'location.pickup': 'con recogida en',
    'location.destination': 'con destino a',
    'location.andDestination': 'y destino a',
    'location.zone': 'zona',
    'missing.invalid': 'Falta completar la regla.',
    'missing.location': 'Falta un lugar.',
  };
  const toBarcelona = { idPoblacionDestino: 1, poblacionDestino: { locality: 'Barcelona' } };
  const fromT1 = { idZonaRecogida: 4, zonaRecogida: { nombre: '', descripcion: 'Aeropuerto T1' } };
  // A destination is worded differently after a pickup, and a zone's description becomes one tag
  // for each word. An invalid rule gets a sentence on what is missing, which depends on whether it
  // names a place.
  it.each<[SummarizedRegla, ZonaReglaSummaryOptions, string]>([
    [
      { efecto: 1, tipoServicio: 1, ...fromT1, ...toBarcelona },
      { includeEffect: true },
      'Permitidas las reservas con recogida en zona [Aeropuerto] [T1] y destino a [Barcelona]',
    ],
    [toBarcelona, {}, 'Los servicios con destino a [Barcelona]'],
    [{ idPoblacionRecogida: 3 }, { valid: false }, 'Falta completar la regla.'],
    [{}, { valid: false, includeEffect: true }, 'Falta un lugar.'],
  ])('%#', (rule, options, summary) => {
    const tokens = summarizeZonaRegla(rule, options, (key) => TEXTS[key.replace('zonasReglas.summary.', '')]);
    expect(tokens.map(({ text, kind }) => (kind === 'tag' ? `[${text}]` : text)).join(' ')).toBe(summary);
    // The ids must be the positions 0, 1, 2 and so on, without gaps.
    expect(tokens.map(({ id }) => id)).toEqual([...tokens.keys()]);
  });
});
