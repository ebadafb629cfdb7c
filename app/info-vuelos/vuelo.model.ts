/**
 * Turns the flight provider's answer into what the page shows. `FlightStats` carries the flights
 * together with an appendix of airlines, airports and aircraft, to which a flight refers by code.
 * `flightView` takes the first flight, joins it with that appendix and returns a flat view with
 * two ends, departure before arrival. Nearly everything in the answer is optional, so gaps come
 * out as undefined or as an empty status instead of an error.
 */
interface LocalDate {
  dateLocal: string;
}

/** A flight as the provider of flight data tells of it. */
export interface Vuelo {
  carrierFsCode: string;
  flightNumber: string;
  departureAirportFsCode: string;
  arrivalAirportFsCode: string;
  status?: string;
  departureDate?: LocalDate;
  arrivalDate?: LocalDate;
  operationalTimes?: { estimatedGateDeparture?: LocalDate; estimatedGateArrival?: LocalDate };
  airportResources?: Partial<
    Record<'departureTerminal' | 'departureGate' | 'arrivalTerminal' | 'arrivalGate', string>
  >;
  flightDurations?: { airMinutes?: number; scheduledAirMinutes?: number };
  delays?: { departureGateDelayMinutes?: number; arrivalGateDelayMinutes?: number };
}

interface Aeropuerto {
  fs: string;
  city: string;
  name: string;
}

export interface FlightStats {
  flightStatuses?: Vuelo[];
  appendix?: { airlines?: { name: string }[]; airports?: Aeropuerto[]; equipments?: { name: string }[] };
}

/**
 * Translation keys by status code. The keys must match the translations to the letter, spaces
 * included.
 */
const STATUS: Readonly<Record<string, string>> = {
  A: 'statusVueloEnum.Activo',
  C: 'statusVueloEnum.Cancelado',
  D: 'statusVueloEnum.Desviado',
  DN: 'statusVueloEnum.Fuente de datos necesaria',
  L: 'statusVueloEnum.Aterrizado',
  NO: 'generic.fueraServicio',
  R: 'statusVueloEnum.Redirigido',
  S: 'statusVueloEnum.Programado',
  U: 'statusVueloEnum.Desconocido',
};

/** One end of a flight: where, when and through which door. */
export interface FlightEnd {
  name: 'departure' | 'arrival';
  code: string;
  airport?: Aeropuerto;
  date?: string;
  terminal?: string;
  gate?: string;
  /**
   * Minutes, as in the answer; undefined when the provider reports no delay for this end.
   */
  delay?: number;
  /**
   * A translation key that goes with the end, set whether or not there is a delay.
   */
  delayText: string;
}

export interface FlightView {
  code: string;
  airline?: string;
  aircraft?: string;
  minutes?: number;
  statusVuelo: string;
  ends: FlightEnd[];
}

/** What there is to show of the first flight of an answer; estimated times before those of the timetable. */
export function flightView({ flightStatuses = [], appendix = {} }: FlightStats): FlightView | undefined {
  // An empty or absent list leaves `vuelo` undefined, and the caller gets no view at all.
  const [vuelo] = flightStatuses;
  if (!vuelo) return undefined;
  const { operationalTimes: estimated, airportResources: doors, flightDurations: air, delays } = vuelo;
  // The airports come in any order.
  const airport = (code: string) => appendix.airports?.find(({ fs }) => fs === code);
  // Each end falls back by itself: with an estimated arrival of 22:05 and no estimated departure,
  // the view has the scheduled 18:00 and 22:05. `??` also keeps a duration of 0 minutes. Status
  // `L` becomes `statusVueloEnum.Aterrizado`, while an absent or unlisted one becomes an empty
  // string.
  return {
    code: `${vuelo.carrierFsCode}${vuelo.flightNumber}`,
    airline: appendix.airlines?.[0]?.name,
    aircraft: appendix.equipments?.[0]?.name,
    minutes: air?.airMinutes ?? air?.scheduledAirMinutes,
    statusVuelo: STATUS[vuelo.status ?? ''] ?? '',
    ends: [
      {
        name: 'departure',
        code: vuelo.departureAirportFsCode,
        airport: airport(vuelo.departureAirportFsCode),
        date: (estimated?.estimatedGateDeparture ?? vuelo.departureDate)?.dateLocal,
        terminal: doors?.departureTerminal,
        gate: doors?.departureGate,
        delay: delays?.departureGateDelayMinutes,
        delayText: 'info_vuelo.retraso_salida',
      },
      {
        name: 'arrival',
        code: vuelo.arrivalAirportFsCode,
        airport: airport(vuelo.arrivalAirportFsCode),
        date: (estimated?.estimatedGateArrival ?? vuelo.arrivalDate)?.dateLocal,
        terminal: doors?.arrivalTerminal,
        gate: doors?.arrivalGate,
        delay: delays?.arrivalGateDelayMinutes,
        delayText: 'info_vuelo.retraso_llegada',
      },
    ],
  };
}
