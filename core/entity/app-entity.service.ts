import { Injectable } from '@angular/core';
import { UserService } from '@core/auth/user.service';
import { Subject } from 'rxjs';
import { AbstractModelService } from './abstract-model.service';
import type { EntitySchema } from './entity-schema';

/** What a side menu asks of the page of its entity. */
export interface MenuActionEvent<Data = unknown> {
  name: string;
  data?: Data;
}

/** The base of the application's entity services. */
@Injectable()
export abstract class AppEntityService extends AbstractModelService {
  /** The entity of the pages that bring no schema of their own. */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- a service serves schemas of any row
  readonly schema?: EntitySchema<any>;
  /** Requests of side menus; the page in front whose record it is runs them. */
  readonly executeAction = new Subject<MenuActionEvent>();

  get user(): UserService {
    return this.injector.get(UserService);
  }
}
