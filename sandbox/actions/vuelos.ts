/*
 * Answers flight queries by passing vuelo and fecha to flightOn.
 */
import { action } from '../engine/action.ts';
import { flightOn } from '../town/flights.ts';

export const flightStats = action('GET flightStats', ({ query }) => flightOn(query['vuelo'], query['fecha']));
