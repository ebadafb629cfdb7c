/*
 * Describes the calls that read and store a fleet's working rules, parsed on import into three
 * contracts. A helper writes the body of a block for a given prefix, so that two kinds of block
 * share one shape.
 */
import { contract } from './contract.ts';

/** How a fleet works: blocks, tariffs, holidays, languages, and the settings of which there is one record. */

const blocks = (kind: string) => `{
  idFlota, ${kind}Activo, ${kind}TipoBloqueo, ${kind}Inicio, ${kind}Final, ${kind}MensajeDiario,
  periodos { idreg, idFlota, tipo, inicio, final, [idBloqueo, created, updated] }
}`;

/**
 * The prefix keeps the two blocks apart: reservasActivo belongs to one form, solicitudesActivo to
 * the other, and a body that mixes them fits neither. For PUT, idreg is added after the first
 * brace only, which is why periodos names its own.
 */
export const tariffs = contract(`
  GET     bloqueoDiario?[id]&idFlota
  RECORD  bloqueoDiario ${blocks('reservas')}
  RECORD  bloqueoDiario ${blocks('solicitudes')}
  LIST    tarifas/tarifa?orderBy&idFlota
  RECORD  tarifa { columns }
  LIST    preciosTarifa/precioTarifa?rel&orderBy&idFlota&idEmpresa
  RECORD  precioTarifa?rel&[idTarifas] { columns, permutar, [recogidaUbicacion, destinoUbicacion] }
  DELETE  precioTarifa?id&[idTarifas]&[idTarifa]&[permutar]&[idEmpresa]
  LIST    festivos/festivo?rel&orderBy&idFlota
  RECORD  festivo?rel { columns }
`);

/**
 * The star as a whole body means that nothing in it is compared.
 */
export const languages = contract(`
  GET     lang?[id]&fields&[orderBy]
  POST    search/lang?orderBy&limit clauses
  RECORD  lang { columns }
  POST    {export,import} *
  # One word for one and for many.
  GET     localize_lang?[id]&rel&[orderBy]&[limit]&[offset]
  POST    search/localize_lang?[id]&rel&[orderBy]&[limit]&[offset] clauses
  RECORD  localize?rel { columns, localize_lang { idreg, idLang, idLocalize, description } }
`);

/**
 * The fewest faults decide which form is reported, which can surprise: a bookingSetting with
 * maxVehiculos alone misses nine members of the first form, but has just two faults against
 * reservas_permitidas, so the message speaks of that one.
 */
export const settings = contract(`
  GET     {dashboardSettings,trackingSetting,bookingSetting}
  POST    dashboardSettings { estadisticas { show, groupBy }, situacionFlota { show }, servicios { show } }
  POST    trackingSetting {
    intervalo { minimo, normal, servicioEnCurso }, metrosDistanciaMinima, situacionFlota { interval },
    preTracking {
      umbralAvisoReserva, umbralReasignacion, intervalRecalcularRecorrido, margenRecogidaEstimada,
      demoraDePagoEntreServicios, llegando { minutos, km, op }
    }
  }
  # Each page sends its own; the others stay.
  POST    bookingSetting {
    metrosDistanciaParada, minutosUmbralCreacion, minutosUmbralCancelacion, horasUmbralAnularPago,
    metrosDistanciaMinima, maxVehiculos, validarDireccionesParaAbonado, usarPrecioCerradoParaAbonado,
    usarTarifaParaCargoPasajero, mostrarImportesAbonado
  }
  POST    bookingSetting { reservas_permitidas { id, poblacion } }
  POST    bookingSetting { solicitudes_permitidas { id, poblacion } }
  POST    bookingSetting { entre_poblaciones_restringidas { id, poblacion } }
`);
