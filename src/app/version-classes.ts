const PREFIX = 'version-';

/** Adds CSS classes for the release of the current site: "3.8" adds version-3, version-3-8 and version-3-8-0. */
export function addVersionClass(release: string): void {
  const [major, minor, patch] = release.split('.');
  const parts = [major, minor || '0', patch || '0'];

  document.body.classList.add(...parts.map((_part, index) => PREFIX + parts.slice(0, index + 1).join('-')));
}

export function removeVersionClass(): void {
  const classes = [...document.body.classList].filter(name => name.startsWith(PREFIX));
  document.body.classList.remove(...classes);
}
