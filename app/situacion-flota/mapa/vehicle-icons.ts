import type { ThemeMode } from '@core/themes/theme-records';
import type { SituacionFlotaRow } from '../situacion-flota.model';

const SHAPES = ['en-turno', 'en-turno-no-geo', 'fuera-turno', 'fuera-turno-no-geo'].map(
  (name) => `assets/icon/conductor-${name}.svg`,
);
/** In the units of the drawings. */
const EDGE = 60;

/**
 * The pictures of the vehicles. The shape says whether somebody is on shift and can be located, its colour what they
 * do, and its edge whether their telephone sleeps. Each look is painted once.
 */
export class VehicleIcons {
  private shapes?: ReadonlyMap<string, string>;
  private readonly icons = new Map<string, string>();

  /** Whether the shapes are here; those that didn't come are asked for again. */
  async load(): Promise<boolean> {
    if (this.shapes) return true;
    try {
      const texts = await Promise.all(SHAPES.map(readText));
      this.shapes = new Map(SHAPES.map((shape, index) => [shape, texts[index]]));
    } catch (error) {
      console.warn('VehicleIcons =>', error);
    }
    return !!this.shapes;
  }

  get isLoaded(): boolean {
    return !!this.shapes;
  }

  lookOf({ icon, iconColor, missingCoords, background }: SituacionFlotaRow, mode: ThemeMode): string {
    const edge = background && !missingCoords ? 'red' : mode === 'dark' ? 'white' : 'black';
    return `${icon} ${iconColor} ${edge}`;
  }

  /** The picture of a look, as an address. */
  iconOf(look: string): string {
    const known = this.icons.get(look);
    if (known) return known;
    const [shape, color, edge] = look.split(' ');
    const rgb = getComputedStyle(document.documentElement)
      .getPropertyValue(`--ion-color-${color}-rgb`)
      .trim();
    const markup = (this.shapes?.get(shape) ?? '')
      .replace(/viewBox="([^"]*)"/, (_, box: string) => `viewBox="${widen(box)}"`)
      .replace('<svg ', `<svg fill="rgb(${rgb})" stroke="${edge}" stroke-width="${EDGE}" `);
    const icon = `data:image/svg+xml;utf-8, ${markup.replace(/[%#]/g, encodeURIComponent)}`;
    this.icons.set(look, icon);
    return icon;
  }

  /** The theme has other colours. */
  forget(): void {
    this.icons.clear();
  }
}

/** Room for the edge on every side. */
function widen(box: string): string {
  const [x, y, width, height] = box.split(/[\s,]+/).map(Number);
  return [x - EDGE, y - EDGE, width + 2 * EDGE, height + 2 * EDGE].join(' ');
}

async function readText(path: string): Promise<string> {
  const answer = await fetch(path);
  if (!answer.ok) throw new Error(`${path}: ${answer.status}`);
  return answer.text();
}
