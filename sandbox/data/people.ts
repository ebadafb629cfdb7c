/*
 * Makes up people with Spanish and Catalan names, drawn from two fixed lists through the random
 * source that the caller passes in. The plain spelling of each name is worked out once at load,
 * and each person's address is put together from it.
 */
import type { Random } from '../engine/random.ts';
import { normalizeText } from '../../core/util/text.ts';

const words = (text: string) => text.trim().split(/\s+/);

const FIRST_NAMES = words(`
  Aina Alba Andrés Àngel Anna Antonio Arnau Bernat Blanca Carla Carlos Carme Clara Cristina Daniel
  David Dolors Eduard Elena Enric Esther Eva Fàtima Ferran Francesc Gemma Gerard Glòria Helena Hugo
  Ignasi Inés Isabel Jaume Javier Joan Jordi José Josep Judith Júlia Laia Laura Lluís Lucía Manuel
  Marc Maria Marina Mario Marta Martí Meritxell Miquel Mireia Mohamed Montserrat Naiara Noelia Núria
  Óscar Pablo Pau Pedro Pilar Queralt Rafael Ramon Raquel Roger Rosa Rubén Sara Sergi Sílvia Sònia
  Teresa Toni Vanessa Víctor Xavier Yolanda`);

const SURNAMES = words(`
  Alonso Amorós Arnau Badia Bassols Benet Blanco Bosch Camps Cano Casals Castro Coll Costa Delgado
  Díaz Domènech Esteve Fernández Ferrer Figueras Font Gallego García Garriga Gil Giménez Gómez
  González Guàrdia Gutiérrez Hernández Iglesias Jiménez Llobet López Marín Martí Martínez Mas Molina
  Moreno Muñoz Navarro Núñez Oliva Ortega Pagès Pérez Pla Planas Prat Puig Ramos Riera Rius Roca
  Rodríguez Romero Roura Rovira Rubio Ruiz Sala Sánchez Sanz Serra Serrano Solà Soler Suárez Torres
  Turró Vázquez Vidal Vila Viñas Xifra Ximénez Zapata`);

export interface Person {
  nombre: string;
  apellidos: string;
  telefono: string;
  email: string;
}

/**
 * Keyed by the name as listed; the value keeps only the letters a to z, so digits in an address
 * can come from `index` alone.
 */
const PLAIN = new Map(
  [...FIRST_NAMES, ...SURNAMES].map((name) => [
    name,
    normalizeText(name)
      .replace(/[^a-z]/gi, '')
      .toLowerCase(),
  ]),
);

/** Somebody who could live here; `index` keeps the address unique. */
export function person(random: Random, index: number, domain = 'correo.test'): Person {
  const nombre = random.pick(FIRST_NAMES);
  // Two separate draws, so both surnames can be the same; only the first goes into the address.
  const [first, second] = [random.pick(SURNAMES), random.pick(SURNAMES)];
  return {
    nombre,
    apellidos: `${first} ${second}`,
    telefono: phone(random),
    email: `${PLAIN.get(nombre)}.${PLAIN.get(first)}${index}@${domain}`,
  };
}

/**
 * Padding keeps nine digits: a draw of 42 after a 6 gives 600000042.
 */
export const phone = (random: Random) =>
  `${random.pick(['6', '6', '6', '7'])}${String(random.int(0, 99_999_999)).padStart(8, '0')}`;
