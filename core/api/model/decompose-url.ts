/**
 * Splits an address with one pattern joined from four pieces, whose order matters. `decomposeUrl`
 * then divides the path into directory, file name and extension, and leaves out empty parts.
 */
const SCHEME = /(?:(?<protocol>[a-z][a-z\d+.-]*):)?/;
const USER = /(?:(?<username>[^:@/?#\n]*)(?::(?<password>[^@/?#\n]*))?@)?/;
const HOST = /(?<hostname>\[[^\]\n]*\]|[^:/?#\n]*)(?::(?<port>\d+))?/;
const PATH_QUERY_HASH = /(?<pathname>[^?#\n]*)(?:\?(?<query>[^#\n]*))?(?:#(?<hash>.*)|$)/;
const URL_PARTS = new RegExp(
  `^${SCHEME.source}(?://${USER.source}${HOST.source})?${PATH_QUERY_HASH.source}`,
  'i',
);

type UrlParts = Partial<
  Record<
    | 'protocol'
    | 'username'
    | 'password'
    | 'hostname'
    | 'port'
    | 'pathname'
    | 'dirname'
    | 'filename'
    | 'extension'
    | 'query'
    | 'hash',
    string
  >
>;

/** The parts of an address, whole or not: "host/a" has a host, "/a" has none. */
export function decomposeUrl(text: string): UrlParts | null {
  const parts: UrlParts | undefined = URL_PARTS.exec(text)?.groups;
  if (!parts) return null;
  let { hostname, pathname } = parts;
  // Without `//` the pattern takes the host for a path: "host/a" becomes "host" and "/a", and
  // "host" alone gets the path "/".
  if (!parts.protocol && !hostname && pathname && !pathname.startsWith('/')) {
    const end = pathname.includes('/') ? pathname.indexOf('/') : pathname.length;
    [hostname, pathname] = [pathname.slice(0, end), pathname.slice(end) || '/'];
  }
  const [, dirname, filename] = /^(?:(.*)\/)?(.*)$/.exec(pathname ?? '') ?? [];
  // Something must stand before the dot: ".env" has no extension, "a.tar.gz" has "gz".
  const extension = /.\.([^.]+)$/.exec(filename)?.[1];
  const all = { ...parts, hostname, pathname, dirname: dirname === '' ? '/' : dirname, filename, extension };
  return Object.fromEntries(Object.entries(all).filter(([, part]) => part));
}
