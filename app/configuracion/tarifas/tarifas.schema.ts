/*
 * Describes tariffs, holidays and prices to the shared list and detail pages: forms with their
 * validators, relations to fetch, order, filters and the fields that belong together. Tariffs and
 * holidays share the controls and the joining rule for hours. The parts of a price are generated
 * from `ENDS` and `PLACES`, so control names, relations and filters follow the same pattern for
 * both ends of the trip.
 */
import { type AbstractControl, FormControl, FormGroup, type ValidatorFn, Validators } from '@angular/forms';
import { DIAS, TODO_EL_DIA } from '@core/constants/fleets';
import { TIPO_UBICACION_ZONA } from '@core/constants/places';
import type { EntitySchema } from '@core/entity/entity-schema';
import { fleetParam, type OfFleet } from '@core/entity/fleet';
import type { Joining } from '@core/pages/detail/rebase';
import type { ListChecks } from '@core/pages/list/list-checks';
import { now } from '@core/util/wall-clock';
import dayjs from 'dayjs';
import { ENDS, type Festivo, type Horario, type PrecioTarifa, type Tarifa } from './tarifa.model';
import { endText, placeKey, PLACES } from './tarifa-rules';

const { min, required } = Validators;

/**
 * A function, so that each form gets controls of its own; an Angular control has a single parent.
 */
const horario = () => ({
  horario: new FormControl(TODO_EL_DIA, required),
  horaInicio: new FormControl('00:00', required),
  horaFin: new FormControl('00:00', required),
});

/** "Whole day" and hours of its own are one answer. */
const HORARIO = ['horario', 'horaInicio', 'horaFin'] as const;
/**
 * The three fields are kept together because mixing two versions could pair the start of one with
 * the end of another: 08:00–14:00 and 16:00–20:00 must not become 08:00–20:00.
 */
const joiningOfHorario: Joining<Horario> = {
  whole: [HORARIO],
  written: {
    fields: {
      horario: {
        label: 'horario.Horario',
        // The hours are left out for a whole day, where they are only the filler 00:00. Otherwise
        // the text reads like "08:00 – 14:00".
        as: ({ horario: kind, horaInicio, horaFin }: Horario, say) =>
          kind === TODO_EL_DIA ? say('horario.TodoElDia') : `${horaInicio} – ${horaFin}`,
      },
    },
  },
};

interface Checks {
  checks: Pick<ListChecks<Tarifa>, 'multiSelect' | 'isCheckable'>;
}

export const tarifasSchema: EntitySchema<Tarifa> = {
  name: { singular: 'tarifa', plural: 'tarifas' },
  detail: {
    params: fleetParam,
    joining: joiningOfHorario,
    frm: new FormGroup({
      idreg: new FormControl(null, required),
      descripcion: new FormControl('', required),
      usarEnFestivos: new FormControl(false, required),
      ...horario(),
      ...Object.fromEntries(DIAS.map((dia) => [dia, new FormControl(false, required)])),
    }),
  },
  list: {
    ofFleet: true,
    paginate: false,
    orderBy: 'descripcion',
    filter: {
      pipe: ['descripcion', 'horaInicio', 'horaFin'],
      filterBehavior: 'local',
      // While no multiple selection is active every row passes; once one is, only the rows that
      // can be ticked stay in the list.
      preFilter: (row, list) =>
        !(list as Checks).checks.multiSelect || (list as Checks).checks.isCheckable(row),
    },
    multiSelectModes: [
      {
        name: 'seleccionar',
        multi: true,
        icon: 'assets/icon/tarifas.svg',
        color: 'highlighted',
        checkedIcon: 'checkmark-circle',
        uncheckedIcon: 'radio-button-off',
        checkable: () => true,
      },
    ],
  },
};

/** 2000 had a 29 February. */
const daysIn = (mes: number): number => new Date(Date.UTC(2000, mes, 0)).getUTCDate();

/**
 * Takes the control and not its value, so each check reads the month chosen at that moment. Day 31
 * with month 4 fails, as `daysIn` gives 30; day 29 with month 2 passes in every case, as no year
 * is asked for. Null passes here because `required` already reports it.
 */
const isDayOf =
  (mes: AbstractControl): ValidatorFn =>
  ({ value }) =>
    value === null || (value >= 1 && value <= daysIn(Number(mes.value))) ? null : { day: true };

/** A day that its month doesn't have is shown as it was entered. */
export function holidayText(dia: number, mes: number): string {
  // `Date` rolls a surplus day over into the next month: 31 and 4 give 1 May. The day then reads 1
  // and not 31, which is how the mismatch is noticed, and the text is put together from the number
  // 31 and the name of April.
  const date = dayjs(new Date(2000, mes - 1, dia));
  return date.date() === Number(dia)
    ? date.format('D MMMM')
    : `${dia} ${dayjs(new Date(2000, mes - 1)).format('MMMM')}`;
}

