/** These functions run in pages, each on its own: they may use nothing from outside themselves. */

/**
 * Refuses every way out of the client before it is taken: links, scripts, mail. Only the link of a number to call or
 * write to is handed to the system; the page stays.
 */
export function stayInClient(origin: string) {
  const isOwn = (address: string | URL | undefined) => {
    try {
      const { origin: where, protocol } = new URL(address || location.href, location.href);
      // Data addresses can only be downloaded: browsers never go there.
      return where === origin || protocol === 'data:';
    } catch {
      return false;
    }
  };
  let pressedNumber = '';
  const ways = (window as unknown as { navigation?: EventTarget }).navigation;
  ways?.addEventListener('navigate', (event) => {
    const { destination, navigationType } = event as unknown as {
      destination: { url: string };
      navigationType: string;
    };
    if (navigationType === 'reload') document.documentElement.dataset['reloading'] = String(Date.now());
    if (!isOwn(destination.url) && destination.url !== pressedNumber) event.preventDefault();
  });

  // Without a size of its own a second window would come with a browser's tabs and address bar.
  const openWindow = window.open.bind(window);
  const likeThis = () => `popup,width=${outerWidth},height=${outerHeight}`;
  window.open = (address, name, features) =>
    isOwn(address) ? openWindow(address, name, features || likeThis()) : null;
  for (const kind of ['click', 'auxclick'] as const) {
    document.addEventListener(
      kind,
      (event) => {
        const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
        if (!link?.href || isOwn(link.href)) return;
        if (/^(tel|sms):/i.test(link.href)) pressedNumber = link.href;
        else event.preventDefault();
      },
      true,
    );
  }
}

/** Whether the page was just about to load anew, and not to close. */
export const wasReloading = `Date.now() - Number(document.documentElement.dataset['reloading'] ?? 0) < 1000`;

/** Opens an address in a plain window over the middle of this one. */
export function openCentred(address: string, width: number, height: number) {
  const left = Math.round(screenX + (outerWidth - width) / 2);
  const top = Math.round(screenY + (outerHeight - height) / 2);
  const place = `width=${width},height=${height},left=${left},top=${top}`;
  window.open(address, '_blank', `noopener,popup,${place}`);
}

/** Draws the count over the page's icon, which is the window's, and puts it into the title. */
export async function showBadge(count: number) {
  const text = count > 99 ? '99+' : String(count);
  const title = document.title.replace(/^\(\d+\+?\) /, '');
  document.title = count ? `(${text}) ${title}` : title;

  const link =
    document.querySelector<HTMLLinkElement>('link[rel~="icon"]') ??
    document.head.appendChild(Object.assign(document.createElement('link'), { rel: 'icon' }));
  const plain = (link.dataset['plain'] ??= link.href);
  link.dataset['count'] = text;
  if (!count) {
    link.href = plain || 'data:,';
    return;
  }
  const canvas = Object.assign(document.createElement('canvas'), { width: 64, height: 64 });
  const pen = canvas.getContext('2d')!;
  if (plain) {
    const icon = new Image();
    // Not decode(): a minimised window, which needs its badge most, would wait until it is seen again.
    const loaded = new Promise((resolve) => {
      icon.onload = () => resolve(true);
      icon.onerror = () => resolve(false);
    });
    icon.src = plain;
    if (await loaded) pen.drawImage(icon, 0, 0, 64, 64);
    if (link.dataset['count'] !== text) return;
  }
  pen.fillStyle = '#d3302f';
  pen.beginPath();
  pen.arc(42, 42, 22, 0, 2 * Math.PI);
  pen.fill();
  pen.fillStyle = '#fff';
  pen.font = `bold ${text.length > 2 ? 20 : 28}px sans-serif`;
  pen.textAlign = 'center';
  pen.textBaseline = 'middle';
  pen.fillText(text, 42, 43);
  link.href = canvas.toDataURL();
}

/** Raises a notice and answers whether it was clicked. */
export function raiseNotice(title: string, body: string): Promise<boolean> {
  // A notice that nothing refers to may be collected before anyone clicks it.
  const keep = ((window as unknown as { notices?: Set<Notification> }).notices ??= new Set());
  return new Promise((resolve, reject) => {
    const notice = new Notification(title, { body });
    keep.add(notice);
    const end = (clicked: boolean) => {
      keep.delete(notice);
      resolve(clicked);
    };
    notice.onclick = () => {
      end(true);
      notice.close();
    };
    notice.onclose = () => end(false);
    notice.onerror = () => reject(new Error('The system shows no notices.'));
  });
}

/** Fills a small window with a message and one button. */
export function showText(title: string, message: string, detail: string) {
  document.title = title;
  const style = document.createElement('style');
  style.textContent = `
    :root { color-scheme: light dark; font: 15px system-ui; }
    body { margin: 0; padding: 24px; display: grid; align-content: start; gap: 12px; }
    h1 { font-size: 17px; margin: 0; } p { margin: 0; opacity: .75; }
    button { justify-self: end; min-width: 96px; padding: 8px 16px; font: inherit; }`;
  const line = (tag: string, text: string) =>
    Object.assign(document.createElement(tag), { textContent: text });
  const button = line('button', 'OK');
  button.onclick = () => window.close();
  document.head.append(style);
  document.body.replaceChildren(line('h1', message), line('p', detail), button);
  button.focus();
}
