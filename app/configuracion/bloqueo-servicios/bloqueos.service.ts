/*
 * Root-wide service for the blocking records; its behaviour is all inherited from
 * AppEntityService.
 */
import { Injectable } from '@angular/core';
import { AppEntityService } from '@core/entity/app-entity.service';

@Injectable({ providedIn: 'root' })
export class BloqueosService extends AppEntityService {}
