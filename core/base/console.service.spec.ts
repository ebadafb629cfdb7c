/*
 * Checks both ways of logging: objects handed over as they are, and objects turned into text once
 * the shared flag is set.
 */
import { TestBed } from '@angular/core/testing';
import { AppConfig } from '@core/config/app-config';
import { provideCore } from '@core/testing/core-testing';
import { ConsoleService } from './console.service';

it('ConsoleService writes an object once in full where values must be text', () => {
  TestBed.configureTestingModule({ providers: provideCore() });
  const log = vi.spyOn(console, 'log').mockImplementation(() => undefined);
  const row: Record<string, unknown> = { a: 1 };
  // The row contains itself, which plain JSON.stringify would refuse with an error.
  row['self'] = row;
  const service = TestBed.inject(ConsoleService);
  service.log('x =>', row);
  AppConfig.stringifyEnabled = true;
  service.log('x =>', row, [row, 2]);
  // Reset before the assertion, so a failed one doesn't leave the flag on.
  AppConfig.stringifyEnabled = false;
  expect(log.mock.calls).toEqual([
    ['x =>', row],
    ['x =>', '{"a":1}', '[null,2]'],
  ]);
});
