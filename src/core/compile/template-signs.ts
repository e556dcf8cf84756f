/** A comment, a tag with its attributes, or an interpolation: there "@" and "}" have no special meaning. */
const NO_TEXT = /<!--[\s\S]*?-->|<\/?[a-z](?:"[^"]*"|'[^']*'|[^'">])*>|\{\{[\s\S]*?\}\}/;
const SIGN = /[@}]/;

/** The start of a template block. */
const BLOCK = /@(?:(?:if|for|switch)\s*\(|defer\s*[({]|let\s+\w+\s*=)/;

/**
 * Old templates without blocks such as `@if` may contain "@" and "}" as text, for example in an e-mail address. Returns
 * the template with these characters escaped, or undefined if it has blocks.
 */
export function escapeBlockSigns(template: string): string | undefined {
  const pattern = new RegExp(`${NO_TEXT.source}|${SIGN.source}`, 'gi');

  return BLOCK.test(template)
    ? undefined
    : template.replace(pattern, part =>
        SIGN.test(part) && part.length === 1 ? `&#${part.charCodeAt(0)};` : part,
      );
}
