/*
 * Answers the address of a flight's details with a small Spanish page: towns, local hours and
 * delay. PAGE must match the raw URL with its question mark, or the answer is false and the
 * response stays untouched.
 */
import type { ServerResponse } from 'node:http';
import { flightOn } from '../town/flights.ts';
import { readQuery } from './messages.ts';

/** The site that `flightStatus` of the client's configuration names. */
export const FLIGHT_SITE = '/vuelos';

const PAGE = new RegExp(`^${FLIGHT_SITE}/v2/flight-details/([A-Z]+)/(\\d+)\\?`);

/** The public page of a flight, as somebody who waits for its passengers reads it. */
export function answerFlights(url: string, response: ServerResponse): boolean {
  const [, carrier, number] = PAGE.exec(url) ?? [];
  if (!carrier) return false;
  const { year, month, date } = readQuery(url);
  // Month 5 and date 7 of 2024 become "2024-05-07"; a part that is missing becomes "00".
  const day = [year, month, date].map((part = '') => part.padStart(2, '0')).join('-');
  const {
    flightStatuses: [flight],
    appendix,
  } = flightOn(carrier + number, day);
  const cityOf = (code: string) => appendix.airports.find(({ fs }) => fs === code)?.city;
  // Cuts the hour out of a local date: "2024-05-07T09:30:00" gives "09:30".
  const hourOf = (text: string) => text.slice(11, 16);
  // An unknown flight still gets a page, only with status 404.
  const lines = flight
    ? [
        `${cityOf(flight.departureAirportFsCode)} → ${cityOf(flight.arrivalAirportFsCode)}`,
        `${hourOf(flight.departureDate.dateLocal)} → ${hourOf(flight.arrivalDate.dateLocal)}`,
        flight.delays['arrivalGateDelayMinutes']
          ? `Retraso: ${flight.delays['arrivalGateDelayMinutes']} min.`
          : 'Sin retraso',
      ]
    : ['No hay información de este vuelo.'];
  response.writeHead(flight ? 200 : 404, { 'Content-Type': 'text/html; charset=utf-8' });
  response.end(
    `<!doctype html><meta charset="utf-8"><title>${carrier} ${number}</title><h1>${carrier} ${number}</h1>` +
      lines.map((line) => `<p>${line}</p>`).join(''),
  );
  return true;
}
