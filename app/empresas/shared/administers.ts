import type { UserService } from '@core/auth/user.service';

/** A client who looks after this company of theirs. */
export const administers = (user: Pick<UserService, 'isCliente' | 'clientes'>, idEmpresa: unknown): boolean =>
  user.isCliente && user.clientes.some((link) => !!link['esAdminEmpresa'] && link.idEmpresa === idEmpresa);
