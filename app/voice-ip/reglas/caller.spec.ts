/*
 * Checks how `callerOf` tells callers who share a number apart: which name and company are shown,
 * and whose clients count as theirs. A table pairs look-up results with the expected text and
 * client ids, and one test body runs through it.
 */
import { describe, expect, it } from 'vitest';
import { callerOf } from './caller';
import type { WhoIsCallingResult } from '../voice-ip.model';

const clientes = (...ids: number[]) => ids.map((idreg) => ({ idreg }));
const ines = { idreg: 7, nombre: 'Inés', apellidos: 'Roca', clientes: clientes(1, 2) };
/**
 * Without `idCliente` there is no `cliente` either; a third argument makes the passenger a
 * company's.
 */
const travels = (nombre: string, idCliente: number | null, idEmpresa: number | null = null) => ({
  idreg: 3,
  nombre,
  apellidos: 'Roca',
  idCliente,
  cliente: idCliente ? { idEmpresa } : null,
});
const hotel = (...ids: number[]) => ({ razonSocial: 'Hotel Mar', clientes: clientes(...ids) });

/**
 * Rows without a fourth value expect no clients. Bernat travels as client 5, which is not among
 * Inés's 1 and 2, and his name differs from hers: he keeps [5] and loses both her account and the
 * company of client 2.
 */
const CASES: [who: string, found: WhoIsCallingResult, shown: string | undefined, clientes?: number[]][] = [
  ['a client of two kinds', { esCliente: 1, user: ines }, 'Inés Roca', [1, 2]],
  ['the same as a passenger', { user: ines, persona: travels('Inés', 1) }, 'Inés Roca', [1, 2]],
  ['a passenger of a household', { user: ines, persona: travels('Bernat', 5) }, 'Bernat Roca', [5]],
  ['a passenger of a company', { persona: travels('Hugo', 8, 4), empresa: hotel(8) }, 'Hugo Roca, Hotel Mar'],
  ['a passenger without client', { persona: travels('Pau', null), empresa: hotel(8) }, 'Pau Roca, Hotel Mar'],
  [
    "a passenger beside somebody's company",
    { user: ines, persona: travels('Bernat', 5), empresa: hotel(2) },
    'Bernat Roca',
    [5],
  ],
  [
    'one without client there',
    { user: ines, persona: travels('Bernat', null), empresa: hotel(2) },
    'Bernat Roca',
  ],
  [
    'a client and her company',
    { esCliente: 1, user: ines, empresa: hotel(2) },
    'Inés Roca, Hotel Mar',
    [1, 2],
  ],
  ["a client beside another's company", { esCliente: 1, user: ines, empresa: hotel(9) }, 'Inés Roca', [1, 2]],
  ['a company', { esCliente: 1, empresa: hotel(8, 9) }, 'Hotel Mar', [8, 9]],
  ['a colleague', { esCliente: 0, user: ines }, undefined],
];

describe('who is on the telephone', () => {
  it.each(CASES)('%s', (_who, found, shown, theirs = []) => {
    const caller = callerOf(found);
    // Name and company are joined, so a company that should have been dropped fails the row too;
    // nobody found stays undefined.
    expect(caller && [caller.name, caller.company].filter(Boolean).join(', ')).toBe(shown);
    expect(caller?.clientes ?? []).toEqual(theirs);
  });
});
