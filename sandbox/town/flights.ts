import { minuteText, twoDigits } from '../../core/util/timestamp.ts';

/** A flight as the provider of flight data tells of it. */
export interface Flight {
  carrierFsCode: string;
  flightNumber: string;
  departureAirportFsCode: string;
  arrivalAirportFsCode: string;
  status: string;
  departureDate: { dateLocal: string };
  arrivalDate: { dateLocal: string };
  operationalTimes: Record<string, { dateLocal: string }>;
  airportResources: Record<string, string>;
  flightDurations: { scheduledAirMinutes: number };
  delays: Record<string, number>;
}

export interface FlightAnswer {
  flightStatuses: Flight[];
  appendix: {
    airlines: { fs: string; name: string }[];
    airports: { fs: string; city: string; name: string }[];
    equipments: { name: string }[];
  };
}

const HOME = { fs: 'GRO', city: 'Girona', name: 'Aeroport de Girona-Costa Brava' };
/** Airports with the minutes that a flight from there takes. */
const ORIGINS = [
  { fs: 'LHR', city: 'London', name: 'London Heathrow Airport', minutes: 125 },
  { fs: 'MAD', city: 'Madrid', name: 'Adolfo Suárez Madrid-Barajas', minutes: 75 },
  { fs: 'BRU', city: 'Brussels', name: 'Brussels Airport', minutes: 115 },
  { fs: 'DUB', city: 'Dublin', name: 'Dublin Airport', minutes: 150 },
  { fs: 'BGY', city: 'Bergamo', name: 'Milan Bergamo Airport', minutes: 95 },
];
const AIRCRAFT = ['Boeing 737-800', 'Airbus A320', 'Embraer 195'];
const DELAYS = [0, 0, 12, 35, 0, 70];
/** The time between the aircraft and the hall, for which taxis are ordered. */
const WAY_OUT_MINUTES = 25;

const hash = (text: string) =>
  [...text].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 1_000_003, 7);

const localText = (time: Date) => `${minuteText(time).replace(' ', 'T')}:00.000`;
const later = (time: Date, minutes: number) => new Date(time.getTime() + minutes * 60_000);

/**
 * How a flight is on its day: the same at every question, on time or late. With an hour in the date it lands before
 * that. Numbers that end in "00" fly nowhere.
 */
export function flightOn(text: string, date: string, now = new Date()): FlightAnswer {
  const [, carrier, number] = /^([a-z]+)(\d+)$/i.exec(text.replace(/\s/g, '')) ?? [];
  const seed = hash(`${carrier}${number}`.toUpperCase());
  const [day, hour] = date.split(/[T ]/);
  const landing = hour
    ? later(new Date(`${day}T${hour}`), -WAY_OUT_MINUTES)
    : new Date(`${day}T${twoDigits(7 + (seed % 15))}:20`);
  if (!carrier || number.endsWith('00') || Number.isNaN(landing.getTime())) {
    return { flightStatuses: [], appendix: { airlines: [], airports: [], equipments: [] } };
  }
  const { minutes, ...origin } = ORIGINS[seed % ORIGINS.length];
  const start = later(landing, -minutes);
  const delay = DELAYS[hash(`${seed}${day}`) % DELAYS.length];
  const [left, landed] = [later(start, delay), later(landing, delay)];
  const code = carrier.toUpperCase();
  return {
    flightStatuses: [
      {
        carrierFsCode: code,
        flightNumber: number,
        departureAirportFsCode: origin.fs,
        arrivalAirportFsCode: HOME.fs,
        status: now < left ? 'S' : now < landed ? 'A' : 'L',
        departureDate: { dateLocal: localText(start) },
        arrivalDate: { dateLocal: localText(landing) },
        operationalTimes: {
          estimatedGateDeparture: { dateLocal: localText(left) },
          estimatedGateArrival: { dateLocal: localText(landed) },
        },
        airportResources: { departureTerminal: String(1 + (seed % 4)), departureGate: `B${seed % 30}` },
        flightDurations: { scheduledAirMinutes: minutes },
        delays: { departureGateDelayMinutes: delay, arrivalGateDelayMinutes: delay },
      },
    ],
    appendix: {
      airlines: [{ fs: code, name: `Línea aérea ${code}` }],
      // In no particular order, as the provider has them.
      airports: seed % 2 ? [HOME, origin] : [origin, HOME],
      equipments: [{ name: AIRCRAFT[seed % AIRCRAFT.length] }],
    },
  };
}
