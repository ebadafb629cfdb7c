import { ApplicationRef, Component, inject, Injectable, mergeApplicationConfig } from '@angular/core';
import { UntypedFormControl, UntypedFormGroup, Validators } from '@angular/forms';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideRouter } from '@angular/router';
import { appConfig } from '@app/app.config';
import { loadEnvironment } from '@core/config/app-config';
import { AppEntityService } from '@core/entity/app-entity.service';
import type { EntitySchema } from '@core/entity/entity-schema';
import { AppDetailComponent } from '@core/pages/detail/app-detail.component';
import { RecordFrame } from '@core/pages/detail/record-frame.component';
import { AbstractListComponent } from '@core/pages/list/abstract-list.component';
import { Colorized } from '@core/pages/list/colorized.directive';
import { ListColumn } from '@core/pages/list/list-column.directive';
import { ListFrame } from '@core/pages/list/list-frame.component';
import { ListCells, ListRow, ListSlot } from '@core/pages/list/list-slots';
import { IonApp, IonRouterOutlet } from '@ionic/angular';
import { Figures } from './figures';
import type { Person } from './people';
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

@Injectable({ providedIn: 'root' })
class PeopleService extends AppEntityService {
  override readonly schema = peopleSchema;
}

@Component({
  selector: 'bench-people',
  imports: [Colorized, ListCells, ListColumn, ListFrame, ListRow, ListSlot],
  template: `
    <list-frame [list]="this" noun="common.usuarios" columns="3rem 2fr 2fr 1fr 1fr 1fr 5rem">
      <ng-template [listRow]="this" let-person>
        <h3 [colorized]="filter">{{ person.nombre }} {{ person.apellidos }}</h3>
        <p [colorized]="filter">{{ person.email }}</p>
        <span end>{{ person.poblacion }}</span>
      </ng-template>
      <ng-template [listCells]="this" let-person>
        <span>{{ person.idreg }}</span>
        <b [colorized]="filter">{{ person.nombre }} {{ person.apellidos }}</b>
        <span [colorized]="filter">{{ person.email }}</span>
        <span>{{ person.telefono }}</span>
        <span>{{ person.poblacion }}</span>
        <span>{{ person.estado }}</span>
        <span end>{{ person.importe }}</span>
      </ng-template>
      <ng-template listSlot="columns">
        <span listColumn="idreg">Id</span>
        <span listColumn="apellidos,nombre">Nombre</span>
        <span listColumn="email">Email</span>
        <span listColumn="telefono">Teléfono</span>
        <span listColumn="poblacion">Población</span>
        <span listColumn="estado">Estado</span>
        <span listColumn="importe">Importe</span>
      </ng-template>
    </list-frame>
  `,
})
class PeoplePage extends AbstractListComponent<Person> {
  readonly service = inject(PeopleService);

  override ngOnInit() {
    super.ngOnInit();
    figures.opened(this);
  }
}

@Component({
  selector: 'bench-person',
  imports: [RecordFrame],
  template: `<record-frame [record]="this">{{ row.nombre }}</record-frame>`,
})
class PersonPage extends AppDetailComponent<Person> {
  readonly service = inject(PeopleService);

  override ngOnInit() {
    super.ngOnInit();
    figures.opened(this);
  }
}

@Component({
  selector: 'app-root',
  imports: [IonApp, IonRouterOutlet],
  template: `<ion-app><ion-router-outlet /></ion-app>`,
})
class BenchApp {}

@Component({ selector: 'bench-start', template: '' })
class StartPage {}

const routes = provideRouter([
  { path: 'muestras', component: PeoplePage },
  { path: 'muestra/:id', component: PersonPage },
  { path: 'muestras-inicio', component: StartPage },
  { path: 'piezas', component: WidgetsPage },
]);

let figures: Figures;
loadEnvironment()
  .then(() => bootstrapApplication(BenchApp, mergeApplicationConfig(appConfig, { providers: [routes] })))
  .then((app: ApplicationRef) => Object.assign(window, { figures: (figures = new Figures(app)) }))
  .catch((error) => console.error(error));
