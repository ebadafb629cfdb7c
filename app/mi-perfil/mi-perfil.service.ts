import { Injectable } from '@angular/core';
import { selectUserCliente } from '@app/clientes/shared/select-user-cliente';
import type { Persona } from '@app/personas/persona.model';
import type { TripCliente } from '@app/servicios/servicio.model';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { RowId } from '@core/util/rows';
import { firstValueFrom } from 'rxjs';

const CLIENTE = 'user{idUser}(nombre,apellidos),empresa{idEmpresa}(razonSocial,entidad)';

/** What users keep for themselves: their addresses, passengers, billing data. */
@Injectable({ providedIn: 'root' })
export class MiPerfilService extends AppEntityService {
  /** For whom something new is: the client that the user is, or one that staff choose; nothing without a choice. */
  selectUserCliente(origin?: string): Promise<TripCliente | undefined> {
    return selectUserCliente(this, { canCreate: false, origin });
  }

  /** A client's name and kind; nothing when they can't be read. */
  async requestCliente(idCliente: number): Promise<TripCliente | undefined> {
    const own = this.user.clientes.find(({ idreg }) => idreg === idCliente);
    if (own) return own as TripCliente;
    const read = this.api.get<TripCliente | null>(`cliente?id=${idCliente}&rel=${CLIENTE}`);
    const cliente = await firstValueFrom(read, { defaultValue: null }).catch(() => null);
    return cliente ?? undefined;
  }

  /** Another passenger of the same client, or of nobody, who has the number already. */
  findPasajeroCliente(
    idCliente: number | null,
    telefono: string,
    idPasajero: RowId | null | undefined,
  ): Promise<Persona | null> {
    const query = `idCliente=${idCliente}&telefono=${encodeURIComponent(telefono)}&idPasajero=${idPasajero}`;
    return firstValueFrom(this.api.get<Persona | null>(`findPasajeroCliente?${query}`));
  }
}
