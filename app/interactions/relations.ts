/*
 * Lists the fields and relations of conversations and their messages, put together from shared
 * pieces so that a person or a session is described alike wherever it appears.
 */
import type { RelationList } from '@core/entity/relations';

const PERSON = 'idreg,nombre,apellidos,telefono';
const SESSION =
  'idreg,externalId,providerType,channelType,idUser,idPersona,idEmpresa,serverKey,idCallCenter,idFlota,aiEnabled,data,closed';

export const interactionSessionsFields = `${SESSION},created`;
export const interactionMessagesFields =
  'idreg,idInteractionSession,externalId,deliveryStatus,sentAt,receivedAt,deliveredAt,readAt,playedAt,idProveedor,mode,origin,kind,body,data,created,updated';

export const interactionSessionsRelations: RelationList = [
  `user{idUser}(${PERSON},idRole,idAbstractRole)`,
  `persona{idPersona}(${PERSON})`,
  'empresa{idEmpresa}(idreg,razonSocial,telefono,idFlota)',
  'flota{idFlota}(idreg,nombre)',
];
/**
 * An array holds the relations of the entry before it: those of the session follow the session,
 * and the user follows the proveedor whose idUser leads to it.
 */
export const interactionMessagesRelations: RelationList = [
  `interactionSession{idInteractionSession}(${SESSION})`,
  interactionSessionsRelations,
  'proveedor{idProveedor}(idreg,idUser)',
  [`user{idUser}(${PERSON},idRole,idAbstractRole)`],
];
