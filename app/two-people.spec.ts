/*
 * Plays two people editing the same record on each detail page that the routes reach, and collects
 * what the merge loses. recordPages() finds the pages, Opened wraps the form and joining rules of
 * one page, units groups its fields into things that change together, and meet() runs a whole
 * encounter: load, type, store elsewhere, merge, ask. For each unit the test first lets the two
 * change different units, where no question may come, and then the same one, where a question must
 * come and the first person's values must stay.
 */
import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { type AbstractControl, FormControl, FormGroup } from '@angular/forms';
import type { Routes } from '@angular/router';
import type { EntityModel } from '@core/entity/entity-model';
import type { EntityRow } from '@core/entity/entity-schema';
import { AbstractDetailComponent } from '@core/pages/detail/abstract-detail.component';
import { valueAt } from '@core/pages/detail/clashes';
import { DetailJoining } from '@core/pages/detail/detail-joining';
import { type Joining, joiningOf } from '@core/pages/detail/rebase';
import { provideCore } from '@core/testing/core-testing';
import { deepClone } from '@core/util/deep';
import { appRoutes } from './app.routes';

type Path = readonly string[];
type RecordPage = AbstractDetailComponent<EntityRow>;

/** The page of every kind of record, found by the addresses of the console. */
async function recordPages(routes: Routes): Promise<Type<RecordPage>[]> {
  // Routes without a component still hand on their children, whose pages the recursion returns as
  // one flat list.
  const found = routes.map(async ({ children = [], loadComponent }) => {
    const page = (await loadComponent?.()) as Type<RecordPage> | undefined;
    const own = page?.prototype instanceof AbstractDetailComponent ? [page] : [];
    return [...own, ...(await recordPages(children))];
  });
  // One page can stand under several addresses; the Set keeps it from being tested twice.
  return [...new Set((await Promise.all(found)).flat())];
}

/** The record of a page, in front of somebody whom it can ask. */
class Opened extends DetailJoining {
  question = '';
  override readonly fieldWords = {
    inWords: (_: AbstractControl, values: readonly unknown[]) => ({
      title: 'Field',
      texts: values.map(String),
    }),
  };
  /**
   * Keeps the message as proof that something was asked, and answers true for the first person.
   */
  override showAlert = async ({ message }: { message?: string }) => {
    this.question = message!;
    return true as never;
  };

  constructor(readonly model: EntityModel<EntityRow>) {
    super();
    this.frm = deepClone(model.detail.frm!);
  }

  get fields(): Path[] {
    const within = ({ controls }: FormGroup, at: Path): Path[] =>
      Object.entries(controls).flatMap(([name, control]) => {
        // With flatRow a group adds nothing to the path: inicio within range is ['inicio'],
        // otherwise ['range', 'inicio'].
        if (control instanceof FormGroup)
          return within(control, this.model.detail.flatRow ? [] : [...at, name]);
        return control instanceof FormControl && name !== 'idreg' ? [[...at, name]] : [];
      });
    return within(this.frm, []);
  }

  /** What is one thing, by its name; nothing for what is worked out from the rest. */
  get units(): [string, Path[]][] {
    const unitOf = ([name, ...inner]: Path, joining: Joining = {}): string | undefined => {
      const { follows, together = [], whole = [], within } = joining;
      if (name in (follows?.({}, {}, {}, {}) ?? {})) return undefined;
      // With horario, horaInicio, horaFin, inicio and final in one whole group, each of them gives
      // the unit 'horario', so the five paths are set and compared together.
      const group = [...whole, ...together].find((one) => one.includes(name));
      if (group || !inner.length) return group?.[0] ?? name;
      // A nested field outside any group is looked up by the rules of its owner and named after
      // both, such as 'a.b'.
      const unit = unitOf(inner, joiningOf(within?.[name], {}));
      return unit && `${name}.${unit}`;
    };
    const units = new Map<string, Path[]>();
    for (const path of this.fields) {
      const unit = unitOf(path, this.joining);
      if (unit) units.set(unit, [...(units.get(unit) ?? []), path]);
    }
    return [...units];
  }

  /** One has typed `mine`, the other has stored `theirs`; then the first one saves. */
  async meet(base: EntityRow, mine: [Path, unknown][], theirs: [Path, unknown][]) {
    // Filling the form must not count as typing, so the subscription is back only once row, form
    // and pristine row agree.
    this.unsubscribeFormValueChanges();
    this.row = deepClone(base);
    this.frm.reset(this.formRow(this.row));
    this.setPristineRow(this.row);
    this.subscribeFormValueChanges();
    for (const [path, value] of mine) {
      // A flat path such as ['inicio'] isn't at the top of the form, so get() finds nothing and
      // the groups are searched.
      const control = this.frm.get([...path]) ?? this.grouped(path[0]);
      control.setValue(value);
      control.markAsDirty();
    }
    Object.assign(this.row, withAll(this.row, this.joinedBy(mine)));
    this.question = '';
    // The stored record starts again from base, not from the typed row, so the merge sees just the
    // other person's changes.
    this.mergeRefreshed(withAll(base, [...theirs, ...this.joinedBy(theirs)]), {});
    await this.replacing.ask();
    return this.row;
  }

