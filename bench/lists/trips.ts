/*
 * Makes sample trips from their index alone, counting days from a fixed date, so that equal counts
 * give equal rows whenever they are made.
 */
import dayjs from 'dayjs';

export interface Trip {
  idreg: number;
  dia: string;
  hora: string;
  tipo: string;
  /**
   * From 0 to 8, as it is an index into the colours and tones of main.ts.
   */
  estado: number;
  prestacion: number;
  origen: string;
  destino: string;
  conductor: string;
  cliente: string;
  llegando: string;
  /** Icons of what passenger, vehicle and driver have to offer. */
  requisitos: string[];
  plazas: number;
  importe: string;
  pago: string;
}

const TOWNS = ['Palamós', "Platja d'Aro", 'Begur', 'Calella', 'Girona', 'Sant Feliu', "S'Agaró", 'Tamariu'];
const DRIVERS = ['Quim 14', 'Montse 7', 'Ramon 9', 'Èric 20', 'Hassan 22', 'Laia 18', 'Núria 12', 'Toni 3'];
const NAMES = [
  'Ana López',
  'Àlex Puig',
  'José Peña',
  'María Muñoz',
  'Núria Solà',
  'Lluís Vidal',
  'Marta Ferrer',
];
const KINDS = ['reserva', 'taxi-solicitud3', 'parada-taxi', 'calle'];
const NEEDS = [
  'accessibility-outline',
  'briefcase-outline',
  'happy-outline',
  'paw-outline',
  'language-outline',
];
/**
 * Fixed, since today's date would change the groups from one run to the next.
 */
const FIRST = dayjs('2027-01-04');

/** The same trips in every run, some three hundred a day, each with all the marks that a row can have. */
export function trips(count: number): Trip[] {
  // Index 301 is number 48301, on the second day at 00:07, in state 4. Its needs leave out the
  // fourth, as one of the five is always dropped. Minutes wrap within an hour, so the rows don't
  // arrive in the order of their times.
  return Array.from({ length: count }, (_, i) => ({
    idreg: 48_000 + i,
    dia: FIRST.add(Math.floor(i / 300), 'day').format('YYYY-MM-DD'),
    hora: `${String(Math.floor(((i % 300) * 24) / 300)).padStart(2, '0')}:${String((i * 7) % 60).padStart(2, '0')}`,
    tipo: KINDS[i % KINDS.length],
    estado: i % 9,
    prestacion: (i * 5) % 9,
    origen: TOWNS[(i * 3) % TOWNS.length],
    destino: TOWNS[(i * 5 + 1) % TOWNS.length],
    conductor: DRIVERS[(i * 7) % DRIVERS.length],
    cliente: NAMES[(i * 11) % NAMES.length],
    llegando: `0${i % 10}:${String((i * 3) % 60).padStart(2, '0')}`,
    requisitos: NEEDS.filter((_name, at) => (i + at) % 5 < 4),
    plazas: 4 + (i % 4),
    importe: 'lock-closed',
    pago: 'cash-outline',
  }));
}
