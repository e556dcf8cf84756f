/** The text of a failure, wherever the site, the app or the device put it. */
export function getErrorMessageFromError(error: any): string | undefined {
  if (typeof error === 'string') {
    return error;
  }

  return error?.message || error?.error || error?.content || error?.body || undefined;
}

/** One paragraph for each text or failure that says something. */
export function buildSeveralParagraphsMessage(items: any[]): string {
  return buildMessage(items.map(getErrorMessageFromError));
}

export function buildMessage(texts: (string | null | undefined)[]): string {
  return texts
    .filter(text => text)
    .map(text => `<p>${text}</p>`)
    .join('');
}