  /** The rows that keys stand for come along, and some are called by them. */
  private joinedBy(values: readonly [Path, unknown][]): [Path, unknown][] {
    return values.flatMap(([path, key]): [Path, unknown][] => {
      // For idProveedor this gives proveedor; a name that stays the same isn't a key and brings no
      // row along.
      const name = path
        .at(-1)!
        .replace(/^id([A-Z])/, (_, first: string) => first.toLowerCase())
        .replace(/Id(?=[A-Z])/, '');
      if (name === path.at(-1) || this.frm.get([...path.slice(0, -1), name])) return [];
      const text = `No. ${String(key)}`;
      const place = { direccion: text, descripcion: text, locality: text };
      return [
        [[...path.slice(0, -1), name], { idreg: key, ...place, ubicacion: place, user: { nombre: text } }],
      ];
    });
  }

  private grouped(name: string): AbstractControl {
    const groups = Object.values(this.frm.controls).filter((control) => control instanceof FormGroup);
    return groups.find(({ controls }) => name in controls)!.controls[name];
  }
}

function withAll(row: EntityRow, values: readonly [Path, unknown][]): EntityRow {
  // Works on a clone because base is used again for further meetings.
  const changed = deepClone(row);
  for (const [path, value] of values) {
    const owner = path
      .slice(0, -1)
      .reduce((one, name) => (one[name] ??= {}) as typeof one, changed as Record<string, unknown>);
    owner[path.at(-1)!] = value;
  }
  return changed;
}

/**
 * Three distinct values tell whose one survived; 0 is falsy, so a merge that tested for truth
 * alone would lose it.
 */
const [BEFORE, MINE, THEIRS] = [7, 0, 1];

it(
  'two people at any record lose nothing, and are asked where both say the same',
  { timeout: 120_000 },
  async () => {
    // Gathered rather than thrown, so one run can name several failing pages and units.
    const faults: string[] = [];
    for (const page of await recordPages(appRoutes)) {
      TestBed.resetTestingModule();
      TestBed.configureTestingModule({ providers: provideCore() });
      TestBed.overrideComponent(page, { set: { template: '', imports: [], styleUrls: [], styles: [] } });
      const { model } = TestBed.createComponent(page).componentInstance;
      if (!model.detail.frm) continue;
      const record = TestBed.runInInjectionContext(() => new Opened(model));
      const { units } = record;
      const fields = units.flatMap(([, paths]) => paths);
      const as =
        (value: unknown) =>
        (path: Path): [Path, unknown] => [path, value];
      const base = withAll({ idreg: 5 }, fields.map(as(BEFORE)));
      for (const [name, unit] of units) {
        const others = fields.filter((path) => !unit.includes(path));
        const fault = (text: string) => faults.push(`${page.name} ${name}: ${text}`);
        const both = await record.meet(base, unit.map(as(MINE)), others.map(as(THEIRS)));
        if (record.question) fault('asked without need');
        if (unit.some((path) => valueAt(both, path) !== MINE)) fault('lost');
        const lost = units.filter(
          ([other, paths]) => other !== name && paths.some((path) => valueAt(both, path) !== THEIRS),
        );
        if (lost.length) fault(`lost others: ${lost.map(([one]) => one).join()}`);
        const agreed = await record.meet(base, unit.map(as(MINE)), unit.map(as(THEIRS)));
        if (!record.question) fault('not asked');
        if (unit.some((path) => valueAt(agreed, path) !== MINE)) fault('not what was asked');
        // From here on, names such as requisitosX hold blocks of ticks: the first person ticks
        // one, the second ticks other, and both must end up true.
        if (!/^(atributos|requisitos)[A-Z]/.test(name)) continue;
        const block = { idreg: 3, one: false, other: false };
        const ticked = await record.meet(
          withAll(base, [[[name], block]]),
          [[[name], { ...block, one: true }]],
          [[[name], { ...block, other: true }]],
        );
        if (JSON.stringify(valueAt(ticked, [name])) !== JSON.stringify({ idreg: 3, one: true, other: true }))
          fault('a tick is lost');
      }
    }
    expect(faults).toEqual([]);
  },
);
