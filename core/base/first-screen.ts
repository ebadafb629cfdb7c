import { NavigationEnd, type Router } from '@angular/router';
import { pause } from '@core/util/pause';
import { firstValueFrom, filter } from 'rxjs';

/** Milliseconds until a page that was reached also shows. */
const PAINTED_AFTER_MS = 50;

/** Settles once the first page is on the screen: what it can do without waits for that. */
export async function firstScreen({ events }: Router): Promise<void> {
  await firstValueFrom(events.pipe(filter((event) => event instanceof NavigationEnd)));
  await pause(PAINTED_AFTER_MS);
}
