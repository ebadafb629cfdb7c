import { directions } from '../actions/maps.ts';
import type { Call } from '../engine/action.ts';
import { theTown } from '../town/town.ts';
import { pathOf, readQuery } from './messages.ts';

/** What the maps library's stand-in asks for by itself: the ground that it draws, and routes over its streets. */
export function answerMaps(url: string): unknown {
  const path = pathOf(url);
  if (path === '/maps/ground.json') return theTown().ground;
  return path === '/maps/directions' ? directions.run({ body: readQuery(url) } as Call<never>) : undefined;
}
