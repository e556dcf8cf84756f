import type { IncomingMessage } from 'node:http';

export interface UploadedFile {
  filename: string;
  type: string;
  content: Buffer;
}

/** Servers drop all fields of a form after these, unless their owner has raised the limit. */
const MOST_FIELDS = 1000;

interface Form {
  fields: Record<string, any>;
  files: Record<string, UploadedFile>;
}

export async function readBody(request: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) {
    chunks.push(chunk as Buffer);
  }

  return Buffer.concat(chunks);
}

export async function readForm(request: IncomingMessage): Promise<Form> {
  const body = await readBody(request);
  const boundary = /boundary="?([^";]+)/.exec(request.headers['content-type'] ?? '')?.[1];

  return boundary
    ? readParts(body, boundary)
    : { fields: nestFields([...new URLSearchParams(body.toString())].slice(0, MOST_FIELDS)), files: {} };
}

/** Turns `requests[0][methodname]=x` into lists and records. */
export function nestFields(entries: Iterable<[string, string]>): Record<string, any> {
  const fields: Record<string, any> = {};
  for (const [name, value] of entries) {
    const keys = name.split(/[[\]]+/).filter(key => key);
    let target = fields;
    keys.forEach((key, i) => {
      if (i === keys.length - 1) {
        target[key] = value;
      } else {
        target = target[key] ??= /^\d+$/.test(keys[i + 1]) ? [] : {};
      }
    });
  }

  return fields;
}

function readParts(body: Buffer, boundary: string): Form {
  const entries: [string, string][] = [];
  const files: Record<string, UploadedFile> = {};
  const marker = Buffer.from(`--${boundary}`);
  let start = body.indexOf(marker);
  while (start >= 0) {
    const end = body.indexOf(marker, start + marker.length);
    if (end < 0) {
      break;
    }
    const part = body.subarray(start + marker.length + 2, end - 2);
    const split = part.indexOf('\r\n\r\n');
    const head = part.subarray(0, split).toString();
    const content = part.subarray(split + 4);
    const name = /name="([^"]*)"/.exec(head)?.[1] ?? '';
    const filename = /filename="([^"]*)"/.exec(head)?.[1];
    if (filename === undefined) {
      entries.push([name, content.toString()]);
    } else {
      const type = /content-type:\s*(\S+)/i.exec(head)?.[1] ?? 'application/octet-stream';
      files[name] = { filename: filename.replaceAll('%22', '"'), type, content: Buffer.from(content) };
    }
    start = end;
  }

  return { fields: nestFields(entries), files };
}