export const festivosSchema: EntitySchema<Festivo> = {
  name: { singular: 'festivo', plural: 'festivos' },
  detail: {
    relations: 'flota{idFlota}',
    joining: { ...joiningOfHorario, whole: [HORARIO, ['dia', 'mes']] } satisfies Joining<Festivo>,
    // A getter, so each read builds a new form that starts at the current month and has its own
    // subscription. Two reads give two unrelated forms: whoever works with one must hold on to it.
    get frm() {
      const mes = new FormControl(now().month() + 1, required);
      // The month comes first: the day is checked against it.
      const dia = new FormControl(1, [required, isDayOf(mes)]);
      // Angular checks a control again when its own value changes, not when a sibling's does.
      // Without this, day 31 entered for March would still count as valid after a change to April.
      mes.valueChanges.subscribe(() => dia.updateValueAndValidity());
      return new FormGroup({ idreg: new FormControl(), mes, dia, ...horario() });
    },
  },
  list: {
    ofFleet: true,
    relations: 'flota{idFlota}(idEmpresa,singular)',
    orderBy: 'mes, dia',
    // The text is added to each row here because the local filter searches `fecha`, which is
    // worked out from day and month.
    map: (festivo) => ({ ...festivo, fecha: holidayText(festivo.dia, festivo.mes) }),
    // The back-end knows no such text as "1 de enero".
    filter: { pipe: ['fecha', 'horaInicio', 'horaFin'], filterBehavior: 'local' },
  },
};

/**
 * Without a company the parameter is still sent, but empty: null, undefined and 0 all give
 * `idEmpresa=`, not the word "null".
 */
const priceParams = (page: OfFleet & { idEmpresa?: number | null }) => [
  fleetParam(page),
  `idEmpresa=${page.idEmpresa || ''}`,
];

/**
 * For the start of the trip the second entry reads
 * `poblacion->recogidaPoblacion{recogidaIdPoblacion}(locality,aliasLocality)`. A nested array
 * belongs to the relation just before it, so the order within the last `flatMap` matters.
 */
const priceRelations = [
  'tarifa{idTarifa}(descripcion)',
  ...ENDS.map((end) => `poblacion->${end}Poblacion{${end}IdPoblacion}(locality,aliasLocality)`),
  ...ENDS.map((end) => `zona->${end}Zona{${end}IdZona}(tipo,descripcion)`),
  ...ENDS.flatMap((end) => [
    `ubicacion->${end}Ubicacion{${end}IdUbicacion}`,
    ['poblacion(locality,aliasLocality)'],
  ]),
];

/**
 * An end counts as one answer: its kind, three keys and three places move together, so that a
 * zone's key is never joined to the kind of an address. The form holds the kinds and keys but not
 * the places themselves. Control names come from `placeKey`, as do those in `PRECIO`, and have to
 * match.
 */
export const preciosTarifaSchema: EntitySchema<PrecioTarifa> = {
  name: { singular: 'precioTarifa', plural: 'preciosTarifas' },
  backend: { singular: 'precioTarifa', plural: 'preciosTarifa' },
  friendly: { singular: 'precio de tarifa', plural: 'precios de tarifas' },
  detail: {
    route: '/precio-tarifa/:id',
    params: priceParams,
    relations: priceRelations,
    joining: {
      whole: ENDS.map((end) => [
        `${end}Tipo`,
        ...PLACES.flatMap((place) => [placeKey(end, place), `${end}${place}`]),
      ]),
      written: {
        fields: Object.fromEntries(
          ENDS.map((end) => [
            `${end}Tipo`,
            {
              label: end === 'recogida' ? 'generic.origen' : 'generic.destino',
              // Writes the name of the place instead of the number of its kind.
              as: (price: PrecioTarifa) => endText(price, end),
            },
          ]),
        ),
      },
    },
    frm: new FormGroup({
      idreg: new FormControl(),
      idTarifa: new FormControl(null, required),
      idFlota: new FormControl(),
      idEmpresa: new FormControl(),
      ...Object.fromEntries(
        ENDS.flatMap((end) => [
          [`${end}Tipo`, new FormControl(TIPO_UBICACION_ZONA, required)],
          ...PLACES.map((place) => [placeKey(end, place), new FormControl(null)]),
        ]),
      ),
      precio: new FormControl(null, [required, min(0)]),
      comisionCliente: new FormControl(0),
      permutar: new FormControl(false),
    }),
  },
  list: {
    ofFleet: true,
    params: priceParams,
    relations: priceRelations,
    paginate: false,
    // A save may touch the prices of other tariffs and of the way back.
    notifyCacheRow: false,
    orderBy: [
      'recogidaZona.descripcion',
      'recogidaPoblacion.locality',
      'destinoZona.descripcion',
      'destinoPoblacion.locality',
      'tarifa.descripcion',
    ],
    filter: {
      filterBehavior: 'local',
      pipe: [
        'tarifa?.descripcion',
        ...ENDS.flatMap((end) => [
          `${end}Poblacion?.locality`,
          `${end}Zona?.descripcion`,
          `${end}Ubicacion?.direccion`,
          `${end}Ubicacion?.descripcion`,
        ]),
        'precio',
      ],
    },
  },
};
