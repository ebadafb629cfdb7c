/*
 * Turns strings of HTML and SVG into image files under assets. Builders such as cityAtNight,
 * flight and wallpaper return whole pages, draw photographs a page in Chromium, and save writes
 * the bytes. The pictures are made one after another in a single shared browser, which is closed
 * at the end. The icon file comes together last of its kind, since ico needs the finished PNGs to
 * work out where each one starts.
 */
import { chromium } from '@playwright/test';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { cityAtNight } from './city.mjs';

/**
 * node scripts/art/pictures.mjs
 * Draws the pictures of every theme folder and the application's icon and splash. A new theme is one more palette.
 */

const assets = join(import.meta.dirname, '../../assets');

/**
 * Each key is also the folder below assets/themes. The palettes need all six colours, because a
 * missing one would end up as the word "undefined" in the markup.
 */
const THEMES = {
  'light/default': {
    sky: '#1a2233',
    ground: '#0b0e15',
    block: '#1a202d',
    lamp: '#ffcf8f',
    way: '#ffce00',
    ink: '#222428',
  },
  'light/ocean': {
    sky: '#123a66',
    ground: '#071a30',
    block: '#0f2c4f',
    lamp: '#cfe3ff',
    way: '#3dc2ff',
    ink: '#222428',
  },
  'dark/default': {
    sky: '#141417',
    ground: '#060607',
    block: '#151518',
    lamp: '#ffcf8f',
    way: '#ffce00',
    ink: '#f4f5f8',
  },
  'dark/silver': {
    sky: '#222327',
    ground: '#0b0b0d',
    block: '#1f2024',
    lamp: '#ffffff',
    way: '#dedede',
    ink: '#f4f5f8',
  },
};

/**
 * Fills the viewport with a square drawing, so one string serves any picture size. Shapes inherit
 * no fill and have to name their own.
 */
const svg = (box, content) =>
  `<!doctype html><style>body{margin:0}svg{display:block;height:100vh;width:100vw}</style>
  <svg viewBox="0 0 ${box} ${box}" fill="none" stroke-linecap="round" stroke-linejoin="round">${content}</svg>`;

/**
 * Drawn with the nose up in a box of 96, so a turn of 90 degrees points it to the right.
 */
const PLANE =
  'M48 8c5 0 7 8 7 16v14l29 18v8l-29-9v17l9 7v6l-16-5-16 5v-6l9-7V55l-29 9v-8l29-18V24c0-8 2-16 7-16z';
/**
 * Turns clockwise from nose up: 58 climbs to the right, 112 sinks. Scaling by .84 pulls the middle
 * from 48 to about 40, and the shift of 8 brings it back; the line below is the ground.
 */
const flight = ({ ink }, turn) =>
  svg(
    96,
    `<g transform="translate(8 0) scale(.84) rotate(${turn} 48 46)"><path fill="${ink}" d="${PLANE}"/></g>
    <path stroke="${ink}" stroke-width="5" d="M14 88h68"/>`,
  );

/**
 * The lower arc of the shoulders has the disc's own radius of 48, so it follows the rim.
 */
const avatar = ({ block, way }) =>
  svg(
    96,
    `<circle cx="48" cy="48" r="48" fill="${block}"/><g fill="${way}"><circle cx="48" cy="37" r="16"/>
    <path d="M18 83a30 26 0 0 1 60 0 48 48 0 0 1-60 0z"/></g>`,
  );

/**
 * The wider stroke in mark uses this colour to cut a gap of 4.5 units on both sides of the tail,
 * so mark has to lie on a ground of the same colour, as in icon and splash.
 */
const NIGHT = '#11151d';
/** A roundabout and the taxi's way out of it: the first letter of the name. */
const mark = `<circle cx="47" cy="47" r="24" stroke="#ffce00" stroke-width="10"/>
  <path d="M52 52l21 21" stroke="${NIGHT}" stroke-width="19"/>
  <path d="M52 52l21 21" stroke="#ffce00" stroke-width="10"/>`;
const icon = svg(96, `<rect x="4" y="4" width="88" height="88" rx="21" fill="${NIGHT}"/>${mark}`);
/**
 * The ring's centre at 47 moves by 53 to 100, the middle of the box.
 */
const splash = svg(
  200,
  `<rect width="200" height="200" fill="${NIGHT}"/><g transform="translate(53 30)">${mark}</g>
  <text x="100" y="160" fill="#fff" font-family="Inter, sans-serif" font-size="21" font-weight="650" text-anchor="middle">Quendra</text>`,
);

