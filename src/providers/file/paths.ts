export interface CoreFilePathParts {
  /** The part before the last "/"; empty if there is none. */
  directory: string;
  name: string;
}

export function splitPath(path: string): CoreFilePathParts {
  const slash = path.lastIndexOf('/');

  return { directory: path.slice(0, Math.max(slash, 0)), name: path.slice(slash + 1) };
}

/** Separates the folders at the beginning that two paths have in common. The last name of a path isn't a folder. */
export function splitCommonFolder(from: string, to: string): { folder: string; from: string; to: string } {
  const source = from.split('/');
  const target = to.split('/');
  let count = 0;
  while (count < Math.min(source.length, target.length) - 1 && source[count] === target[count]) {
    count++;
  }

  return {
    folder: source.slice(0, count).join('/'),
    from: source.slice(count).join('/'),
    to: target.slice(count).join('/'),
  };
}

/** Adds a number to the stem until the name is free, ignoring case. */
export function findFreeName(stem: string, suffix: string, taken: string[]): string {
  const names = new Set(taken.map(name => name.toLowerCase()));
  let name = stem + suffix;
  for (let count = 1; names.has(name.toLowerCase()); count++) {
    name = `${stem}(${count})${suffix}`;
  }

  return name;
}
