import {
  answersOf,
  CUENTA,
  type CuentaForm,
  type CuentaSituation,
  cuentaToSave,
} from '@app/usuarios/shared/cuenta-rules';
import { TIPO_AUTONOMO } from '@core/constants/companies';
import { ROLE_ADMIN, ROLE_OPERADOR, ROLE_SUPER, ROLE_SUPERVISOR } from '@core/constants/roles';
import { type LinkSet, linksToSave } from '@core/pages/detail/links';
import type { Conductor } from '../conductor.model';
import { areasDeUsuario, conductorLinks } from '../conductores.schema';

/** Whose record it is, and who looks at it. */
export interface ConductorSituation extends CuentaSituation {
  /** Abstract role of the person shown. */
  role?: number | null;
  /** The person is enabled as a driver. */
  drives: boolean;
  isSelfEmployed: boolean;
  /** The platform has looked at the person, who may be given trips. */
  isValidated: boolean;
  /** Who looks at the record. */
  isSuper: boolean;
  isSuperGlobal: boolean;
  isSupervisor: boolean;
}

type Rule = (of: ConductorSituation) => boolean;

const isSuper: Rule = ({ role }) => role === ROLE_SUPER;
const isCallCenter: Rule = ({ role }) => role === ROLE_SUPERVISOR || role === ROLE_OPERADOR;

/** What the record shows, and what in it can be changed. */
export const CONDUCTOR = {
  ...CUENTA,
  validated: (of) => !isSuper(of) && (!of.isNew || of.isSuper),
  /** Whoever hires a driver has to know why no trip can be given to him yet. */
  awaitsValidation: (of) => !isSuper(of) && of.drives && !of.isValidated && !of.isSuper,
  editValidated: (of) => !isSuper(of) && !of.isLocked && of.isSuper,

  // What the person does
  enable: ({ role }) => role === ROLE_ADMIN,
  driver: (of) => !isSuper(of) && of.drives,
  editDriver: (of) => !of.isLocked && of.drives,
  ownVehicle: (of) => !isSuper(of) && of.drives && of.isSelfEmployed,

  // What the person is linked with
  company: (of) => !isSuper(of),
  zones: (of) => !of.isNew && of.drives,
  areas: (of) => !of.isNew && isSuper(of) && of.isSuperGlobal,
  fleets: (of) => !of.isNew && isCallCenter(of),
  editFleets: (of) => !of.isNew && isCallCenter(of) && (of.isSuper || of.isSupervisor),
} satisfies Record<string, Rule>;

export type ConductorView = Record<keyof typeof CONDUCTOR, boolean>;
export const conductorView = (situation: ConductorSituation): ConductorView =>
  answersOf(CONDUCTOR, situation);

/** Administrators drive or don't as before; people of the call center never do, and everybody else does. */
export function drivesAs(role: number, before: boolean): boolean {
  return role === ROLE_ADMIN ? before : role !== ROLE_SUPERVISOR && role !== ROLE_OPERADOR;
}

export const isSelfEmployed = ({ empresa }: Pick<Conductor, 'empresa'>): boolean =>
  empresa?.tipo === TIPO_AUTONOMO;

/** "4821 MKL - Monovolumen blanco" */
export const vehiculoText = ({ idVehiculo, vehiculo }: Pick<Conductor, 'idVehiculo' | 'vehiculo'>): string =>
  idVehiculo ? [vehiculo?.matricula, vehiculo?.descripcion].filter(Boolean).join(' - ') : '';

/** What is sent: the form, the account in its columns, and the links of both. */
export function conductorToSave(form: Conductor, row: Conductor): Conductor {
  const user = { ...form.user } as CuentaForm;
  return {
    ...form,
    ...linksToSave<Conductor>(row, Object.values(conductorLinks) as LinkSet<Conductor>[]),
    user: { ...cuentaToSave(user), ...linksToSave(row.user ?? {}, [areasDeUsuario]) },
  };
}
