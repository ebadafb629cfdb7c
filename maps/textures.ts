/** What land looks like from above: patches of lighter and darker dots, the same at every start. */

/** Fits into a tile a whole number of times, so that no seam shows. */
const SIZE = 256;

interface Grain {
  count: number;
  /** Pixels. */
  least: number;
  most: number;
  colors: readonly string[];
  isSquare?: boolean;
}

const GRAINS: Record<string, Grain> = {
  land: { count: 260, least: 8, most: 34, colors: ['#7d8061', '#666a4c', '#84825f', '#5f6748'] },
  wood: { count: 1500, least: 2, most: 6, colors: ['#33452c', '#4b6040', '#2e3f28'] },
  park: { count: 400, least: 2, most: 6, colors: ['#435833', '#5f764a'] },
  built: {
    count: 420,
    least: 4,
    most: 12,
    colors: ['#a08a76', '#7b766c', '#b39a83', '#6d6860'],
    isSquare: true,
  },
  sea: { count: 120, least: 10, most: 46, colors: ['#204557', '#1d3f51'] },
};

const made = new Map<string, CanvasPattern | string>();

export function texture(kind: string, color: string): CanvasPattern | string {
  const known = made.get(kind);
  if (known) return known;
  const grain = GRAINS[kind];
  const pattern = grain ? paint(grain, color) : color;
  made.set(kind, pattern);
  return pattern;
}

function paint({ count, least, most, colors, isSquare }: Grain, ground: string): CanvasPattern | string {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = SIZE;
  const context = canvas.getContext('2d')!;
  context.fillStyle = ground;
  context.fillRect(0, 0, SIZE, SIZE);
  let seed = count;
  const random = () => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647;
  context.globalAlpha = 0.5;
  for (let index = 0; index < count; index++) {
    const [x, y, size] = [random() * SIZE, random() * SIZE, least + random() * (most - least)];
    context.fillStyle = colors[index % colors.length];
    // What leaves on one side comes in on the other.
    for (const dx of [0, -SIZE]) {
      for (const dy of [0, -SIZE]) {
        context.beginPath();
        if (isSquare) context.rect(x + dx, y + dy, size, size * 0.7);
        else context.ellipse(x + dx, y + dy, size, size * 0.7, 0.6, 0, 2 * Math.PI);
        context.fill();
      }
    }
  }
  return context.createPattern(canvas, 'repeat') ?? ground;
}
