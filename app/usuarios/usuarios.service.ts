/*
 * Holds the actions on user accounts that several screens can share: setting a password, looking
 * up linked records, unlinking referral codes, adding coupons and choosing among client links.
 * Lookups go through requestFirst, which reduces a search to one row or null. The choosing methods
 * answer undefined when nothing is chosen, and selectCodigoReferido builds on selectCliente when
 * there is more than one link.
 */
import { Injectable } from '@angular/core';
import { NoAnswerError } from '@core/api/api-error';
import { showOverlay } from '@core/base/show-overlay';
import { windowOf } from '@core/base/windows';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { EntityRow } from '@core/entity/entity-schema';
import { catchError, map, type Observable, throwIfEmpty } from 'rxjs';
import { lostPassword } from './shared/lost-password';
import {
  clienteIcon,
  clienteText,
  type FlotaReferida,
  type Referido,
  resolveFlotaReferida,
  type Usuario,
  type UsuarioCliente,
} from './usuario.model';
import { usuariosSchema } from './usuarios.schema';

/**
 * Fleets of a code with their attributes, nested by brackets. The string is put into the query of
 * requestReferido as it stands.
 */
const REFERIDO =
  'referidosFlotas{idReferido}(idreg,idFlota),[flota{referidosFlotas.idFlota}(idreg,nombre,singular,idEmpresa),[flotasAtributos{idFlota}(idreg,idAtributo)]]';

@Injectable({ providedIn: 'root' })
export class UsuariosService extends AppEntityService {
  override readonly schema = usuariosSchema;

  /** Asks for a new password; answers false when the modal closed without one. */
  async changePassword(): Promise<string | false> {
    // The window's component is loaded inside the callback, when the overlay is created.
    const password = await showOverlay<string>(this, 'password', async () =>
      this.modalCtrl.create({ component: await windowOf(this, 'password') }),
    );
    // An empty password counts as none, just like a dismissed modal.
    return password || false;
  }

  /** Whoever came in by a PIN is led to where a new password is set. */
  async replaceLostPassword(): Promise<void> {
    // The mark is removed only after the navigation has resolved; if it rejects, the password
    // still counts as lost.
    await this.navigate(['/security-settings']);
    lostPassword.settled();
  }

  /** The driver or staff record of a user. */
  requestProveedor(idUser: number): Observable<EntityRow | null> {
    return this.requestFirst(`search/proveedores?fields=idreg&rel=user,empresa`, ['idUser', '=', idUser]);
  }

  requestReferido(idReferido: number): Observable<Referido | null> {
    return this.requestFirst(`search/referidos?rel=${REFERIDO}`, ['idreg', '=', idReferido]);
  }

  /**
   * An empty list gives null, and of several rows the first is taken. A stream that ends without
   * any value is an error instead, which is why throwIfEmpty stands before map; catchError comes
   * last so that this error is alerted like a failed request.
   */
  private requestFirst<Row>(url: string, clause: [string, '=', number]): Observable<Row | null> {
    return this.api.post<Row[]>(url, clause).pipe(
      throwIfEmpty(() => new NoAnswerError()),
      map((rows) => rows?.[0] ?? null),
      catchError((error: unknown) => this.alertError({ error })),
    );
  }

  desvincularCodigoReferido(idUser: number, idCliente: number): Promise<unknown> {
    const options = { body: { idreg: idUser, idCliente }, isPlain: true, showLoader: true };
    return this.act('users.desvincularCodigoReferido', { idreg: idUser }, options);
  }

  addCupon(idCupon: number, idUser: number): Promise<unknown> {
    return this.act('cuponesUsersNoValidation', null, { body: { idCupon, idUser }, showLoader: true });
  }

  /** The only one, or the one that the user chooses; nothing when they choose none. */
  async selectCliente(
    clientes: readonly UsuarioCliente[],
    header = 'clientes.select_cliente',
    text: (cliente: UsuarioCliente) => string = clienteText,
  ): Promise<UsuarioCliente | undefined> {
    // No sheet for a single link. An empty list gives undefined, the same answer as a cancelled
    // choice.
    if (clientes.length < 2) return clientes[0];
    const buttons = clientes.map((cliente) => ({
      id: `cliente_${cliente.idreg}`,
      icon: clienteIcon(cliente),
      text: text(cliente),
      // The choice is the link object itself, so no lookup by id is needed afterwards.
      handler: () => cliente,
    }));
    return this.showActionSheet<UsuarioCliente | undefined>(buttons, {
      header,
      cancelHandler: () => undefined,
    });
  }

  /** Which referral code to unlink, once the user is sure. */
  async selectCodigoReferido(links: readonly UsuarioCliente[]): Promise<UsuarioCliente | undefined> {
    // With several links the choice in the sheet is the only question asked; the yes or no alert
    // is for a single link.
    if (links.length > 1) {
      // The code is added to the name because one person or company may appear under several
      // codes.
      const text = (link: UsuarioCliente) => `${clienteText(link)} (${link.referido?.codigoReferido ?? ''})`;
      return this.selectCliente(links, 'referidos.listTitle', text);
    }
    const header = 'generic.desvincularCodigoReferido';
    const message = 'generic.desvincularCodigoReferidoQuestion';
    // Without links the condition fails before the alert, so nobody is asked about nothing.
    return links.length && (await this.showAlert({ header, message, YesNo: true })) ? links[0] : undefined;
  }

  // Nothing uses this at present.

  resolveFlotaReferida(user: Pick<Usuario, 'clientes'>): FlotaReferida | undefined {
    return resolveFlotaReferida(user);
  }
}
