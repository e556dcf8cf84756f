import { md5 as digest } from 'js-md5';

/**
 * The MD5 digest of a text, as 32 lower-case hexadecimal digits. Each 16-bit code unit counts as one byte, not its
 * UTF-8 form: the ids of stored sites, answers and files depend on it.
 */
export function md5(text: string): string {
  const bytes = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i++) {
    bytes[i] = text.charCodeAt(i);
  }

  return digest(bytes);
}
