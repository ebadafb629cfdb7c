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
    return this.told(this.api.get<PermissionsResponse>(`permissions?id${kind}=${id}`));
  }

  savePermissions(kind: PermissionsKind, id: number, permissions: PermissionGrants): Observable<unknown> {
    return this.told(this.api.post('permissions', { [`id${kind}`]: id, permissions }));
  }

  private told<T>(answer: Observable<T>): Observable<T> {
    return answer.pipe(
      throwIfEmpty(() => new NoAnswerError()),
      catchError((error: unknown) => this.alertError({ error })),
    );
  }
}
