import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { createServer, request } from 'node:http';
import { join } from 'node:path';
import { pipeline } from 'node:stream';

/**
 * What the browser can reach: the servers on this machine, unless `isOffline` is set, and the files of `file-handles.js`.
 */
export async function startNetwork(folder) {
  const files = join(folder, 'files');
  await mkdir(files, { recursive: true });
  const network = createServer((incoming, answer) => {
    const url = new URL(incoming.url);
    if (url.host === 'files.invalid') {
      void keepFile(join(files, url.pathname), incoming, answer);
    } else if (network.isOffline) {
      incoming.socket.destroy();
    } else {
      const { method, headers } = incoming;
      const onward = request(url, { method, headers }, reply => {
        answer.writeHead(reply.statusCode, reply.headers);
        pipeline(reply, answer, () => {});
      });
      onward.on('error', () => incoming.socket.destroy());
      answer.on('close', () => onward.destroy());
      incoming.pipe(onward);
    }
  });
  network.on('connect', (_request, socket) => socket.destroy());
  await new Promise(resolve => network.listen(0, '127.0.0.1', resolve));

  return network;
}

async function keepFile(path, incoming, answer) {
  answer.setHeader('Access-Control-Allow-Origin', '*');
  if (incoming.method === 'GET') {
    answer.end(await readFile(path).catch(() => ''));
  } else {
    await writeFile(path, await incoming.toArray().then(Buffer.concat));
    answer.end();
  }
}
