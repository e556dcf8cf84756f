/** A comment, a tag with its attributes, or a value that is filled in: there the signs have no other meaning. */
const NO_TEXT = /<!--[\s\S]*?-->|<\/?[a-z](?:"[^"]*"|'[^']*'|[^'">])*>|\{\{[\s\S]*?\}\}/;
const SIGN = /[@}]/;

/** What stands in a template on purpose. */
const BLOCK = /@(?:(?:if|for|switch)\s*\(|defer\s*[({]|let\s+\w+\s*=)/;

/**
 * Templates that are older than blocks such as `@if` may have "@" and "}" in their texts, as in an address of
 * e-mail. Gives the template with these signs escaped, and nothing when it has blocks.
 */
export function escapeBlockSigns(template: string): string | undefined {
  const pattern = new RegExp(`${NO_TEXT.source}|${SIGN.source}`, 'gi');

  return BLOCK.test(template)
    ? undefined
    : template.replace(pattern, part =>
        SIGN.test(part) && part.length === 1 ? `&#${part.charCodeAt(0)};` : part,
      );
}
