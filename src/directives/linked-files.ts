const addresses = new WeakMap<Element, string | undefined>();

/**
 * Tells where the file behind a link can be had. The address may hold its reader's key, so it doesn't stand in the page,
 * from which people copy.
 */
export function setLinkedFile(link: Element, address: string | undefined): void {
  addresses.set(link, address);
}

export function getLinkedFile(link: Element): string | undefined {
  return addresses.get(link);
}
