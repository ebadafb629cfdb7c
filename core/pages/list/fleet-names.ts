import { Injectable } from '@angular/core';

/** What fleets are called. Whoever knows them says so here; a user of a single fleet needs no names. */
@Injectable({ providedIn: 'root' })
export class FleetNames {
  nameOf: (idFlota: number) => string | undefined = () => undefined;
}
