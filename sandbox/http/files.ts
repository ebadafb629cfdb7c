import { existsSync, statSync } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, normalize, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { deepMerge } from '../../core/util/deep-merge-engine.ts';
import { CONFIGURATION, readConfiguration } from '../../desktop/configuration.ts';
import { contentPolicy } from '../../desktop/policy.ts';
import { FLIGHT_SITE } from './flights.ts';
import { goesCompressed, pathOf, sendJson } from './messages.ts';
import { OPERATION_KEY } from './operations.ts';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
  '.ogg': 'audio/ogg',
  '.wav': 'audio/wav',
  '.txt': 'text/plain; charset=utf-8',
};

/** Pictures, sounds and fonts are compressed already. */
const TEXTS = /\.(html|m?js|css|json|svg|txt)$/;

const SOURCE = join(import.meta.dirname, '../..');

/** The built client, as a web server in front of it would give it out. */
export async function answerFile(
  request: IncomingMessage,
  response: ServerResponse,
  appDir: string | undefined,
): Promise<void> {
  const path = pathOf(request.url ?? '/');
  if (path === '/assets/environment.json') return sendEnvironment(request, response, appDir);
  if (!appDir) return sendJson(response, 404, { message: 'The sandbox runs without the client' });

  const wanted = normalize(join(appDir, path));
  const inside = wanted === normalize(appDir) || wanted.startsWith(normalize(appDir) + sep);
  const isFile = inside && !!statSync(wanted, { throwIfNoEntry: false })?.isFile();
  // Addresses of screens have no file of their own: the entry page finds them.
  if (!isFile && extname(path)) return sendJson(response, 404, { message: `There is no ${path}` });
  const file = isFile ? wanted : join(appDir, 'index.html');
  const policy = await policyFor(originOf(request), appDir);
  // A build that is being written takes files away and brings them back.
  const opened = await open(file).catch(() => undefined);
  if (!opened) return sendJson(response, 503, { message: 'The client is being built' });
  const isHashed = /-[A-Za-z0-9]{8}\.(css|js|woff2)$/.test(file);
  const { size, mtimeMs } = await opened.stat();
  const tag = `W/"${size}-${mtimeMs}"`;
  const isKnown = request.headers['if-none-match'] === tag;
  const compressed =
    !isKnown && TEXTS.test(file) && goesCompressed(request, size)
      ? await compressedOnce(file, mtimeMs, opened)
      : undefined;
  response.writeHead(isKnown ? 304 : 200, {
    'Content-Type': TYPES[extname(file)] ?? 'application/octet-stream',
    // The desktop window's own: what works in a tab works there too.
    'Content-Security-Policy': policy,
    'Cache-Control': isHashed ? 'max-age=31536000, immutable' : 'no-cache',
    Vary: 'Accept-Encoding',
    ETag: tag,
    ...(compressed && { 'Content-Encoding': 'gzip' }),
  });
  if (isKnown) {
    response.end();
    return opened.close();
  }
  if (compressed) return void response.end(compressed);
  // Whoever goes away in the middle of it needs no answer any more.
  await pipeline(opened.createReadStream(), response).catch(() => response.destroy());
}

const kept = new Map<string, { mtimeMs: number; compressed: Promise<Buffer> }>();

/** A built file as it goes over the line, until it is built anew. */
async function compressedOnce(file: string, mtimeMs: number, opened: FileHandle): Promise<Buffer> {
  try {
    const known = kept.get(file);
    if (known?.mtimeMs === mtimeMs) return await known.compressed;
    const compressed = opened.readFile().then((content) => promisify(gzip)(content));
    kept.set(file, { mtimeMs, compressed });
    compressed.catch(() => kept.delete(file));
    return await compressed;
  } finally {
    await opened.close();
  }
}

/** The deployment's record with every address pointing back here, by the name that the browser used. */
async function sendEnvironment(
  request: IncomingMessage,
  response: ServerResponse,
  appDir: string | undefined,
): Promise<void> {
  sendJson(response, 200, await environmentOf(originOf(request), appDir));
}

const originOf = ({ headers }: IncomingMessage) => `http://${headers.host ?? 'localhost'}`;

const policies = new Map<string, Promise<string>>();

function policyFor(origin: string, appDir: string): Promise<string> {
  const known = policies.get(origin);
  if (known) return known;
  const policy = environmentOf(origin, appDir).then(({ google }) =>
    contentPolicy(false, [origin, google.maps.url], origin),
  );
  policies.set(origin, policy);
  policy.catch(() => policies.delete(origin));
  return policy;
}

interface DeploymentRecord extends Record<string, unknown> {
  google: { maps: { url: string; key?: string } };
}

/** What a client's configuration says while it works on this sandbox. */
export async function environmentOf(origin: string, appDir?: string): Promise<DeploymentRecord> {
  return deepMerge(await deploymentRecord(appDir), await addressesOf(origin, appDir));
}

/** The sample fleets have drawn their towns, and everybody sees it. */
const SHOWN = { infrastructures: true, stands: true, business: true, labels: true };

/**
 * The part of it that is the sandbox's own, for a client that brings the rest. With a key of their own, maps stay
 * real.
 */
export async function addressesOf(origin: string, appDir?: string): Promise<object> {
  const { google, flightStatus } = await deploymentRecord(appDir);
  return {
    api: `${origin}/api`,
    ws: { url: origin, urlLocal: origin, path: '/ws/socket.io', local: false },
    google: { maps: { ...(!google.maps.key && { url: `${origin}/maps/library.js` }), zones: SHOWN } },
    requests: { operationKey: OPERATION_KEY },
    flightStatus: flightStatus || `${origin}${FLIGHT_SITE}`,
    developerEmail: 'dev@quendra.test',
  };
}

async function deploymentRecord(appDir?: string): Promise<DeploymentRecord> {
  const isBuilt = appDir && existsSync(join(appDir, CONFIGURATION));
  return (await readConfiguration(isBuilt ? appDir : SOURCE)) as DeploymentRecord;
}
