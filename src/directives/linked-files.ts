const addresses = new WeakMap<Element, string | undefined>();

/**
 * Sets the address of the file behind a link. The address may contain the user's access key, so it isn't written to the
 * page, from which users copy.
 */
export function setLinkedFile(link: Element, address: string | undefined): void {
  addresses.set(link, address);
}

export function getLinkedFile(link: Element): string | undefined {
  return addresses.get(link);
}
