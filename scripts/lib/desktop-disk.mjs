import { Buffer } from 'node:buffer';
import {
  cp,
  lstat,
  mkdir,
  open,
  readdir,
  rename,
  rm,
  rmdir,
  stat,
  statfs,
  truncate,
  unlink,
} from 'node:fs/promises';
import { join, normalize } from 'node:path';
import { json } from 'node:stream/consumers';

/** A page sends a name and arguments. Bytes are sent as a string with one character for each. */
const operations = {
  async getStatus(path) {
    const status = await stat(path);

    return { isFolder: status.isDirectory(), size: status.size, modified: status.mtimeMs };
  },

  async list(path) {
    const entries = await readdir(path, { withFileTypes: true });

    return entries.map(entry => ({ name: entry.name, isFolder: entry.isDirectory() }));
  },

  async makeFolder(path) {
    await mkdir(path, { recursive: true });
  },

  makeFile: path => useFile(path, 'a', () => undefined),

  read: (path, from, to) =>
    useFile(path, 'r', async file => {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(to - from), 0, to - from, from);

      return buffer.toString('latin1', 0, bytesRead);
    }),

  write: (path, position, data) =>
    useFile(
      path,
      'r+',
      async file => void (await file.write(Buffer.from(data, 'latin1'), 0, null, position)),
    ),

  truncate,
  copy: (from, to) => cp(from, to, { recursive: true }),
  move: rename,

  async remove(path, withContents) {
    if (withContents) {
      await rm(path, { recursive: true });
    } else {
      await ((await lstat(path)).isDirectory() ? rmdir(path) : unlink(path));
    }
  },

  async getFreeSpace(path) {
    const { bavail, bsize } = await statfs(path);

    return bavail * bsize;
  },
};

/** Simulates the disk of a desktop program in a folder. No path can lead out of the folder. */
export function openDisk(folder) {
  return async (name, [path, ...args]) => {
    const place = withinFolder(folder, path);

    return ['copy', 'move'].includes(name)
      ? operations[name](place, withinFolder(folder, args[0]))
      : operations[name](place, ...args);
  };
}

/** Lets the pages of unit tests use such a disk. */
export function answerDisk(folder) {
  const use = openDisk(folder);

  return async (request, response) => {
    const [name, args] = await json(request);
    try {
      response.end(JSON.stringify((await use(name, args)) ?? null));
    } catch (error) {
      response.writeHead(500).end(error.message);
    }
  };
}

function withinFolder(folder, path) {
  return join(folder, normalize(`/${path}`));
}

async function useFile(path, flags, work) {
  const file = await open(path, flags);
  try {
    return await work(file);
  } finally {
    await file.close();
  }
}
