import { Injectable } from '@angular/core';

/** One position of the signed-in driver, as the audit delivers it. */
export interface TrackingBufferSample {
  sampleId: string;
  /** ISO text. */
  occurredAt: string;
  idVehiculo: number;
  idProveedor: number;
  lat: number;
  lng: number;
  time: string;
  fueraServicio: boolean | number | null;
  fueraTurno: boolean | number | null;
  disponible: number;
  dispositivoConectado: boolean;
  luzEncendida: boolean;
}

/** Positions that the channel could not take: whoever publishes them puts them in, the audit takes them out. */
@Injectable({ providedIn: 'root' })
export class TrackingBuffer {
  readonly maxLength = 100;
  /** Oldest first. */
  data: TrackingBufferSample[] = [];
}
