/** Makes text stand as text in the site's HTML. */
export function escape(text: string): string {
  return text.replace(/[&<>"]/g, char => `&#${char.charCodeAt(0)};`);
}
