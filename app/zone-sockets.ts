import type {} from 'zone.js';

// Libraries listen to their sockets by `on…` properties: without this, what arrives there would be drawn only when
// something else happens on the page.
Zone.__load_patch('sockets', (_global, _zone, api) =>
  api.patchOnProperties(WebSocket.prototype, ['open', 'close', 'error', 'message']),
);
