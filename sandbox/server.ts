import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { answerFile } from './http/files.ts';
import { answerFlights } from './http/flights.ts';
import { answerGateway } from './http/gateway.ts';
import { answerMaps } from './http/maps.ts';
import { sendJson } from './http/messages.ts';
import { OPERATION_KEY } from './http/operations.ts';
import { answerApi } from './http/router.ts';
import { Sandbox, type SampleOptions } from './sandbox.ts';

export interface SandboxOptions extends SampleOptions {
  /** Where to begin looking for a free port; 0 takes any. */
  port?: number;
  /** Folder of the built client, served beside the API. */
  appDir?: string;
  /** Seconds lived in each second. Time stands still unless this is given. */
  pace?: number;
  host?: string;
  /** Refuses what the contract doesn't have, as consoles need it. Tests of the stand-in itself speak in fewer words. */
  strict?: boolean;
}

export interface RunningSandbox {
  port: number;
  url: string;
  /** What answers, for who runs it in the same process. */
  sandbox: Sandbox;
  close(): Promise<void>;
}

/** Starts the back-end's stand-in: REST under `/api`, the channel, steering for tests, and the client. */
export async function startSandbox(options: SandboxOptions = {}): Promise<RunningSandbox> {
  const { port = 4300, appDir, pace = 0, host = '127.0.0.1', strict = false, ...sample } = options;
  const sandbox = await Sandbox.create(sample);
  sandbox.isStrict = strict;
  const server = createServer((request, response) => {
    answer(sandbox, appDir, request, response).catch((error: unknown) => {
      console.error(error);
      response.destroy();
    });
  });
  // Time that is lived at once takes longer than a connection is kept by default.
  server.keepAliveTimeout = 60_000;
  const open = new Set<Socket>();
  server.on('connection', (socket) => {
    open.add(socket);
    socket.on('close', () => open.delete(socket));
  });
  sandbox.attach(server);
  const taken = await listen(server, port, host);
  sandbox.clock.pace = pace;
  return {
    port: taken,
    sandbox,
    url: `http://${host === '0.0.0.0' || host === '::' ? 'localhost' : host}:${taken}`,
    close: async () => {
      const closed = new Promise<void>((resolve) => server.close(() => resolve()));
      sandbox.clock.pace = 0;
      void sandbox.channel.close();
      for (const socket of open) socket.destroy();
      await closed;
    },
  };
}

async function answer(
  sandbox: Sandbox,
  appDir: string | undefined,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const url = request.url ?? '/';
  if (request.method === 'GET' && (answerGateway(sandbox, url, response) || answerFlights(url, response)))
    return;
  if (url.startsWith('/api/')) {
    allowOtherOrigins(request, response);
    if (request.method === 'OPTIONS') response.writeHead(204).end();
    else await answerApi(sandbox, request, response);
  } else if (url.startsWith('/sandbox/')) await sandbox.steering.answer(request, response);
  else {
    const forMaps = answerMaps(url);
    if (forMaps) {
      allowOtherOrigins(request, response);
      sendJson(response, 200, forMaps);
    } else await answerFile(request, response, appDir);
  }
}

/** The desktop window's page has an origin of its own and sends credentials, so the origin is named exactly. */
function allowOtherOrigins({ headers }: IncomingMessage, response: ServerResponse): void {
  if (!headers.origin) return;
  response.setHeader('Access-Control-Allow-Origin', headers.origin);
  response.setHeader('Vary', 'Origin');
  response.setHeader('Access-Control-Allow-Credentials', 'true');
  response.setHeader('Access-Control-Allow-Headers', `Authorization, Content-Type, ${OPERATION_KEY}`);
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE');
  response.setHeader('Access-Control-Allow-Private-Network', 'true');
  response.setHeader('Access-Control-Expose-Headers', 'Date');
  response.setHeader('Access-Control-Max-Age', '600');
}

/** A taken port moves on to the next. */
function listen(server: Server, port: number, host: string): Promise<number> {
  return new Promise((resolve, reject) => {
    const attempt = (candidate: number) => {
      const failed = (error: NodeJS.ErrnoException) => {
        if (error.code === 'EADDRINUSE' && candidate < port + 100) attempt(candidate + 1);
        else reject(error);
      };
      server.once('error', failed);
      server.listen(candidate, host, () => {
        server.removeListener('error', failed);
        resolve((server.address() as AddressInfo).port);
      });
    };
    attempt(port);
  });
}
