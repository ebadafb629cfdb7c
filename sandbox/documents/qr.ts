/*
 * Draws the modules of a QR code as squares of grey pixels and wraps them by hand into the three
 * chunks a PNG needs.
 */
import { crc32, deflateSync } from 'node:zlib';
import { encode } from 'uqr';

const SCALE = 6;

/** The text as a QR code: a PNG in base64. */
export function qrPicture(text: string): string {
  const { data, size } = encode(text, { border: 2 });
  const width = size * SCALE;
  // Each line has one byte more than its pixels: the leading 0 says that it is unfiltered. A size
  // of 25 gives 150 pixels and 151 bytes.
  const lines = Buffer.alloc(width * (width + 1));
  for (let y = 0; y < width; y++)
    for (let x = 0; x < width; x++) {
      const isDark = data[Math.floor(y / SCALE)][Math.floor(x / SCALE)];
      lines[y * (width + 1) + 1 + x] = isDark ? 0 : 255;
    }
  const head = Buffer.alloc(13);
  head.writeUInt32BE(width, 0);
  head.writeUInt32BE(width, 4);
  // Eight bits of grey.
  head[8] = 8;
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  const parts = [chunk('IHDR', head), chunk('IDAT', deflateSync(lines)), chunk('IEND', Buffer.alloc(0))];
  return Buffer.concat([signature, ...parts]).toString('base64');
}

function chunk(name: string, data: Buffer): Buffer {
  // The checksum covers name and data, but the length counts the data alone.
  const body = Buffer.concat([Buffer.from(name, 'latin1'), data]);
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)];
  length.writeUInt32BE(data.length);
  sum.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, sum]);
}
