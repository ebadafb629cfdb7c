import type { IncomingMessage, ServerResponse } from 'node:http';
import { gzipSync } from 'node:zlib';
import type { Query } from '../engine/action.ts';

const MOST = 30 * 1024 * 1024;
/** Bytes that fit into one packet of the line: compressed they come no sooner. */
const ONE_PACKET = 1_400;

export async function readBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > MOST) throw new Error('The body is too large');
    chunks.push(chunk);
  }
  const text = Buffer.concat(chunks).toString('utf8');
  if (!text) return null;
  try {
    return JSON.parse(text) as unknown;
  } catch {
    return text;
  }
}

/** Parameters are split before they are decoded, since their values are written unencoded. */
export function readQuery(url: string): Query {
  const query: Record<string, string> = Object.create(null) as Record<string, string>;
  const start = url.indexOf('?');
  if (start < 0) return query;
  for (const part of url.slice(start + 1).split('&')) {
    const equals = part.indexOf('=');
    const name = decode(equals < 0 ? part : part.slice(0, equals));
    if (name) query[name] = equals < 0 ? '' : decode(part.slice(equals + 1));
  }
  return query;
}

export const pathOf = (url: string) => decode(url.split('?', 1)[0]);

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Whether it is worth sending compressed, and the one who asks can read that. */
export const goesCompressed = ({ headers }: IncomingMessage, size: number) =>
  size > ONE_PACKET && /\bgzip\b/.test(String(headers['accept-encoding']));

/** A text is a document, such as the legal conditions, and goes out as it is. */
export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  if (response.destroyed) return;
  const isDocument = typeof body === 'string';
  const text = isDocument ? body : JSON.stringify(body ?? null);
  const isCompressed = goesCompressed(response.req, text.length);
  response.writeHead(status, {
    'Content-Type': `${isDocument ? 'text/html' : 'application/json'}; charset=utf-8`,
    'Cache-Control': 'no-store',
    ...(isCompressed && { 'Content-Encoding': 'gzip' }),
  });
  response.end(isCompressed ? gzipSync(text) : text);
}
