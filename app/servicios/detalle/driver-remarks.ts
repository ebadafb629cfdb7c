import type { Prestacion } from '../servicio.model';

/** Remarks for drivers while they are written: what others change meanwhile doesn't take them away. */
export class DriverRemarks {
  private readonly typed = new Map<Prestacion['idreg'], string>();

  get areOpen(): boolean {
    return this.typed.size > 0;
  }

  of({ idreg, observacionesConductor }: Prestacion): string {
    return this.typed.get(idreg) ?? observacionesConductor ?? '';
  }

  type(prestacion: Prestacion, text: string): void {
    if (text === (prestacion.observacionesConductor ?? '')) this.typed.delete(prestacion.idreg);
    else this.typed.set(prestacion.idreg, text);
  }

  /** The vehicles with remarks to send, as they are to be stored. */
  pending(prestaciones: readonly Prestacion[] = []): Prestacion[] {
    return prestaciones
      .filter(({ idreg }) => this.typed.has(idreg))
      .map((one) => ({ ...one, observacionesConductor: this.of(one) || null }));
  }

  /** What was typed after it was sent stays. */
  stored({ idreg, observacionesConductor }: Prestacion): void {
    if (this.typed.get(idreg) === (observacionesConductor ?? '')) this.typed.delete(idreg);
  }
}
