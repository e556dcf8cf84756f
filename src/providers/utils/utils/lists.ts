export interface CoreMenuItem<T = number> {
  label: string;
  value: T;
}

/** Keeps the first of the entries that are equal as text, or have an equal value under the key. */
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

/** Choices from a list in one text, numbered from 1, after a default choice where one is given. */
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
 * Gives the root items of a list in which parents stand before their children; every item gets its `children`. What is
 * nested deeper than allowed moves up to the last allowed level.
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

    // Loosely, since sites send ids as numbers or as texts.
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
