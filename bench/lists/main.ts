/*
 * Boots an Angular application on the app's own configuration, with routes for two lists, a
 * record, a page of widgets and an empty start page. Each list or record takes its schema from a
 * service and reports itself to the shared figures when it initialises. The environment is loaded
 * first, then the application starts, and only then are the figures created and put on the window,
 * where a driver can call them. A list or record may therefore be opened only after that.
 */
import { ApplicationRef, Component, inject, Injectable, mergeApplicationConfig } from '@angular/core';
import { UntypedFormControl, UntypedFormGroup, Validators } from '@angular/forms';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideRouter } from '@angular/router';
import { appConfig } from '@app/app.config';
import { AuthService } from '@core/auth/auth.service';
import { loadEnvironment } from '@core/config/app-config';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { EntitySchema } from '@core/entity/entity-schema';
import { AppDetailComponent } from '@core/pages/detail/app-detail.component';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import type { ListColumns } from '@core/pages/list/list-columns';
import { ListParts } from '@core/pages/list/list-parts';
import type { RowTone } from '@core/pages/list/list-view';
import { IonApp, IonRouterOutlet } from '@ionic/angular';
import { Figures } from './figures';
import type { Person } from './people';
import type { Trip } from './trips';
import { WidgetsPage } from './widgets.page';

/** A list and its record as any feature has them, without the rest of the console: what is measured is the frame. */
const peopleSchema: EntitySchema<Person> = {
  name: { singular: 'muestra', plural: 'muestras' },
  subscribeToRowAction: true,
  detail: { frm: new UntypedFormGroup({ nombre: new UntypedFormControl('', Validators.required) }) },
  list: {
    paginate: false,
    orderBy: 'apellidos,nombre',
    groupBy: 'poblacion',
    filter: { pipe: 'nombre,apellidos,email,telefono', filterBehavior: 'local' },
  },
};

/**
 * One instance for the whole application, so the list and the record of a person work with the
 * same service and schema.
 */
@Injectable({ providedIn: 'root' })
class PeopleService extends AppEntityService {
  override readonly schema = peopleSchema;
}

/**
 * Gives each person in two forms: a row of three elements, which plainPerson copies by hand, and
 * cells for the columns. The track of each cell is the key of its column.
 */
@Component({
  selector: 'bench-people',
  imports: [...ListParts],
  template: `
    <list-frame [list]="this" noun="common.usuarios" [columns]="columns">
      <ng-template [listRow]="this" let-person>
        <h3 [colorized]="filter">{{ person.nombre }} {{ person.apellidos }}</h3>
        <p [colorized]="filter">{{ person.email }}</p>
        <span end>{{ person.poblacion }}</span>
      </ng-template>
      <ng-template [listCells]="this" let-person>
        <span track="idreg">{{ person.idreg }}</span>
        <b track="nombre" [colorized]="filter">{{ person.nombre }} {{ person.apellidos }}</b>
        <span track="email" [colorized]="filter">{{ person.email }}</span>
        <span track="telefono">{{ person.telefono }}</span>
        <span track="poblacion">{{ person.poblacion }}</span>
        <span track="estado">{{ person.estado }}</span>
        <span track="importe" end>{{ person.importe }}</span>
      </ng-template>
    </list-frame>
  `,
})
class PeoplePage extends AbstractListComponent<Person> {
  readonly service = inject(PeopleService);
  /**
   * Keys have to match the tracks in the template. A field can name several properties: the name
   * column shows the first name first but gives the surname first as its field.
   */
  readonly columns: ListColumns<Person> = {
    idreg: { title: 'Id', field: 'idreg', width: '3rem' },
    nombre: { title: 'Nombre', field: 'apellidos,nombre', width: '2fr' },
    email: { title: 'Email', field: 'email', width: '2fr' },
    telefono: { title: 'Teléfono', field: 'telefono', width: '1fr' },
    poblacion: { title: 'Población', field: 'poblacion', width: '1fr' },
    estado: { title: 'Estado', field: 'estado', width: '1fr' },
    importe: { title: 'Importe', field: 'importe', width: '5rem', isFigure: true },
  };

  override ngOnInit() {
    super.ngOnInit();
    // After the base class has initialised, so that the figures never get a page which is only
    // half set up.
    figures.opened(this);
  }
}

/**
 * The plural is what Figures looks at to choose trips over people, and what its rush sends as the
 * entity. The order begins with the day, which is also the group, so the trips of a group stand
 * together.
 */
const tripsSchema: EntitySchema<Trip> = {
  name: { singular: 'viaje', plural: 'viajes' },
  subscribeToRowAction: true,
  list: {
    paginate: false,
    orderBy: 'dia,hora,idreg',
    groupBy: 'dia',
    filter: { pipe: 'origen,destino,conductor,cliente,idreg', filterBehavior: 'local' },
  },
};

@Injectable({ providedIn: 'root' })
class TripsService extends AppEntityService {
  override readonly schema = tripsSchema;
}

/**
 * Indexed by estado and by prestacion, which the sample keeps from 0 to 8; a tenth state would
 * need a tenth colour.
 */
const STATES = [
  '#ffce00',
  '#3880ff',
  '#ba55d3',
  '#1f9d57',
  '#eda100',
  '#d96c00',
  '#f08080',
  '#d63636',
  '#9aa0a8',
];
/**
 * The gaps are deliberate holes that read as undefined: states 0, 1 and 3 have no tone, while 4
 * and 5 share one, as do 6 and 7.
 */
