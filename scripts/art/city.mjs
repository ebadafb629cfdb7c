/**
 * A city at night seen from above, and one taxi's way through it, as a page to take a picture of.
 * The blocks have the cut corners of the Eixample.
 */

const CELLS = 26;
/**
 * Blocks are 22 units narrower than this pitch and start 11 in, so every multiple of it is the
 * middle line of a street.
 */
const CELL = 133;
const BLOCK = 111;
const SIZE = CELLS * CELL;

/** Streets from the middle of the city: [to the upper right, to the lower right]. */
const WAYS = {
  up: [-2, 2, 0, 2, 0, 0, 1, 0, 1, -2, 2, -2, 2, -4],
  across: [-4, -3, -2, -3, -2, -1, 1, -1, 1, 1, 4, 1, 4, 2],
};

/**
 * Runs clockwise from the top edge. The side includes both cuts: 111 with cuts of 20 leaves
 * straight edges of 71.
 */
const octagon = (x, y, side, cut) => {
  const edge = side - 2 * cut;
  return `M${x + cut} ${y}h${edge}l${cut} ${cut}v${edge}l${-cut} ${cut}h${-edge}l${-cut} ${-cut}v${-edge}z`;
};

function buildings() {
  // The fixed seed gives the same city on each run. One more or one fewer call of random(), or
  // another order, changes everything drawn after it.
  let seed = 11;
  const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647;
  let [blocks, windows] = ['', ''];
  for (let row = 0; row < CELLS; row++) {
    for (let column = 0; column < CELLS; column++) {
      const [x, y] = [row * CELL + 11, column * CELL + 11];
      const opacity = (0.7 + random() * 0.5).toFixed(2);
      // The smaller octagon lies in the same path as the block, and the group's evenodd rule turns
      // it into a hole.
      const yard = random() < 0.8 ? octagon(x + 32, y + 32, BLOCK - 64, 8) : '';
      blocks += `<path opacity="${opacity}" d="${octagon(x, y, BLOCK, 20)}${yard}"/>`;
      for (let lit = 0; lit < 10; lit++) {
        // Windows keep to the built ring: across falls in 8 to 22 or in 87 to 101, while the yard
        // reaches from 32 to 79. Swapping the two values puts them on the other pair of sides.
        const along = 10 + random() * (BLOCK - 20);
        const across = 8 + random() * 14 + (random() < 0.5 ? 0 : BLOCK - 32);
        const [dx, dy] = random() < 0.5 ? [along, across] : [across, along];
        windows += `<path opacity="${(0.12 + random() * 0.6).toFixed(2)}" d="M${Math.round(x + dx)} ${Math.round(y + dy)}h2v2h-2z"/>`;
      }
    }
  }
  return { blocks, windows };
}

/** A line with round corners. */
function route(points) {
  // The point 16 units from the first point on the way to the second. The two must differ, or the
  // length is zero.
  const toward = ([x, y], [tx, ty]) => {
    const length = Math.hypot(tx - x, ty - y);
    return [x + ((tx - x) * 16) / length, y + ((ty - y) * 16) / length];
  };
  // Inner points become curves from 16 units before to 16 after, with the point itself as control.
  // Legs must therefore be longer than 32; the shortest in WAYS is one cell, 133.
  return points.reduce((path, point, at) => {
    const [before, after] = [points[at - 1], points[at + 1]];
    if (!before) return `M${point}`;
    return after ? `${path}L${toward(point, before)}Q${point} ${toward(point, after)}` : `${path}L${point}`;
  }, '');
}

export function cityAtNight({ sky, ground, block, lamp, way }, { width, height, scale = 1, course = 'up' }) {
  const { blocks, windows } = buildings();
  const streets = Array.from(
    { length: CELLS + 1 },
    (_, at) => `M0 ${at * CELL}H${SIZE}M${at * CELL} 0V${SIZE}`,
  );
  const points = [];
  // Whole steps from the middle land on street lines because CELLS is even: -2 becomes (13 - 2) *
  // 133 = 1463.
  for (let at = 0; at < WAYS[course].length; at += 2)
    points.push([WAYS[course][at], WAYS[course][at + 1]].map((steps) => (CELLS / 2 + steps) * CELL));
  const [[fromX, fromY], [toX, toY]] = [points[0], points.at(-1)];
  const line = route(points);
  const clear = (colour, share) => `color-mix(in srgb, ${colour} ${share}%, transparent)`;
  // The pin stands outside the tilted city to stay upright. The script at the end finds it its
  // place by measuring #goal after the 3D transform, so that id must stay.
  return `<!doctype html>
<style>
  body { background: ${ground}; height: ${height}px; margin: 0; overflow: hidden; position: relative; width: ${width}px;
    perspective: ${1400 * scale}px; perspective-origin: 50% 10% }
  .city { height: ${SIZE}px; left: 50%; margin: ${-SIZE / 2}px; position: absolute; top: 50%;
    transform: rotateX(50deg) rotateZ(-38deg) scale(${scale}); width: ${SIZE}px }
  .haze { background: linear-gradient(${sky}, ${clear(sky, 80)} 12%, transparent 46%),
    radial-gradient(ellipse 75% 75% at 50% 50%, transparent 45%, ${clear(ground, 75)}); inset: 0; position: absolute }
  .pin { filter: drop-shadow(0 4px 10px ${clear(way, 50)}); position: absolute; transform: translate(-50%, -100%) }
</style>
<svg class="city" viewBox="0 0 ${SIZE} ${SIZE}">
  <filter id="glow" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="10"/></filter>
  <path d="${streets.join('')}" stroke="${lamp}" stroke-width="16" opacity=".09"/>
  <path d="${streets.join('')}" stroke="${lamp}" stroke-width="3" stroke-dasharray=".1 26.5" stroke-linecap="round" opacity=".5"/>
  <g fill="${block}" fill-rule="evenodd">${blocks}</g>
  <g fill="${lamp}">${windows}</g>
  <g fill="none" stroke="${way}" stroke-linecap="round">
    <path d="${line}" stroke-width="30" opacity=".4" filter="url(#glow)"/><path d="${line}" stroke-width="8"/>
  </g>
  <g fill="${way}">
    <circle cx="${fromX}" cy="${fromY}" r="44" opacity=".18"/><circle cx="${fromX}" cy="${fromY}" r="17"/>
    <circle id="goal" cx="${toX}" cy="${toY}" r="9"/>
  </g>
  <circle cx="${fromX}" cy="${fromY}" r="8" fill="${ground}"/>
</svg>
<div class="haze"></div>
<svg class="pin" width="${56 * scale}" viewBox="0 0 28 34">
  <path fill="${way}" d="M14 33S2 21 2 13a12 12 0 0 1 24 0c0 8-12 20-12 20z"/><circle cx="14" cy="13" r="4.6" fill="${ground}"/>
</svg>
<script>
  const { x, y, width, height } = document.querySelector('#goal').getBoundingClientRect();
  Object.assign(document.querySelector('.pin').style, { left: x + width / 2 + 'px', top: y + height / 2 + 'px' });
</script>`;
}
