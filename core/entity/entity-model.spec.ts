/*
 * Checks how a model completes a schema, and how it builds addresses and record routes from it.
 * Hosts are plain objects with a minimal route snapshot, so neither a router nor a test bed is
 * needed. The helpers for parameters and row hooks are reached through the statics of the model,
 * and the last case covers the comparison of entity names. Asynchronous results are awaited as
 * promises, except where a hook has to answer at once.
 */
import { Component, Injectable } from '@angular/core';
import { FormControl, FormGroup } from '@angular/forms';
import { firstValueFrom, of } from 'rxjs';
import { EntityModel } from './entity-model';
import { EntityName } from './entity-name';
import type { EntitySchema } from './entity-schema';
import type { EntityUrlOptions } from './entity-url';

/**
 * An empty page and a small service, there to show that the copy of a schema keeps classes by
 * reference.
 */
@Component({ template: '' })
class SearchPage {}
@Injectable()
class FlotasService {
  name = 'flotas';
}

/**
 * A host with one route snapshot. Without `root` the snapshot is its own root; with it, the search
 * can be led to other branches of the route.
 */
const route = (params: object, root?: object) => {
  const snapshot = { params, queryParams: {}, firstChild: null } as Record<string, unknown>;
  snapshot['root'] = root ?? snapshot;
  return { route: { snapshot } };
};

