import { Injectable } from '@angular/core';
import type { UsuarioCliente } from '@app/usuarios/usuario.model';
import { UsuariosService } from '@app/usuarios/usuarios.service';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { EntityRow } from '@core/entity/entity-schema';

/** What users keep for themselves: their addresses, passengers, billing data. */
@Injectable({ providedIn: 'root' })
export class MiPerfilService extends AppEntityService {
  /** The companies for which the user travels, and the user in person. */
  get clientes(): UsuarioCliente[] {
    return this.user.clientes as unknown as UsuarioCliente[];
  }

  /** For whom something new is: the client that the user is, or one that staff choose; nothing without a choice. */
  async selectUserCliente(): Promise<EntityRow | undefined> {
    if (this.user.isCliente) return this.injector.get(UsuariosService).selectCliente(this.clientes);
    return this.pickRow<EntityRow>({ route: 'clientes', canCreate: false });
  }
}
