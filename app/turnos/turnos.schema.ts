import { FormControl, FormGroup, Validators } from '@angular/forms';
import { DIAS, FRANJA_HORARIA } from '@core/constants/fleets';
import type { AppEntityService } from '@core/entity/app-entity.service';
import { type EntitySchema, NEW } from '@core/entity/entity-schema';
import { fleetParam, type OfFleet } from '@core/entity/fleet';
import { dateRangeValidator } from '@core/util/validators';
import { type Turno } from './turno.model';

/** Whose shifts a page is about, as its address says. */
export interface TurnosHost extends OfFleet {
  idProveedor?: number | null;
  userName?: string | null;
  service?: AppEntityService;
}

const { required } = Validators;
const params = ({ idFlota, idProveedor, userName }: TurnosHost) =>
  `${fleetParam({ idFlota })}&idProveedor=${idProveedor || ''}&userName=${encodeURIComponent(userName ?? '')}`;

export const turnosSchema: EntitySchema<Turno> = {
  name: { singular: 'turno', plural: 'turnos' },
  detail: {
    params,
    // A shift is of its driver's fleet; whoever has a fleet gives new ones to its drivers.
    queryParams: ({ idreg, proveedor }: Turno, { idFlota, idProveedor, userName, service }: TurnosHost) => ({
      idFlota: idFlota || (idreg === NEW ? service?.user.idFlota : proveedor?.empresa?.idFlota),
      idProveedor,
      userName,
    }),
    relations: ['proveedor{idProveedor}(idUser)', ['user(nombre,apellidos)']],
    // The two ends of a range stand under one validator.
    flatRow: true,
    // A shift is of every week or of one period, and only the times of its kind count.
    joining: { whole: [['horario', 'horaInicio', 'horaFin', 'inicio', 'final']] },
    frm: new FormGroup({
      idreg: new FormControl(),
      idProveedor: new FormControl<number | null>(null, required),
      descripcion: new FormControl(''),
      horario: new FormControl(FRANJA_HORARIA, required),
      horaInicio: new FormControl('00:00'),
      horaFin: new FormControl('00:00'),
      range: new FormGroup(
        { inicio: new FormControl<string | null>(null), final: new FormControl<string | null>(null) },
        dateRangeValidator,
      ),
      ...Object.fromEntries(DIAS.map((dia) => [dia, new FormControl(false)])),
    }),
  },
  list: {
    ofFleet: true,
    params,
    relations: [
      'proveedor{idProveedor}(idUser)',
      [
        'user(nombre,apellidos)',
        ['role{user.idRole}'],
        'empresa{idEmpresa}(-created,updated,deleted)',
        ['flota{empresa.idFlota}(nombre)'],
      ],
    ],
    orderBy: 'users.nombre,horario',
    groupBy: 'idProveedor',
    paginate: false,
    filter: {
      filterBehavior: 'local',
      pipe: [
        ...['descripcion', 'horaInicio', 'horaFin', 'inicio', 'final'],
        ...['proveedor.user.nombre', 'proveedor.user.apellidos'],
      ],
    },
  },
};
