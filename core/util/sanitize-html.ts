import DOMPurify from 'dompurify';

const purifier = DOMPurify(window);

// A text keeps to its place: nothing of it may lie over the console.
purifier.addHook('afterSanitizeAttributes', (node) => {
  const { style } = node as Partial<HTMLElement>;
  if (style?.position) style.removeProperty('position');
});

/**
 * Help and legal texts of the back-end: formatting, images, diagram texts and permission marks stay; scripts, event
 * attributes, script links, style sheets for the whole page and forms go.
 */
export function sanitizeHtml(html: unknown): string {
  return purifier.sanitize(String(html ?? ''), {
    ADD_ATTR: ['haspermission', 'target'],
    FORBID_TAGS: ['style', 'form', 'input', 'textarea', 'select', 'button'],
    FORBID_ATTR: ['action', 'formaction'],
  });
}
