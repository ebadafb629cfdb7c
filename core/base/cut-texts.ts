/** What ends in an ellipsis has its whole text as a tooltip, wherever it stands and without anybody asking for it. */
export function tellCutTexts(page: Document): void {
  page.addEventListener(
    'pointerover',
    ({ target }) => {
      const element = target as HTMLElement;
      if (element.scrollWidth <= element.clientWidth || element.closest('[title]:not([data-cut])')) return;
      if (getComputedStyle(element).textOverflow !== 'ellipsis') return;
      element.dataset['cut'] = '';
      element.title = element.textContent.trim().replace(/\s+/g, ' ');
    },
    { passive: true },
  );
}
