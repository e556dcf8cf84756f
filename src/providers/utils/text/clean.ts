import DOMPurify from 'dompurify';

/** Keeps harmless markup and links: no scripts, no handlers, no script addresses. */
export function cleanHtml(html: string): string {
  // Links into apps have schemes of their own; script and data addresses stay out all the same.
  return DOMPurify.sanitize(html, { ALLOW_UNKNOWN_PROTOCOLS: true, ADD_ATTR: ['target'] });
}
