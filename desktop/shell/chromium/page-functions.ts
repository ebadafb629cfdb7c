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

export type Place = Record<'width' | 'height' | 'left' | 'top', number>;

/** Over the middle of this window. */
export const placeOver = (width: number, height: number): Place => ({
  width,
  height,
  left: Math.round(screenX + (outerWidth - width) / 2),
  top: Math.round(screenY + (outerHeight - height) / 2),
});

/** Opens an address in a plain window: one line with the address, and no tabs. */
export function openPlain(address: string, place: Place) {
  const features = Object.entries(place).map(([name, value]) => `${name}=${value}`);
  window.open(address, '_blank', `noopener,popup,${features.join()}`);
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
export function raiseNotice(title: string, body: string, icon: string): Promise<boolean> {
  // A notice that nothing refers to may be collected before anyone clicks it.
  const keep = ((window as unknown as { notices?: Set<Notification> }).notices ??= new Set());
  return new Promise((resolve, reject) => {
    const notice = new Notification(title, { body, icon });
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

/**
 * Shows a message over the page until its button is pressed. Nobody's keys go to it: they may be typing. With `later` it
 * can be folded to a mark in the window's corner.
 */
export function showText(title: string, message: string, detail: string, later: string): Promise<void> {
  const style = document.createElement('style');
  style.textContent = `
    :host { box-sizing: border-box; width: min(400px, 100vw - 32px); margin: 0; padding: 16px;
      inset: auto 16px calc(16px + var(--calls, 0px)) auto; border: 1px solid var(--line, #8888); border-radius: 10px;
      background: var(--card, Canvas); color: var(--ion-text-color, CanvasText); box-shadow: 0 8px 32px #0005;
      font: 14px/1.4 var(--ion-font-family, system-ui); }
    :host([folded]) { width: auto; padding: 0; border-radius: 14px; inset: auto 4px calc(4px + var(--calls, 0px)) auto; }
    :host([folded]) > :not(.mark), :host(:not([folded])) > .mark { display: none; }
    h1 { margin: 0; font-size: 16px; font-weight: 600; }
    p { margin: 8px 0 12px; }
    div { display: flex; justify-content: end; gap: 8px; }
    button { min-width: 96px; min-height: 32px; border: 0; border-radius: 6px; background: none; color: inherit;
      font: inherit; font-weight: 600; cursor: pointer; }
    .ok { background: var(--ion-color-primary, ButtonFace); color: var(--ion-color-primary-contrast, ButtonText); }
    .mark { display: grid; place-items: center; min-width: 0; width: 26px; min-height: 26px; padding: 0; font-size: 16px; }`;
  const line = (tag: string, text: string, className = '') =>
    Object.assign(document.createElement(tag), { textContent: text, className });
  const button = line('button', 'OK', 'ok');
  const buttons = document.createElement('div');
  const notice = Object.assign(document.createElement('div'), { popover: 'manual', role: 'status' });
  notice.setAttribute('aria-label', title);
  const mark = Object.assign(line('button', '⟳', 'mark'), { title: message });
  mark.setAttribute('aria-label', message);
  mark.onclick = () => notice.removeAttribute('folded');
  if (later) {
    const aside = line('button', later);
    aside.onclick = () => notice.setAttribute('folded', '');
    buttons.append(aside);
  }
  buttons.append(button);
  notice.attachShadow({ mode: 'open' }).append(style, line('h1', message), line('p', detail), buttons, mark);
  document.body.append(notice);
  notice.showPopover();
  return new Promise((resolve) => {
    button.onclick = () => {
      notice.remove();
      resolve();
    };
  });
}
