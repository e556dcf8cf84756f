import { createHash } from 'node:crypto';
import { deflateSync } from 'node:zlib';

export interface SiteFile {
  type: string;
  content: Buffer;
}

/** Makes the file that belongs to a name: the same content every time, another one for each revision. */
export function makeFile(name: string, revision: number): SiteFile {
  const extension = name.split('.').at(-1) ?? '';
  const seed = createHash('md5').update(`${name}${revision}`).digest();

  if (extension === 'png' || /^f\d$/.test(name)) {
    return { type: 'image/png', content: makePicture([seed[0], seed[1], seed[2]]) };
  }
  if (extension === 'html') {
    return {
      type: 'text/html',
      content: Buffer.from(`<!doctype html><title>${revision}</title><p>Revision ${revision}</p>`),
    };
  }
  // "big-5.bin" has five megabytes.
  const megabytes = /^big-(\d+)/.exec(name)?.[1];

  return {
    type: extension === 'txt' ? 'text/plain' : 'application/octet-stream',
    content: megabytes
      ? Buffer.alloc(Number(megabytes) * 1024 * 1024, seed)
      : Buffer.from(`${name}, revision ${revision}\n`),
  };
}

/** A square of one colour. */
function makePicture(colour: number[], size = 96): Buffer {
  const row = Buffer.concat([Buffer.from([0]), Buffer.from(Array(size).fill(colour).flat())]);
  const header = Buffer.alloc(13);
  header.writeUInt32BE(size, 0);
  header.writeUInt32BE(size, 4);
  header.set([8, 2, 0, 0, 0], 8);

  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(Array(size).fill(row)))),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type), data]);
  const length = Buffer.alloc(4);
  const checksum = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  checksum.writeUInt32BE(crc32(body));

  return Buffer.concat([length, body, checksum]);
}

function crc32(data: Buffer): number {
  let crc = ~0;
  for (const byte of data) {
    crc ^= byte;
    for (let bit = 0; bit < 8; bit++) {
      crc = (crc >>> 1) ^ (crc & 1 ? 0xedb88320 : 0);
    }
  }

  return ~crc >>> 0;
}
