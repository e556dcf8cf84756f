export interface CoreMenuItem<T = number> {
  label: string;
  value: T;
}

/** Removes duplicates: entries that are equal as strings, or have an equal value under the key. The first one is kept. */
export function uniqueArray<T>(list: T[], key?: string): T[] {
  const seen = new Set<string>();

  return list.filter(entry => {
    const text = String(key ? (entry as any)[key] : entry);

    return !seen.has(text) && seen.add(text);
  });
}

export function filterByRegexp(list: string[] | undefined, pattern: RegExp): string[] {
  return (list ?? []).filter(text => text.search(pattern) >= 0);
}

export function indexOfRegexp(list: string[] | undefined, pattern: RegExp): number {
  return (list ?? []).findIndex(text => text.search(pattern) >= 0);
}

/** The options in a text such as "a, b, c", numbered from 1, after a default option if one is given. */
export function makeMenuFromList(
  list: string,
  defaultLabel?: string,
  separator = ',',
  defaultValue?: number,
): CoreMenuItem[] {
  const items = list.split(separator).map((label, index) => ({ label: label.trim(), value: index + 1 }));

  return defaultLabel ? [{ label: defaultLabel, value: defaultValue || 0 }, ...items] : items;
}

/**
 * Converts a list in which parents come before their children to a tree. Returns its root items; every item gets its
 * `children`. Items that are nested too deep move up to the last allowed level.
 */
export function formatTree<T = any>(
  list: any[],
  parentFieldName = 'parent',
  idFieldName = 'id',
  rootParentId: any = 0,
  maxDepth = 5,
): T[] {
  const nodes = new Map<string, { item: any; depth: number }>();
  const roots: T[] = [];

  for (const item of list) {
    const node = { item, depth: NaN };
    const parentId = item[parentFieldName];
    item.children = [];
    nodes.set(String(item[idFieldName]), node);

    // `==`, since sites send ids as numbers or as strings.
    if (parentId == rootParentId) {
      roots.push(item);
      node.depth = 1;
      continue;
    }

    const parent = nodes.get(String(parentId));
    if (parent && parent.depth !== maxDepth) {
      parent.item.children.push(item);
      node.depth = parent.depth + 1;
      continue;
    }

    const grandparentId = parent?.item[parentFieldName];
    const grandparent = grandparentId ? nodes.get(String(grandparentId)) : undefined;
    if (grandparent) {
      grandparent.item.children.push(item);
      item[parentFieldName] = grandparentId;
      node.depth = maxDepth;
    }
  }

  return roots;
}
