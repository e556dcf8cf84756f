/** The estimated size of several files. */
export interface CoreFileSizeSum {
  /** Total bytes of the files whose size is known. */
  size: number;
  /** Whether the size of every file is known. */
  total: boolean;
}

export function sumFileSizes(files: { filesize?: number }[]): CoreFileSizeSum {
  // Some sites send numbers as strings.
  const sizes = files.map(({ filesize }) => parseFloat(String(filesize)));

  return {
    size: sizes.reduce((sum, size) => sum + (size || 0), 0),
    total: !sizes.some(Number.isNaN),
  };
}

/** The first name that two of the files share. */
export function findRepeatedName(
  files: { filename?: string; name?: string }[] | undefined,
): string | undefined {
  const names = (files ?? []).map(file => file.filename || file.name);

  return names.find((name, index) => names.indexOf(name) < index);
}