/** Wallpaper of the chats: the trade's own things, scattered and faint. */
function wallpaper(ground, ink) {
  // Each name is an SVG in assets/icon that must exist already; reading a missing one ends the
  // run.
  const things = [
    'taxi-solicitud3',
    'recogida',
    'reserva',
    'calle',
    'conductor',
    'chatbubbles',
    'parada-taxi',
  ];
  // Six rows and columns, 66 pixels apart, fill the 396 pixels that the calls below ask for. Odd
  // rows shift by half a step.
  const places = Array.from({ length: 36 }, (_, at) => {
    const [row, column] = [Math.floor(at / 6), at % 6];
    const x = column * 66 + (row % 2) * 33 + 5;
    // Steps of 3 through seven icons keep neighbours different: the first row starts 0, 3, 6, 2
    // and the second starts at 5.
    const icon = readFileSync(join(assets, `icon/${things[(at * 3 + row) % things.length]}.svg`), 'utf8');
    return `<i style="left:${x}px;top:${row * 66 + 12}px;rotate:${((at * 47) % 60) - 30}deg">${icon}</i>`;
  });
  return `<!doctype html><style>body{background:${ground};color:${ink};margin:0;overflow:hidden}
    i{height:24px;position:absolute;width:24px}</style>${places.join('')}`;
}

const authenticator = svg(
  96,
  `<circle cx="48" cy="48" r="46" fill="#1d4ed8"/><g stroke="#fff" stroke-width="7"><path d="M48 20l22 8v18c0 15-9 24-22 30-13-6-22-15-22-30V28z"/>
  <path d="M38 48l8 8 13-16"/></g>`,
);

const phoneWithPlace = svg(
  200,
  `<rect x="58" y="8" width="84" height="184" rx="16" fill="#f4f5f8" stroke="#222428" stroke-width="6"/>
  <g stroke="#cfd4dc" stroke-width="7"><path d="M62 70l76-30M62 130l76-30M88 12l32 176"/></g>
  <circle cx="100" cy="112" r="30" fill="#3880ff" opacity=".2"/>
  <path d="M100 112s-20-21-20-36a20 20 0 0 1 40 0c0 15-20 36-20 36z" fill="#3880ff"/><circle cx="100" cy="76" r="7" fill="#fff"/>`,
);

/** The icon in several sizes, each a PNG, behind one table of contents. */
function ico(pictures) {
  // Six bytes of header and 16 for each picture: four sizes make 70, where the first PNG begins.
  // Fields not written below stay zero from alloc.
  const table = Buffer.alloc(6 + 16 * pictures.length);
  table.writeUInt16LE(1, 2);
  table.writeUInt16LE(pictures.length, 4);
  let offset = table.length;
  pictures.forEach(({ size, data }, at) => {
    const entry = 6 + 16 * at;
    // One byte can't hold 256; the format reads 0 as that size.
    table.writeUInt8(size % 256, entry);
    table.writeUInt8(size % 256, entry + 1);
    table.writeUInt16LE(1, entry + 4);
    table.writeUInt16LE(32, entry + 6);
    table.writeUInt32LE(data.length, entry + 8);
    table.writeUInt32LE(offset, entry + 12);
    offset += data.length;
  });
  // The data must follow in the order of the entries, since the offsets were added up that way.
  return Buffer.concat([table, ...pictures.map(({ data }) => data)]);
}

const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium' });

async function draw(html, width, height = width, type = 'png') {
  const page = await browser.newPage({ viewport: { width, height } });
  await page.setContent(html);
  // Playwright refuses a quality for PNG. Leaving out the white background keeps the corners
  // around the icon and the avatar transparent.
  const picture = await page.screenshot(
    type === 'jpeg' ? { type, quality: 72 } : { type, omitBackground: true },
  );
  await page.close();
  return picture;
}

function save(path, data) {
  const file = join(assets, path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, data);
}

for (const [theme, colours] of Object.entries(THEMES)) {
  const folder = `themes/${theme}`;
  // The size is given twice, here for the page and below for the viewport, and both must agree or
  // the picture is cropped or padded.
  const home = cityAtNight(colours, { width: 1600, height: 640, course: 'across' });
  save(`${folder}/home/header.jpg`, await draw(home, 1600, 640, 'jpeg'));
  const login = cityAtNight(colours, { width: 1200, height: 1200 });
  save(`${folder}/login/header.jpg`, await draw(login, 1200, 1200, 'jpeg'));
  save(`${folder}/perfil/avatar-perfil.png`, await draw(avatar(colours), 192));
  save(`${folder}/info-vuelos/arrival.png`, await draw(flight(colours, 112), 96));
  save(`${folder}/info-vuelos/departure.png`, await draw(flight(colours, 58), 96));
}
save('appIcon.png', await draw(icon, 512));
const sizes = [];
// Each size is drawn afresh from the vectors instead of being scaled down.
for (const size of [16, 32, 48, 256]) sizes.push({ size, data: await draw(icon, size) });
save('appIcon.ico', ico(sizes));
save('splash.png', await draw(splash, 400));
save('image/whatsapp.png', await draw(wallpaper('#f2efe7', '#e3ddcd'), 396));
save('image/whatsapp-dark.png', await draw(wallpaper('#101214', '#1c2023'), 396));
save('image/googleAuthentificator.png', await draw(authenticator, 96));
save('image/background-permissions.png', await draw(phoneWithPlace, 400));
// An open browser would keep the process from ending.
await browser.close();
