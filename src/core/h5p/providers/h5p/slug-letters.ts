/** Replacements for letters that can't be used in an address. Sites use the same table. */
const REPLACEMENTS: Record<string, string> = {
  a: 'ăąœåäáàâãǎǻ',
  ae: 'æǽ',
  c: 'çćĉċč',
  d: 'ďđ',
  e: 'éèêëēĕėęě',
  es: 'ß',
  f: 'ƒ',
  g: 'ĝğġģ',
  h: 'ĥħ',
  i: 'íìîïĩīĭįıǐ',
  ij: 'ĳ',
  j: 'ĵ',
  k: 'ķ',
  l: 'ĺļľŀł',
  n: 'ñńņňŉ',
  o: 'öóôōŏőơǒ',
  oe: 'øǿ',
  r: 'ŕŗř',
  s: 'śŝşšſ',
  t: 'ţťŧ',
  u: 'úüùûũūŭůűųưǔǖǘǚǜ',
  w: 'ŵ',
  y: 'ýÿāŷ',
  z: 'źżž',
};

export const LETTERS = new Map(
  Object.entries(REPLACEMENTS).flatMap(([replacement, letters]) =>
    Array.from(letters, letter => [letter, replacement] as const),
  ),
);
