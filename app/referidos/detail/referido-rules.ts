import type { FieldRule } from '@core/pages/detail/field-rules';
import type { Referido } from '../referido.model';

/** A code, and who looks at it. */
export interface ReferidoSituation {
  row: Partial<Referido>;
  isSuper: boolean;
  isSupervisor: boolean;
  /** It is looked at, and its own values stay. */
  isLocked: boolean;
  /** How many fleets it leads to. */
  fleets: number;
}

type Rule = (of: ReferidoSituation) => boolean;
/** What is shared by several fleets only those above them decide. */
const isOwned: Rule = ({ row, isSuper }) => isSuper || !!row.exclusivo;
const isLocked: Rule = (of) => of.isLocked;
const share = {
  shown: isOwned,
  fixed: isLocked,
  required: true,
  right: 'notNegative',
} satisfies FieldRule<ReferidoSituation>;

export const REFERIDO = {
  codigoReferido: { fixed: (of) => of.isLocked || !isOwned(of), required: true },
  comisionDerivacion: share,
  comisionLiberacion: share,
  exclusivo: { shown: (of) => of.isSuper, fixed: (of) => of.isLocked || of.fleets > 1 },
  // It is set elsewhere.
  autoDerivar: { shown: isOwned, fixed: () => true },
  autoLiberar: { shown: isOwned, required: true },
} satisfies Record<string, FieldRule<ReferidoSituation>>;

export const canLink: Rule = ({ isSuper, isSupervisor }) => isSuper || isSupervisor;
export const showsFleets: Rule = (of) => canLink(of) || !of.row.exclusivo;
export const canDelete: Rule = (of) => canLink(of) || !!of.row.exclusivo;

/** A second fleet shares the code, and the last one has it alone. */
export function exclusivoAfter(before: number, fleets: number): boolean | undefined {
  if (fleets > before) return fleets > 1 ? false : undefined;
  return fleets < before && fleets < 2 ? true : undefined;
}
