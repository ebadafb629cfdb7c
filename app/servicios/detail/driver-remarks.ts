import type { Prestacion } from '../servicio.model';

/** Remarks for drivers while they are written: what others change meanwhile doesn't take them away. */
export class DriverRemarks {
  private readonly typed = new Map<Prestacion['idreg'], string>();

  /** `send` answers nothing when they didn't get through. */
  constructor(private readonly send: (prestacion: Prestacion) => Promise<unknown>) {}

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

  /** Sends what was written for these vehicles; what is typed meanwhile stays. */
  async save(prestaciones: readonly Prestacion[] = []): Promise<boolean> {
    for (const one of prestaciones.filter(({ idreg }) => this.typed.has(idreg))) {
      const text = this.of(one);
      if (!(await this.send({ ...one, observacionesConductor: text || null }))) return false;
      if (this.typed.get(one.idreg) === text) this.typed.delete(one.idreg);
    }
    return true;
  }
}