const TONES: (RowTone | undefined)[] = [, , 'waiting', , 'coming', 'coming', 'busy', 'busy', 'done'];

/** The busiest list of the console, with every mark that its rows can have. */
@Component({
  selector: 'bench-trips',
  imports: [...ListParts],
  template: `
    <list-frame
      [list]="this"
      noun="common.usuarios"
      tracks="'type state car hour from to driver left passed needs price paid number' / 18px 8px 8px 3rem minmax(0, 10rem) minmax(0, 12rem) minmax(0, 9rem) 3.5rem 18px minmax(0, 1fr) 18px 18px 4rem"
    >
      <ng-template [listRow]="this" let-trip>
        <i track="type" [rowIcon]="'assets/icon/' + trip.tipo + '.svg'"></i>
        <i track="state" class="state-dot" [style.color]="states[trip.estado]"></i>
        <b track="hour" [colorized]="filter">{{ trip.hora }}</b>
        <i track="car" class="state-dot" [style.color]="states[trip.prestacion]"></i>
        <b track="from" [colorized]="filter">{{ trip.origen }}</b>
        <span track="to" [colorized]="filter">{{ trip.destino }}</span>
        <span track="left">{{ trip.llegando }}</span>
        <i track="passed" rowIcon="arrow-redo-outline"></i>
        <span track="needs">
          @for (need of trip.requisitos; track need) {
            <i [rowIcon]="need"></i>
          }
          {{ trip.plazas }}
        </span>
        <i track="price" [rowIcon]="trip.importe"></i>
        <span track="driver" [colorized]="filter">{{ trip.conductor }}</span>
        <i track="paid" [rowIcon]="trip.pago"></i>
        <span track="number" [colorized]="filter">{{ trip.idreg }}</span>
        @if (filterProperty(trip.cliente)) {
          <p whole [colorized]="filter">{{ trip.cliente }}</p>
        }
      </ng-template>
    </list-frame>
  `,
})
class TripsPage extends AbstractListComponent<Trip> {
  readonly service = inject(TripsService);
  /**
   * A template sees only members of its class, so the constant is passed on here.
   */
  readonly states = STATES;

  override ngOnInit() {
    super.ngOnInit();
    // Makes this the list that is driven from now on, in place of any list opened earlier.
    figures.opened(this);
  }
  /**
   * State 6 gives busy and state 3 no tone at all, so the state changes of Figures.rush alter the
   * tone of rows as well.
   */
  override rowTone({ estado }: Trip): RowTone | undefined {
    return TONES[estado];
  }
}

/**
 * Shows just the first name inside the frame, so nearly all that it costs is the frame's own.
 */
@Component({
  selector: 'bench-person',
  imports: [RecordFrame],
  template: `<record-frame [record]="this">{{ row.nombre }}</record-frame>`,
})
class PersonPage extends AppDetailComponent<Person> {
  readonly service = inject(PeopleService);

  override ngOnInit() {
    super.ngOnInit();
    // Records count among the opened pages, so one that stays in memory shows in pagesAlive.
    figures.opened(this);
  }
}

/**
 * The outlet of Ionic keeps the page below in the document when another is pushed on top, so list
 * and record can both be there until the root is set anew.
 */
@Component({
  selector: 'app-root',
  imports: [IonApp, IonRouterOutlet],
  template: `<ion-app><ion-router-outlet /></ion-app>`,
})
class BenchApp {}

/**
 * Empty, so that a visit begins and ends on a page with nothing to draw or to hold on to.
 */
@Component({ selector: 'bench-start', template: '' })
class StartPage {}

/**
 * Figures.visit depends on these paths: it opens muestras, waits for an address under muestra/
 * once a row is selected, and returns to muestras-inicio. The first two are also the plural and
 * singular names in the schema of the people.
 */
const routes = provideRouter([
  { path: 'muestras', component: PeoplePage },
  { path: 'muestra/:id', component: PersonPage },
  { path: 'viajes', component: TripsPage },
  { path: 'muestras-inicio', component: StartPage },
  { path: 'piezas', component: WidgetsPage },
]);

/** Somebody who has been let in long ago. */
@Injectable()
class SignedIn extends AuthService {
  constructor() {
    super();
    // Tells those who follow the admission, while the getter below answers those who ask directly;
    // both have to say the same.
    this.admission.next(true);
  }
  override get isAuthenticated(): boolean {
    return true;
  }
}
/**
 * Whoever injects AuthService gets this class. It is merged after the app's configuration, and in
 * Angular the later provider of a token wins.
 */
const session = { provide: AuthService, useClass: SignedIn };

/**
 * Unset until the application has started; the pages read it when they initialise, not when this
 * module loads.
 */
let figures: Figures;
loadEnvironment()
  .then(() =>
    bootstrapApplication(BenchApp, mergeApplicationConfig(appConfig, { providers: [routes, session] })),
  )
  .then((app: ApplicationRef) => {
    // The pages and the window have to share one object, or a driver would ask figures that no
    // page has reported to.
    Object.assign(window, { figures: (figures = new Figures(app)) });
  })
  .catch((error) => console.error(error));
