import { escapeHTML } from '@providers/utils/text/escape';
import { decodeHTMLEntities } from '@providers/utils/text/html';

const DEFAULT_TAGS = ['a', 'em', 'strong', 'cite', 'blockquote', 'code', 'ul', 'ol', 'li', 'dl', 'dt', 'dd'];
const STYLEABLE_TAGS = ['span', 'p', 'div', 'h1', 'h2', 'h3', 'td'];
const SCHEMES = ['ftp', 'http', 'https', 'mailto'];

/** A single "<" or ">", a comment or a tag, which may be cut off at the end of the text. */
const PIECE = /<(?=[^a-z!/])|<!--(?:(?!<!--).)*?-->|<[^>]*(?:>|$)|>/gi;

/**
 * Removes all elements from a text that aren't allowed. The result must be identical to that of the sites' own filter,
 * since contents compare their texts with it.
 *
 * @param styles Regular expressions for the whole value of a `style` attribute.
 */
export function filterXss(
  text: string,
  tags: readonly string[] = DEFAULT_TAGS,
  styles: RegExp[] = [],
): string {
  const allowed = new Set(tags);

  return text
    .replace(/&\s*\{[^}]*(?:\}\s*;?|$)/g, '')
    .replaceAll('&', '&amp;')
    .replace(/&amp;(#\d+;|[a-z][a-z\d]*;)/gi, '&$1')
    .replace(/&amp;#x(?=[\da-f]+;)0*((?:[\da-f]{2})+;)/gi, '&#x$1')
    .replace(PIECE, piece => cleanPiece(piece, allowed, styles));
}

function cleanPiece(piece: string, allowed: Set<string>, styles: RegExp[]): string {
  if (piece.length === 1) {
    return escapeHTML(piece);
  }
  if (/^<!--.*-->$/.test(piece)) {
    return allowed.has('!--') ? piece : '';
  }
  const [, end, name, content] = /^<\s*(\/?)\s*([a-z\d-]+)([^>]*)>?$/i.exec(piece) ?? [];
  if (!name || !allowed.has(name.toLowerCase())) {
    return '';
  }
  if (end) {
    return `</${name}>`;
  }
  const closing = /\/\s*$/.exec(content);
  const attributes = filterAttributes(
    closing ? content.slice(0, closing.index) : content,
    STYLEABLE_TAGS.includes(name) ? styles : [],
  );

  return `<${[name, ...attributes].join(' ').replace(/[<>]/g, '')}${closing ? ' /' : ''}>`;
}

/** Parses the attributes of a tag from the start, and removes invalid parts. */
function filterAttributes(text: string, styles: RegExp[]): string[] {
  const attributes: string[] = [];
  const take = (pattern: RegExp): RegExpExecArray | null => {
    const match = pattern.exec(text);
    text = text.slice(match?.[0].length ?? 0);

    return match;
  };

  while (text) {
    const name = take(/^[a-z-]+/i)?.[0].toLowerCase();
    const isUnwanted = !name || name === 'style' || name.startsWith('on');
    if (name && take(/^\s*=\s*/)) {
      const value = take(/^(?:"([^"]*)"|'([^']*)'|([^\s"']+))(?:\s+|$)/);
      if (value && name === 'style' && styles.some(style => style.test(value[1] ?? ''))) {
        attributes.push(`style="${value[1]}"`);
      } else if (value && !isUnwanted) {
        attributes.push(`${name}="${cleanValue(value[1] ?? value[2] ?? value[3])}"`);
      }
      if (value) {
        continue;
      }
    } else if (name && take(/^(?:\s+|$)/)) {
      if (!isUnwanted) {
        attributes.push(name);
      }
      continue;
    }
    take(/^(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|\S)*\s*/);
  }

  return attributes;
}

function cleanValue(value: string): string {
  return escapeHTML(stripDangerousSchemes(decodeHTMLEntities(value)));
}

function stripDangerousSchemes(address: string): string {
  const [start, scheme] = /^([^:/?#]+):/.exec(address) ?? [];

  return start && !SCHEMES.includes(scheme.toLowerCase())
    ? stripDangerousSchemes(address.slice(start.length))
    : address;
}

/**
 * Escapes a text without markup. Packages usually contain escaped text, so existing character references aren't escaped
 * again.
 */
export function escapeOnce(text: string): string {
  return escapeHTML(text).replace(/&amp;(#\d+|#x[\da-f]+|[a-z]\w*);/gi, '&$1;');
}
