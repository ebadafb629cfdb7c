/*
 * Numbers the abstract roles of a user and lists them with their translation keys as choices.
 */
import type { CodeOption } from './option';

/** Abstract roles: `idAbstractRole` of a user. */
export const ROLE_SERVER = 1;
export const ROLE_SUPER = 2;
export const ROLE_SUPERVISOR = 3;
export const ROLE_OPERADOR = 4;
export const ROLE_ADMIN = 5;
export const ROLE_CLIENTE = 6;
export const ROLE_CONDUCTOR = 7;
export const ROLE_COLABORADOR = 8;

/**
 * The rows do not follow the numbers, so find one by `value` and not by index: `abstractRoles[1]`
 * is ROLE_ADMIN, 5.
 */
export const abstractRoles: CodeOption[] = [
  { value: ROLE_SUPER, display: 'role.super' },
  { value: ROLE_ADMIN, display: 'role.admin' },
  { value: ROLE_CLIENTE, display: 'role.cliente' },
  { value: ROLE_CONDUCTOR, display: 'role.conductor' },
  { value: ROLE_COLABORADOR, display: 'role.colaborador' },
  { value: ROLE_SUPERVISOR, display: 'role.supervisor' },
  { value: ROLE_OPERADOR, display: 'role.operador' },
  { value: ROLE_SERVER, display: 'role.server' },
];
