import { Injectable } from '@angular/core';
import { UserService } from '@core/auth/user.service';
import { Subject } from 'rxjs';
import { AbstractModelService } from './abstract-model.service';
import type { EntityRow, EntitySchema } from './entity-schema';
import { act, type ActOptions, BusyRows } from './remote-actions';

/** What a side menu asks of the page of its entity. */
export interface MenuActionEvent<Data = unknown> {
  name: string;
  data?: Data;
  /** The page beside the menu; without it, the one in front is meant. */
  page?: object;
}

/** The base of the application's entity services. */
@Injectable()
export abstract class AppEntityService extends AbstractModelService {
  /** The entity of the pages that bring no schema of their own. */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- a service serves schemas of any row
  readonly schema?: EntitySchema<any>;
  /** Requests of side menus; the page in front whose record it is runs them. */
  readonly executeAction = new Subject<MenuActionEvent>();

  /** The rows on which actions of the back-end run. */
  readonly busy = new BusyRows();

  /**
   * Runs an action of the back-end on a row (`PUT <action>?id=…&rel=…`), or without one (`POST <action>`), and
   * answers what it does. Meanwhile the row is `busy`; a second click sends nothing. Lists and records show the
   * answered row; a refusal or a missing answer is told before the promise fails.
   */
  act<Row extends object = EntityRow>(
    action: string,
    row: Partial<Row> | null,
    options: ActOptions = {},
  ): Promise<Row> {
    return act(this, action, row, options);
  }

  get user(): UserService {
    return this.injector.get(UserService);
  }
}
