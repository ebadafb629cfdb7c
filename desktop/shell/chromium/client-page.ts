import { isOwnAddress } from '../../policy';
import { pageScript } from '../../page-script';
import type { Bridge, Client, Connection } from '../shell';
import type { DevtoolsSession } from './devtools-pipe';
import { stayInClient, wasReloading } from './page-functions';

interface PausedRequest {
  requestId: string;
  request: { url: string };
  frameId: string;
  resourceType: string;
  responseErrorReason?: string;
  responseStatusCode?: number;
  responseHeaders?: Header[];
}

interface Header {
  name: string;
  value: string;
}

interface ExecutionContext {
  id: number;
  origin: string;
  auxData?: { frameId?: string; isDefault?: boolean };
}

const SEND = 'quendraSend';
const RECEIVE = 'quendraReceive';
const POLICY = 'Content-Security-Policy';

/** The client's own question about anything unsaved. A page that isn't the client's has none. */
export const MAY_LEAVE = 'Promise.resolve(globalThis.mayLeave?.() ?? true)';

/** Turns an empty page of the browser into the client's: its files, its rules and its bridge. */
export class ClientPage {
  /** The page's own world in the main frame; nothing else is heard by the bridge. */
  private world?: { id: number; connection: Connection };

  constructor(
    private readonly client: Client,
    private readonly bridge: Bridge,
    private readonly page: DevtoolsSession,
    private readonly mainFrame: string,
  ) {
    page.on('Fetch.requestPaused', (request: PausedRequest) => {
      const { requestId } = request;
      this.answer(request)
        .catch(() => page.call('Fetch.failRequest', { requestId, errorReason: 'Failed' }))
        // A request that the page has given up meanwhile can't be answered any more.
        .catch(() => undefined);
    });
    page.on('Runtime.executionContextCreated', ({ context }: { context: ExecutionContext }) =>
      this.meet(context),
    );
    page.on('Runtime.bindingCalled', (call: { executionContextId: number; payload: string }) => {
      if (call.executionContextId === this.world?.id) this.world.connection.receive(call.payload);
    });
    page.on('Page.javascriptDialogOpening', ({ type }: { type: string }) => {
      if (type === 'beforeunload') this.askToLeave().catch(() => undefined);
    });
    if (!client.dev) {
      // Whatever a page logs is kept for the developer tools, with all that hangs on it, unless discarded.
      for (const entry of ['Runtime.consoleAPICalled', 'Runtime.exceptionThrown']) {
        page.on(entry, () => void page.call('Runtime.discardConsoleEntries').catch(() => undefined));
      }
    }
    page.on('Inspector.targetCrashed', () => void page.call('Page.reload'));
  }

  async load(address: string, userAgent: string) {
    const { page, client, bridge } = this;
    const source = `if (window === window.top && location.origin === ${JSON.stringify(client.origin)}) {
      ${bridge.pageScript(SEND, RECEIVE)};
      ${pageScript(stayInClient, client.origin)};
    }`;
    await Promise.all([
      page.call('Fetch.enable', {
        patterns: [
          { urlPattern: `${client.origin}/*` },
          { urlPattern: '*', resourceType: 'Document' },
          { urlPattern: '*', requestStage: 'Response' },
        ],
      }),
      page.call('Page.enable'),
      page.call('Runtime.enable'),
      page.call('Emulation.setUserAgentOverride', { userAgent }),
      page.call('Runtime.addBinding', { name: SEND }),
      page.call('Page.addScriptToEvaluateOnNewDocument', { source }),
    ]);
    const arrived = new Promise<void>((resolve) => {
      let isClient = false;
      page.on('Page.frameNavigated', ({ frame }: { frame: { url: string } }) => {
        isClient ||= isOwnAddress(frame.url);
      });
      page.on('Page.domContentEventFired', () => isClient && resolve());
    });
    // Replaced, so that nobody goes "back" to the empty page.
    await page.evaluate(`location.replace(${JSON.stringify(address)})`);
    await arrived;
  }

  /** The window's cross leads through the client's own question, as every other way out does. */
  private async askToLeave() {
    const { page } = this;
    await page.call('Page.handleJavaScriptDialog', { accept: false });
    const isReload = await page.evaluate<boolean>(wasReloading);
    if (await page.evaluate<boolean>(MAY_LEAVE)) await page.call(isReload ? 'Page.reload' : 'Page.close');
  }

  private async answer(paused: PausedRequest) {
    const { requestId, request, frameId, resourceType } = paused;
    const hasResponse = paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined;
    if (hasResponse) return this.passOn(paused);
    if (isOwnAddress(request.url)) return this.serve(paused);
    if (resourceType === 'Document' && frameId === this.mainFrame) {
      // "Aborted" leaves the page as it is, where any other reason shows the browser's error page.
      return this.page.call('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    }
    return this.page.call('Fetch.continueRequest', { requestId });
  }

  private async serve({ requestId, request, frameId, resourceType }: PausedRequest) {
    const { status, type, body } = await this.client.serve(request.url);
    const responseHeaders = [
      { name: 'Content-Type', value: type },
      { name: 'Cache-Control', value: 'no-store' },
      { name: POLICY, value: this.client.contentPolicy },
    ];
    if (resourceType === 'Document' && frameId !== this.mainFrame) {
      responseHeaders.push({ name: 'Permissions-Policy', value: 'microphone=()' });
    }
    return this.page.call('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders,
      body: body.toString('base64'),
    });
  }

  private passOn({ requestId, responseStatusCode = 0, responseHeaders = [] }: PausedRequest) {
    if (responseStatusCode < 200 || (responseStatusCode >= 300 && responseStatusCode < 400)) {
      return this.page.call('Fetch.continueRequest', { requestId });
    }
    const others = responseHeaders.filter(({ name }) => name.toLowerCase() !== POLICY.toLowerCase());
    return this.page.call('Fetch.continueResponse', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: [...others, { name: POLICY, value: this.client.contentPolicy }],
    });
  }

  private meet({ id, origin, auxData }: ExecutionContext) {
    if (!auxData?.isDefault || auxData.frameId !== this.mainFrame || origin !== this.client.origin) return;
    this.world?.connection.end();
    const connection = this.bridge.connect((message) => {
      const text = JSON.stringify(JSON.stringify(message));
      // The page may have been left or reloaded while the answer was on its way.
      this.page.evaluate(`${RECEIVE}(${text})`, id).catch(() => undefined);
    });
    this.world = { id, connection };
  }
}
