/** The message of an error, from whichever property the site, the app or the device uses. */
export function getErrorMessageFromError(error: any): string | undefined {
  if (typeof error === 'string') {
    return error;
  }

  return error?.message || error?.error || error?.content || error?.body || undefined;
}

/** One paragraph for each text or error that has a message. */
export function buildSeveralParagraphsMessage(items: any[]): string {
  return buildMessage(items.map(getErrorMessageFromError));
}

export function buildMessage(texts: (string | null | undefined)[]): string {
  return texts
    .filter(text => text)
    .map(text => `<p>${text}</p>`)
    .join('');
}
