import { Component } from '@angular/core';
import { AltaSearch, AltaSearchFrame } from '@app/atributos/shared/alta-search';
import { ATRIBUTOS_CLIENTE, type Usuario } from '../usuario.model';
import { usuariosSchema } from '../usuarios.schema';

/** Finds accounts on the server, also by what clients are and need. */
@Component({
  selector: 'app-usuarios-search',
  imports: [AltaSearchFrame],
  template: `<alta-search-frame [search]="this" />`,
})
export class UsuariosSearchComponent extends AltaSearch<Usuario> {
  override readonly schema = usuariosSchema;
  protected override readonly bloques = ATRIBUTOS_CLIENTE;
}
