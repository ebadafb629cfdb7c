import { Injectable, type Type } from '@angular/core';
import { apiErrorMessage, NoAnswerError } from '@core/api/api-error';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { EntityRow } from '@core/entity/entity-schema';
import { catchError, EMPTY, from, map, type Observable, switchMap, throwIfEmpty } from 'rxjs';
import { type FlotaReferida, type Referido, resolveFlotaReferida, type Usuario } from './usuario.model';
import { usuariosSchema } from './usuarios.schema';

const REFERIDO =
  'referidosFlotas{idReferido}(idreg,idFlota),[flota{referidosFlotas.idFlota}(idreg,nombre,singular,idEmpresa),[flotasAtributos{idFlota}(idreg,idAtributo)]]';

@Injectable({ providedIn: 'root' })
export class UsuariosService extends AppEntityService {
  override readonly schema = usuariosSchema;

  /** Opens the password modal; answers the new password, or false when it closed without one. */
  async changePassword(component: Type<unknown>): Promise<string | false> {
    const modal = await this.modalCtrl.create({ component });
    const closed = modal.onDidDismiss<string>();
    await modal.present();
    return (await closed).data || false;
  }

  /** The driver or staff record of a user. */
  requestProveedor(idUser: number): Observable<EntityRow | null> {
    return this.requestFirst(`search/proveedores?fields=idreg&rel=user,empresa`, ['idUser', '=', idUser]);
  }

  requestReferido(idReferido: number): Observable<Referido | null> {
    return this.requestFirst(`search/referidos?rel=${REFERIDO}`, ['idreg', '=', idReferido]);
  }

  private requestFirst<Row>(url: string, clause: [string, '=', number]): Observable<Row | null> {
    return this.api.post<Row[]>(url, clause).pipe(
      throwIfEmpty(() => new NoAnswerError()),
      map((rows) => rows?.[0] ?? null),
      catchError((error: unknown) => this.alertError({ error })),
    );
  }

  /** Ends without an answer when it was refused; the user has been told why then. */
  desvincularCodigoReferido(idUser: number, idCliente: number): Observable<unknown> {
    const body = { idreg: idUser, idCliente };
    return this.api
      .request('PUT', `users.desvincularCodigoReferido?id=${idUser}`, { body, showLoader: true })
      .pipe(
        catchError((error: unknown) =>
          from(
            this.showAlert({
              header: 'common.Atencion',
              message: apiErrorMessage(error) ?? 'common.unexpectedError',
            }),
          ).pipe(switchMap(() => EMPTY)),
        ),
      );
  }

  resolveFlotaReferida(user: Pick<Usuario, 'clientes'>): FlotaReferida | undefined {
    return resolveFlotaReferida(user);
  }
}
