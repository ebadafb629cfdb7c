import type { Zona } from './zona.model';

/** Every zone that the user may see, by its key. */
export class ZonasCache {
  private readonly zonas = new Map<number, Zona>();

  replace(rows: readonly Zona[]): void {
    this.clear();
    for (const row of rows) this.zonas.set(Number(row.idreg), row);
  }

  get(id: unknown): Zona | undefined {
    return this.zonas.get(Number(id));
  }
  getAll(): Zona[] {
    return [...this.zonas.values()];
  }
  clear(): void {
    this.zonas.clear();
  }
}
