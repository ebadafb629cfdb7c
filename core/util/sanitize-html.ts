import DOMPurify from 'dompurify';

/**
 * Help and legal texts of the back-end: formatting, images, diagram texts and permission marks stay;
 * scripts, event attributes and script links go.
 */
export function sanitizeHtml(html: unknown): string {
  return DOMPurify.sanitize(String(html ?? ''), { ADD_ATTR: ['haspermission', 'target'] });
}
