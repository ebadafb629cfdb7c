import type { Row, Values } from '../engine/entity.ts';
import type { Store } from '../engine/store.ts';
import { cents } from '../billing/numbers.ts';
import { DONE } from './codes.ts';

/** What each fleet gets of a ride that went through several hands. */

const RELEASED = 2;
const [COLLABORATION, PENALTY] = [4, 5];
/** Asked of a fleet that gives up what another one had given up before. */
const PENALTY_RATE = 0.1;
/** Without an agreement two fleets share alike. */
const ALIKE = 0.5;

const rate = (value: number) => Math.round(value * 10_000) / 10_000;

interface Table {
  by(column: string, value: unknown): readonly Row[];
  get(id: unknown): Row | undefined;
}
type Tables = (plural: string) => Table;

/**
 * What a hand-over carries: the rate that is still to be shared out, and what the giver keeps of it. The first one
 * shares out what the client's code promises to whoever brought the client, the next what is left.
 */
export function shareOf(tables: Tables, client: Row | undefined, link: Values, former?: Row): Values {
  const { tipo, idFlotaEmisora, idFlotaReceptora } = link;
  const name = tipo === RELEASED ? 'comisionLiberacion' : 'comisionDerivacion';
  const promised = tables('referidos').get(client?.['idReferido']) ?? tables('flotas').get(idFlotaEmisora);
  const comisionFlotante = former
    ? rate(Number(former['comisionFlotante']) - Number(former['comision']))
    : Number(promised?.[name] ?? 0);
  const agreement = tables('derivados')
    .by('idFlotaEmisora', idFlotaEmisora)
    .find((one) => one['idFlotaReceptora'] === idFlotaReceptora);
  const comision = rate(comisionFlotante * Number(agreement?.['comision'] ?? ALIKE));
  return { nivel: Number(former?.['nivel'] ?? 0) + 1, comisionFlotante, comision };
}

/** Who owes whom how much for a ride: whoever drove it owes each fleet that handed it on its share. */
export function owedFor(tables: Tables, vehicle: Row, chain: readonly Row[]): Values[] {
  const importe = Number(vehicle['importe']);
  const companyOf = (idFlota: unknown) => tables('flotas').get(idFlota)?.['idEmpresa'] ?? null;
  const idEmpresaReceptora = companyOf(chain.at(-1)?.['idFlotaReceptora']);
  if (!importe || !idEmpresaReceptora) return [];
  return chain.flatMap((link, index) => {
    const about = { idPrestacion: vehicle.idreg, idColaboracion: link.idreg, baseImponible: importe };
    const { comision, idFlotaEmisora } = link;
    const idEmpresaEmisora = companyOf(idFlotaEmisora);
    // Nobody owes anything to themselves, nor to a fleet without a company.
    const isOwed = comision && idEmpresaEmisora && idEmpresaEmisora !== idEmpresaReceptora;
    const share = { ...about, tipo: COLLABORATION, idEmpresaEmisora, idEmpresaReceptora, comision };
    const isRepeated = link['tipo'] === RELEASED && chain[index - 1]?.['tipo'] === RELEASED;
    const penalty = {
      ...about,
      tipo: PENALTY,
      comision: PENALTY_RATE,
      total: cents(importe * PENALTY_RATE),
      idEmpresaEmisora: companyOf(chain[0]['idFlotaEmisora']),
      idEmpresaReceptora: idEmpresaEmisora,
    };
    return [
      ...(isOwed ? [{ ...share, total: cents(importe * Number(comision)) }] : []),
      ...(isRepeated ? [penalty] : []),
    ];
  });
}

/** Keeps what is owed for a ride in step with its price, until it is invoiced. */
export function settleCommissions(store: Store, vehicle: Row): void {
  const tables: Tables = (plural) => store.table(plural);
  const commissions = store.table('comisiones');
  const stored = commissions.by('idPrestacion', vehicle.idreg);
  const chain = store.table('colaboraciones').by('idPrestacion', vehicle.idreg);
  const isDone = Number(vehicle['estado']) === DONE;
  const owed = isDone ? owedFor(tables, vehicle, chain) : [];
  const isOf = (one: Values) => (other: Values) =>
    other['tipo'] === one['tipo'] && other['idColaboracion'] === one['idColaboracion'];
  for (const one of owed) {
    const known = stored.find(isOf(one));
    if (!known) commissions.add(one);
    else if (!known['idDetalleFactura'] && known['total'] !== one['total'])
      commissions.change(known.idreg, one);
  }
  for (const one of stored)
    if (one['idColaboracion'] && !one['idDetalleFactura'] && !owed.some(isOf(one)))
      commissions.remove(one.idreg);
}
