/**
 * The client's own address. It never resolves on a network, and it never changes: what the console keeps on the
 * device belongs to it.
 */
export const ORIGIN = 'https://console.quendra.invalid';

export function isOwnAddress(address: string): boolean {
  try {
    return new URL(address).origin === ORIGIN;
  } catch {
    return false;
  }
}

/** Whether an address may open in a window of its own: web pages and nothing else. */
export function isWebAddress(address: string): boolean {
  try {
    return ['http:', 'https:'].includes(new URL(address).protocol);
  } catch {
    return false;
  }
}

/**
 * The content policy of every response: everything from the client, at its address `own`, and from web hosts on their
 * standard ports, connections to any port. A host that the configuration names with a port of its own is added.
 */
export function contentPolicy(
  dev: boolean,
  configuredAddresses: (string | undefined)[] = [],
  own = ORIGIN,
): string {
  const tools = dev ? "devtools://* 'unsafe-eval' " : '';
  const sockets = dev ? "'unsafe-inline' 'unsafe-eval'" : "'unsafe-eval'";
  const hosts = hostsWithPort(configuredAddresses).map((host) => ` ${host}`);
  return (
    `default-src ${own} 'unsafe-inline' ${tools}http://* 'unsafe-eval' https://* 'unsafe-eval' ` +
    `ws://*:* ${sockets} wss://*:* ${sockets} data:${hosts.join('')}; ` +
    `connect-src ${own} http://*:* https://*:* ws://*:* wss://*:* data:`
  );
}

function hostsWithPort(addresses: (string | undefined)[]): string[] {
  const hosts = addresses
    .filter((address) => address !== undefined && isWebAddress(address))
    .map((address) => new URL(address!))
    .filter((address) => address.port)
    .map((address) => address.origin);
  return [...new Set(hosts)];
}
