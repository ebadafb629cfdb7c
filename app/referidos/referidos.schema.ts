import type { Referido } from '@app/usuarios/usuario.model';
import type { EntitySchema } from '@core/entity/entity-schema';

/** The codes that tie clients to fleets; the back-end reads them from their links and groups these by code. */
export const referidosListSchema: EntitySchema<Referido> = {
  name: { singular: 'referido', plural: 'referidos' },
  backend: { singular: 'referidoFlota', plural: 'referidosFlotas' },
  list: {
    ofFleet: true,
    params: ({ idFlota }: { idFlota?: number }) => [`idFlota=${idFlota || ''}`, 'groupBy=referidos'],
    relations: [
      'referidos{idReferido}(idreg,codigoReferido,comisionLiberacion)',
      'flota{idFlota}(idreg,nombre)',
    ],
    orderBy: 'referido.codigoReferido',
    filter: { pipe: 'codigoReferido', filterBehavior: 'local' },
  },
};
