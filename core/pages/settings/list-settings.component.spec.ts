import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { ActiveComponentsService } from '@core/base/active-components.service';
import { provideCore, settle } from '@core/testing/core-testing';
import { provideIonicAngular } from '@ionic/angular';
import { Subject } from 'rxjs';
import type { ListSettings, ListSettingsAction } from './list-settings';
import { SideMenu } from '../menu/side-menu.component';
import { ListSettingsComponent } from './list-settings.component';

/**
 * A function, because the panel changes the record it is given and one test must not see the edits
 * of another. `mes` is a search switched off by the user, `no` one that an expression rules out,
 * and `zona` and `igual` group by the same field.
 */
const record = (): ListSettings => ({
  search: {
    current: 'cache',
    values: {
      hoy: { name: 'hoy', label: 'Hoy' },
      mes: { name: 'mes', label: 'Mes', visible: false },
      no: { name: 'no', label: 'No', available: { expr: 'no' } },
    },
    filter: { splitPipeWords: true, concatPipeWords: 'AND', ignoreCase: true, itemsPerPage: 50 },
  },
  view: {
    current: 'a',
    values: { a: { name: 'a', label: 'A', options: { x: { label: 'X' } } }, b: { name: 'b', label: 'B' } },
  },
  group: {
    current: 'zona',
    values: {
      zona: { name: 'zona', label: 'Zona', fields: 'zona' },
      igual: { name: 'igual', label: 'Igual', fields: 'zona' },
      mes: { name: 'mes', label: 'Por mes', fields: 'mes' },
    },
  },
});

describe('the settings panel of a list', () => {
  let fixture: ComponentFixture<ListSettingsComponent>;
  let settings: ListSettings;
  const loadingChanged = new Subject<boolean>();
  const sent: ListSettingsAction[] = [];
  const told: string[] = [];
  const closings: string[] = [];

  // Gives undefined where no button has the text, which the tests use to see that something isn't
  // on offer. Labels from the translations are matched by their keys.
  const button = (text: string): HTMLButtonElement =>
    [...fixture.nativeElement.querySelectorAll('button')].find((each) => each.textContent.trim() === text);
  // The wait lets the closing of the menu finish, since the choice takes effect after it. The
  // panel's fields change without a new input, hence the mark before the second rendering.
  const press = async (text: string) => {
    fixture.detectChanges();
    button(text).click();
    await settle();
    fixture.changeDetectorRef.markForCheck();
    fixture.detectChanges();
  };

  beforeEach(() => {
    // Emptied in place: the subscriptions and the `close` below write to these same arrays.
    for (const list of [sent, told, closings]) list.length = 0;
    // `push` answers the new length, so this notes the closing and resolves to true.
    const close = async () => closings.push('closed') > 0;
    TestBed.configureTestingModule({
      providers: [...provideCore(), provideIonicAngular(), { provide: SideMenu, useValue: { close } }],
    });
    const listSettingsAction = new Subject<ListSettingsAction>();
    listSettingsAction.subscribe((action) => sent.push(action));
    fixture = TestBed.createComponent(ListSettingsComponent);
    settings = record();
    // Any object stands for an expression that comes out false, so `{ expr: 'no' }` takes its
    // search off the list.
    const evalOrExpr = (value: unknown) => (value && typeof value === 'object' ? false : value);
    // The inputs have to be there before the first rendering, as ngOnInit subscribes to the
    // service.
    fixture.componentRef.setInput('settings', settings);
    fixture.componentRef.setInput('service', {
      listSettingsAction,
      loadingChanged,
      evalOrExpr,
    });
    fixture.componentRef.setInput('menuId', 'zonas-list');
    fixture.componentInstance.listSettingsChanged.subscribe(({ event }) => told.push(event));
    fixture.detectChanges();
  });

  it('runs a predefined search, and leaves it when it is chosen again', async () => {
    expect([!!button('Hoy'), !!button('Mes'), !!button('No')]).toEqual([true, false, false]);
    await press('Hoy');
    expect([settings.search!.current, sent.at(-1)!.data, closings.length]).toEqual([
      'hoy',
      settings.search!.values!['hoy'],
      1,
    ]);
    // `find` has set `loading` to 'hoy'; the `false` sent below frees the button for the second
    // click.
    expect(button('Hoy').disabled).toBe(true);
    loadingChanged.next(true);
    loadingChanged.next(false);
    await press('Hoy');
    expect([settings.search!.current, sent.at(-1)!.data]).toEqual(['cache', 'cache']);
  });

  it('changes how the search bar searches, and forgets its own mode when the menu opens', async () => {
    await press('buttons.search');
    await press('Mes');
    // `visible` goes from false to true in the record alone: this edit emits nothing.
    expect([settings.search!.values!['mes'].visible, told]).toEqual([true, []]);
    await press('listSettings.buscarCon');
    await press('listSettings.algunaPalabra');
    expect([settings.search!.filter!.concatPipeWords, told]).toEqual(['OR', ['toggleFilterOption']]);
    TestBed.inject(ActiveComponentsService).menuVisibilityChange.next({
      menuId: 'zonas-list',
      visible: true,
    });
    expect(fixture.componentInstance.settingsOn.search).toBe(false);
  });

  it('switches groupings, those by the same fields off, and tells the list a little later', async () => {
    // The list is asked 100 ms after the choice. Advancing the clock asynchronously also lets the
    // awaited closing run, which is what starts that timer.
    vi.useFakeTimers();
    const choose = async (text: string) => {
      button(text).click();
      await vi.advanceTimersByTimeAsync(100);
      return [settings.group!.current, sent.at(-1)];
    };
    // The current `zona` has the same fields as `igual`, so the grouping becomes ''. With none in
    // force, `mes` is then simply taken.
    expect(await choose('Igual')).toEqual(['', { name: 'groupBy', data: '' }]);
    expect(await choose('Por mes')).toEqual(['mes', { name: 'groupBy', data: 'mes' }]);
    vi.useRealTimers();
  });

  // Three or six hex digits count, in either case; four don't, and undefined is tested as an empty
  // text.
  it.each<[unknown, boolean]>([
    ['#fff', true],
    ['#A0B1c2', true],
    ['#ffff', false],
    ['danger', false],
    [undefined, false],
  ])('takes %s for a colour value: %s', (value, expected) =>
    expect(fixture.componentInstance.isHexColor(value)).toBe(expected),
  );

  it('shows nothing where there is nothing to choose', () => {
    fixture.componentRef.setInput('settings', { search: { values: {} }, group: { values: {} } });
    fixture.detectChanges();
    expect(fixture.nativeElement.querySelector('section')).toBeNull();
  });
});
