/*
 * Gives the role pages their schema and adds reading and storing the permissions of a role or a
 * user. The kind becomes part of the parameter name in both calls.
 */
import { Injectable } from '@angular/core';
import { NoAnswerError } from '@core/api/api-error';
import { AppEntityService } from '@core/entity/app-entity.service';
import { catchError, type Observable, throwIfEmpty } from 'rxjs';
import type { PermissionGrants, PermissionsResponse } from './permissions/permission.model';
import { rolesSchema } from './roles.schema';

/** Whose permissions they are. */
export type PermissionsKind = 'Role' | 'User';

@Injectable({ providedIn: 'root' })
export class RolesService extends AppEntityService {
  override readonly schema = rolesSchema;

  /** Fails once the user has read why. */
  loadPermissions(kind: PermissionsKind, id: number): Observable<PermissionsResponse> {
    // For role 5 this asks for `permissions?idRole=5`. An empty answer is turned into an error
    // ahead of `catchError`, so it is reported like any other failure.
    return this.api.get<PermissionsResponse>(`permissions?id${kind}=${id}`).pipe(
      throwIfEmpty(() => new NoAnswerError()),
      catchError((error: unknown) => this.alertError({ error })),
    );
  }

  savePermissions(kind: PermissionsKind, id: number, permissions: PermissionGrants): Promise<unknown> {
    return this.act('permissions', null, { body: { [`id${kind}`]: id, permissions } });
  }
}
