import {
  CUENTA,
  type CuentaForm,
  type CuentaSituation,
  cuentaToSave,
} from '@app/usuarios/shared/cuenta-rules';
import { TIPO_AUTONOMO } from '@core/constants/companies';
import { ROLE_ADMIN, ROLE_OPERADOR, ROLE_SUPER, ROLE_SUPERVISOR } from '@core/constants/roles';
import { equals } from '@core/auth/driver-state';
import type { FieldRule } from '@core/pages/detail/field-rules';
import { NEW } from '@core/entity/entity-schema';
import { type Link, linksToSave } from '@core/pages/detail/links';
import { differs } from '@core/pages/detail/pristine';
import type { Conductor } from '../conductor.model';
import { areasDeUsuario, conductorLinks } from '../conductores.schema';

/** Whose record it is, and who looks at it. */
export interface ConductorSituation extends CuentaSituation {
  /** Abstract role of the person shown. */
  role?: number | null;
  /** The person is enabled as a driver. */
  drives: boolean;
  isAutonomo: boolean;
  /** The platform has looked at the person, who may be given trips. */
  isValidated: boolean;
  /** The person has confirmed a telephone or a mail address; nobody else is given trips or shifts. */
  isConfirmed: boolean;
  /** Who looks at the record. */
  isSuper: boolean;
  isSuperGlobal: boolean;
  isSupervisor: boolean;
}

type Rule = (of: ConductorSituation) => boolean;

const isSuper: Rule = ({ role }) => role === ROLE_SUPER;
const isCallCenter: Rule = ({ role }) => role === ROLE_SUPERVISOR || role === ROLE_OPERADOR;
const drives: Rule = (of) => !isSuper(of) && of.drives;
const ofDriver = { shown: drives, fixed: ({ isLocked }) => isLocked } satisfies FieldRule<ConductorSituation>;

type OfUser = { [Name in keyof typeof CUENTA as `user.${Name}`]: FieldRule<CuentaSituation> };
const account = Object.entries(CUENTA).map(([name, rule]) => [`user.${name}`, rule]);

/** Somebody who works for a fleet: the account, what the person does, and what the person is linked with. */
export const CONDUCTOR = {
  ...(Object.fromEntries(account) as OfUser),
  validated: {
    shown: (of) => !isSuper(of) && (!of.isNew || of.isSuper),
    fixed: (of) => of.isLocked || !of.isSuper,
  },
  /** Whoever hires a driver has to know why no trip can be given to him yet. */
  awaitsValidation: { shown: (of) => drives(of) && !of.isValidated && !of.isSuper },
  awaitsConfirmation: { shown: (of) => drives(of) && !of.isConfirmed },

  esConductor: { shown: ({ role }) => role === ROLE_ADMIN },
  driver: ofDriver,
  alias: { ...ofDriver, required: true },
  idVehiculo: ofDriver,
  vehiculoPropio: { ...ofDriver, shown: (of) => drives(of) && of.isAutonomo },

  idEmpresa: { shown: (of) => !isSuper(of), required: true },
  zonasReglas: { shown: (of) => !of.isNew && of.drives },
  areas: { shown: (of) => !of.isNew && isSuper(of) && of.isSuperGlobal },
  flotasOperadas: {
    shown: isCallCenter,
    fixed: (of) => !of.isSuper && !of.isSupervisor,
  },
} satisfies Record<string, FieldRule<ConductorSituation>>;

/** Administrators drive or don't as before; people of the call center never do, and everybody else does. */
export function drivesAs(role: number, before: boolean): boolean {
  return role === ROLE_ADMIN ? before : role !== ROLE_SUPERVISOR && role !== ROLE_OPERADOR;
}

export const isAutonomo = ({ empresa }: Pick<Conductor, 'empresa'>): boolean =>
  empresa?.tipo === TIPO_AUTONOMO;

export const flotaDeEmpresa = ({ empresa }: Pick<Conductor, 'empresa'>): number | undefined =>
  Number(empresa?.flota?.idreg ?? empresa?.idFlota) || undefined;

/** Somebody new looks after the fleet of their company: another company brings its own in its place. */
export function flotasOperadasOf(
  links: readonly Link[] = [],
  { before, flota }: { before?: number; flota?: { idreg: number; nombre?: string } },
): Link[] {
  const others = links.filter(({ idFlota }) => idFlota !== before && idFlota !== flota?.idreg);
  return flota ? [{ idreg: NEW, idProveedor: NEW, idFlota: flota.idreg, flota }, ...others] : others;
}

/** "4821 MKL - Monovolumen blanco" */
export const vehiculoText = ({ idVehiculo, vehiculo }: Pick<Conductor, 'idVehiculo' | 'vehiculo'>): string =>
  idVehiculo ? [vehiculo?.matricula, vehiculo?.descripcion].filter(Boolean).join(' - ') : '';

/** What is sent: the form, the account in its columns, and the links of both. */
export function conductorToSave(form: Conductor, row: Conductor, stored?: Conductor): Conductor {
  const user = { ...form.user } as CuentaForm;
  const { disponible, fueraServicio, fueraTurno, idVehiculo, ...record } = form;
  return {
    ...record,
    // Drivers go home and change taxis by themselves, also while their record is being saved.
    ...(!(stored && equals(form, stored)) && { disponible, fueraServicio, fueraTurno }),
    ...(!(stored && !differs(stored.idVehiculo, idVehiculo)) && { idVehiculo }),
    ...linksToSave<Conductor>(row, Object.values(conductorLinks)),
    user: { ...cuentaToSave(user), ...linksToSave(row.user ?? {}, [areasDeUsuario]) },
  } as Conductor;
}
