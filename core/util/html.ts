import DOMPurify from 'dompurify';

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

/** Text from outside, fit to stand inside an alert, a toast or a map label. */
export function escapeHtml(text: unknown): string {
  return String(text ?? '').replace(/[&<>"']/g, (character) => ENTITIES[character]);
}

/**
 * Help and legal texts of the back-end: formatting, images, diagram texts and permission marks stay;
 * scripts, event attributes and script links go.
 */
export function sanitizeHtml(html: unknown): string {
  return DOMPurify.sanitize(String(html ?? ''), { ADD_ATTR: ['haspermission', 'target'] });
}
