import { UserValidation } from '@core/auth/user-validation';
import type { UserService } from '@core/auth/user.service';
import { NEW } from '@core/entity/entity-schema';
import { now } from '@core/util/wall-clock';
import { type CuentaForm, cuentaToSave } from '../shared/cuenta-rules';
import type { Usuario, UsuarioCliente } from '../usuario.model';

/** The record as its page holds it. */
export interface UsuarioForm extends CuentaForm {
  codigoReferido?: string | null;
}

/** The day that is offered as the end of a ban. */
export const banUntil = (): string => now().add(1, 'month').format('YYYY-MM-DD');

/** What the form opens with: only live links, and a date to offer should the account be banned. */
export function toForm(row: Usuario, { multiFlota }: { multiFlota: boolean }): UsuarioForm {
  const clientes = row.clientes?.filter(({ deleted }) => !deleted) ?? [];
  return {
    ...row,
    clientes,
    isBanned: !!row.banned,
    banned: row.banned || banUntil(),
    passwords: { password: null, confirm: null },
    codigoReferido: (multiFlota && privateLinks({ clientes })[0]?.referido?.codigoReferido) || '',
  };
}

/** What is sent: the form in the columns of the back-end, with only those extras that changed. */
export function toSave(
  form: UsuarioForm,
  { row, loaded }: SavingContext,
): Partial<Usuario> & { password?: string } {
  const { codigoReferido, ...account } = form;
  const saved: Partial<UsuarioForm> & { password?: string } = cuentaToSave(account);
  if (codigoReferido?.trim() && codigoReferido !== loaded?.codigoReferido) {
    saved.codigoReferido = codigoReferido.trim();
  }
  const { direccion } = row;
  const before = loaded?.direccion;
  const hasMoved =
    form.idDireccion !== loaded?.idDireccion ||
    direccion?.idUbicacion !== before?.idUbicacion ||
    (direccion?.direccion || null) !== (before?.direccion || null);
  delete saved.direccion;
  if (direccion && hasMoved) {
    const { ubicacion, ...place } = direccion;
    saved.direccion = direccion.idUbicacion === NEW ? { ...place, ubicacion } : place;
  }
  return saved;
}

export interface SavingContext {
  /** The page's row, whose address is no part of the form. */
  row: Usuario;
  /** As the back-end has it. */
  loaded?: UsuarioForm;
}

/** The account's links as a client in person. */
export const privateLinks = ({ clientes }: Pick<Usuario, 'clientes'>): UsuarioCliente[] =>
  (clientes ?? []).filter(({ idEmpresa }) => !idEmpresa);

/** Those for a company, by its name. */
export const companyLinks = ({ clientes }: Pick<Usuario, 'clientes'>): UsuarioCliente[] =>
  (clientes ?? [])
    .filter(({ empresa }) => !!empresa)
    .sort((a, b) => a.empresa!.razonSocial.localeCompare(b.empresa!.razonSocial));

type Viewer = Pick<UserService, 'isAdmin' | 'isBelow' | 'isConductor' | 'isReferido'>;

/**
 * Nobody changes somebody above them. Fleets change their own people and the clients whom one of their codes brought; of
 * others they only know.
 */
export function isLocked(row: Usuario, viewer: Viewer, isOwn: boolean): boolean {
  const { clientes, idreg } = row;
  if (isOwn || idreg === NEW) return false;
  if (viewer.isBelow(row)) return true;
  if (!(viewer.isAdmin || viewer.isConductor)) return false;
  return !clientes?.some(({ idReferido }) => viewer.isReferido(idReferido));
}

/** What people must confirm before they save their own record: the key of its text, or nothing. */
export function missingValidation(
  { validated }: Pick<Usuario, 'validated'>,
  isFlota: boolean,
): string | null {
  if (!UserValidation.phone(validated)) return 'validation.phoneValidationRequired';
  return isFlota && !UserValidation.email(validated) ? 'validation.emailValidationRequired' : null;
}
