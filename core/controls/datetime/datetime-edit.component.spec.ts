/*
 * Checks the modal date editor on its class instance alone. Its template is never rendered, so no
 * picker exists and the editor answers from the moment it read itself. The window's size is
 * stubbed per case and given back after each test.
 */
import { TestBed } from '@angular/core/testing';
import { provideCore } from '@core/testing/core-testing';
import dayjs from 'dayjs';
import { DatetimeEditComponent } from './datetime-edit.component';

describe('DatetimeEditComponent', () => {
  const dismiss = vi.fn();
  const open = (edition: Partial<DatetimeEditComponent>) => {
    const editor = TestBed.createComponent(DatetimeEditComponent).componentInstance;
    editor.initEdition = edition;
    editor.modal = { dismiss } as unknown as HTMLIonModalElement;
    return editor;
  };
  beforeEach(() => {
    dismiss.mockReset();
    TestBed.configureTestingModule({ providers: provideCore() });
  });
  afterEach(() => vi.unstubAllGlobals());

  // At a height of 1000 the toolbar, calendar, wheel and margin make 44 + 400 + 200 + 10 = 654,
  // hence 0.654; a height of 0 yields the fixed shares.
  it.each([
    [1024, 800, 'date-time', 1, [0, 1]],
    [400, 1000, 'date-time', 0.654, [0, 0.254, 0.454, 0.654, 1]],
    [400, 1000, 'time', 0.254, [0, 0.254, 0.454, 0.654, 1]],
    [400, 0, 'date', 0.6, [0, 0.3, 0.6, 0.77, 1]],
  ] as const)('in a window of %d x %d a sheet for %s opens at %d', (width, height, presentation, at, all) => {
    vi.stubGlobal('innerWidth', width);
    vi.stubGlobal('innerHeight', height);
    const editor = open({ presentation });
    editor.calculateBreakpoints();
    expect([editor.initialBreakpoint, editor.breakpoints]).toEqual([at, all]);
  });

  it('closes its own window with the moment that it holds, and with nothing when it is given up', async () => {
    const editor = open({
      presentation: 'date-time',
      parseFormat: 'DD/MM/YYYY HH:mm',
      value: '14/03/2026 10:32',
    });
    await editor.done();
    await editor.cancel();
    // The expected text goes through dayjs, so its offset fits whatever zone the machine runs in.
    expect(dismiss.mock.calls).toEqual([
      [dayjs('2026-03-14T10:32').format('YYYY-MM-DDTHH:mm:ssZ')],
      [undefined],
    ]);
  });
});