describe('EntityModel', () => {
  it('fills the defaults', () => {
    const { schema } = new EntityModel({
      name: { singular: 'mi-zona', plural: 'mis-zonas' },
      list: { filter: 'a,b' },
    });
    // Compares just the keys listed, so a further default does not break the case. The hyphens of
    // the name become underscores for the back-end and spaces in the friendly form.
    expect(schema).toMatchObject({
      backend: { singular: 'mi_zona', plural: 'mis_zonas' },
      friendly: { singular: 'mi zona', plural: 'mis zonas' },
      primaryKey: 'idreg',
      preload: true,
      subscribeToRowAction: false,
      rowActionEntityName: 'mis-zonas',
      detail: {
        id: { param: 'id' },
        route: '/mi-zona/:id',
        headerTitle: 'mi-zona.detailTitle',
        confirmDelete: { confirm: true, header: 'buttons.delete', message: 'mi-zona.deleteMessage' },
      },
      list: {
        itemsPerPage: 100,
        paginate: true,
        headerTitle: 'mis-zonas.listTitle',
        filter: { pipe: 'a,b', filterBehavior: 'combined', concatPipeWords: 'AND', maxDistinctions: 3 },
        scrollToTop: { allow: true, allowFabButton: true, headerCssClass: 'shadow' },
      },
    });
  });

  // A lone plural gets its singular by losing the final `s`. An empty `translatePrefix` also drops
  // the dot, and `confirmDelete: false` keeps its texts.
  it('takes short forms for long ones', () => {
    const { backend, detail, list } = new EntityModel({
      name: 'prestaciones',
      backend: 'pasajeros',
      detail: { confirmDelete: false, translatePrefix: '' },
      list: { groupBy: 'dia', orderBy: ['a', '-b'] },
    });
    expect(backend).toEqual({ singular: 'pasajero', plural: 'pasajeros' });
    expect(detail.confirmDelete).toEqual({
      confirm: false,
      header: 'buttons.delete',
      message: 'deleteMessage',
    });
    expect([list.groupBy, list.orderBy]).toEqual([{ property: 'dia' }, { pipe: ['a', '-b'] }]);
  });

  it('works on a copy that leaves page and service classes alone', () => {
    const declared: EntitySchema = {
      name: 'zonas',
      detail: { frm: new FormGroup({ a: new FormControl(1) }), dependencies: { flotas: FlotasService } },
      list: { filter: { pipe: 'a', component: SearchPage, preFilter: () => true } },
    };
    // Two models of one declaration, so that a value leaking from one model shows in the other as
    // well as in the declaration.
    const [one, other] = [new EntityModel(declared), new EntityModel(declared)];
    expect(one.list.filter?.component).toBe(SearchPage);
    expect(one.detail.dependencies?.['flotas']).toBe(FlotasService);
    expect(new one.detail.dependencies!['flotas']()).toBeInstanceOf(FlotasService);
    // The form group must be copied, unlike the classes: 2 is set in one model, and the other two
    // places still hold 1.
    one.detail.frm?.setValue({ a: 2 });
    expect([other, declared].map(({ detail }) => detail?.frm?.value)).toEqual([{ a: 1 }, { a: 1 }]);
    expect(declared.list).not.toHaveProperty('itemsPerPage');
  });

  // `idFlota` is 7 on the host and 3 in the route, so each address tells where its value came
  // from: the function `flota` reads 7, `{ param: 'idFlota' }` gives 3.
  const host = { idFlota: 7, ...route({ idFlota: '3' }) };
  const flota = ({ idFlota }: { idFlota: number }) => `idFlota=${idFlota}`;

  // A search that is a function leads to `search/` even when it answers null. With an `id`, search
  // and order are left out, since one row is asked for. The order `asc` names no column and adds
  // nothing.
  it.each<[string, Partial<EntityUrlOptions>]>([
    ['zonas', {}],
    [
      'search/zonas?orderBy=descripcion&idFlota=7',
      { orderBy: 'descripcion', params: flota, search: () => null },
    ],
    ['search(OR)/zonas', { search: ['a', '=', 1], searchOR: true }],
    ['zonas?id=12&idFlota=7', { id: 12, orderBy: 'x', params: flota, search: ['a', '=', 1] }],
    ['zonas?orderBy=-idreg', { orderBy: { pipe: '-idreg' } }],
    ['zonas', { orderBy: 'asc' }],
    [
      'zonas?rel=a(b),[c]&fields=-created,x&p=1',
      { relations: ['a(b)', ['c']], fields: ['-created', 'x'], params: ['p=1'] },
    ],
    ['zonas?3', { params: { param: 'idFlota' } }],
    [
      'zonas?orderBy=servicio.-recogida,servicio.-tipo,servicio.-idreg',
      { orderBy: 'servicio(-recogida),-servicio.tipo,-servicio.idreg' },
    ],
  ])('asks for %s', async (url, options) => {
    expect(await EntityModel.resolveUrl({ entityName: 'zonas', host, ...options })).toBe(url);
  });

  // The second call has an `id`, so the singular name is used and search and order fall away;
  // `c=2` replaces the declared `a=1` instead of joining it.
  it('asks for a list by what its schema declares, unless told otherwise', async () => {
    const model = new EntityModel({ name: 'zonas', list: { params: 'a=1', orderBy: 'x', search: ['b', 1] } });
    expect(await model.resolveUrl({ host })).toBe('search/zonas?orderBy=x&a=1');
    expect(await model.resolveUrl({ host, id: 4, extraParams: 'c=2' })).toBe('zona?id=4&c=2');
  });

  // `own` lies in the snapshot itself, `id` and `tab` in a child of the root, one as a path
  // parameter and one as a query parameter.
  it('finds route parameters anywhere in the route, and says which one is missing', async () => {
    const child = { params: { id: '5' }, queryParams: { tab: 'b' }, firstChild: null };
    const { snapshot } = route({ own: '1' }, { params: {}, queryParams: {}, firstChild: child })
      .route as never;
    expect(['own', 'id', 'tab'].map((name) => EntityModel.resolveParam(snapshot, name))).toEqual([
      '1',
      '5',
      'b',
    ]);
    expect(EntityModel.resolveParam(snapshot, 'x', { throwError: false })).toBeUndefined();
    expect(() => EntityModel.resolveParam(snapshot, 'x')).toThrow("el parámetro 'x'");
    // The missing route has to arrive as an error of the stream; thrown at the call itself, it
    // would end the test before `rejects` could see it.
    await expect(firstValueFrom(EntityModel.resolveAsyncValue({ param: 'x' }, { host: {} }))).rejects.toThrow(
      '"route"',
    );
  });

  // `:idServicio` comes from the current route and `:id` from the primary key of the row. The two
  // failures are told apart by their message: an empty row fails before the route is looked at.
  it('leads to the record page of a row', async () => {
    const model = new EntityModel({ name: 'ofertas', detail: { route: 'servicio/:idServicio/oferta/:id' } });
    const lead = (row: object, from: object) =>
      firstValueFrom(model.resolveRoute(model.detail.route, { host: from }, row));
    expect(await lead({ idreg: 12 }, route({ idServicio: '3' }))).toEqual(['/servicio/3/oferta/12']);
    await expect(lead({}, route({}))).rejects.toThrow('clave primaria');
    await expect(lead({ idreg: 1 }, {})).rejects.toThrow("'ActivatedRoute'");
  });

  it('passes rows through their hook, at once when the hook is, all or none', async () => {
    const run = (hook: (row: number, host: { add: number }) => unknown, rows: number | number[]) =>
      EntityModel.resolveRowHook(hook as never, rows, { host: { add: 1 } });
    // No await between subscribing and comparing: a hook that answers at once must have set `now`
    // by then, or callers would see their rows a moment late.
    let now: unknown;
    run((row, { add }) => row + add, [1, 2]).subscribe((rows) => (now = rows));
    expect(now).toEqual([2, 3]);
    // A single row comes back as a single value, not as a list of one.
    expect(await firstValueFrom(run(async (row) => -row, 5))).toBe(-5);
    // Observables and plain values may be mixed within one list, and the rows keep their order.
    expect(await firstValueFrom(run((row) => (row > 1 ? of(row) : row), [1, 2]))).toEqual([1, 2]);
    // One refused row fails the whole list, with its own reason passed on unchanged.
    const failing = run(async (row) => (row === 2 ? Promise.reject('two') : row), [1, 2, 3]);
    await expect(firstValueFrom(failing)).rejects.toBe('two');
  });

  it('knows an entity by any of its names', () => {
    const zonas = new EntityModel({ name: { singular: 'zona', plural: 'zonas' } });
    // The singular is cut mechanically, hence `conductore`; a name with another plural has to
    // declare both forms.
    expect(EntityName.resolve('conductores')).toEqual({ singular: 'conductore', plural: 'conductores' });
    expect(EntityName.resolve({ model: zonas })).toEqual(EntityName.resolve({ name: 'zonas' }));
    expect([
      EntityName.equals(zonas, 'zonas'),
      EntityName.equals('zona', zonas),
      EntityName.equals(zonas, 'areas'),
    ]).toEqual([true, true, false]);
    // The same pair that matched above does not match under `Pessimistic`, and null equals no
    // entity.
    expect([EntityName.equals(zonas, 'zonas', 'Pessimistic'), EntityName.equals(zonas, null)]).toEqual([
      false,
      false,
    ]);
  });
});
