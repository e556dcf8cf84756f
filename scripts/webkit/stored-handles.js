// Simulates synchronous file handles in workers whose files the app reads too: they are in WebKit's own storage.
let stored = Promise.resolve();
const send = self.postMessage.bind(self);
// Send an answer only after the files are stored.
self.postMessage = message => void stored.then(() => send(message));

FileSystemFileHandle.prototype.createSyncAccessHandle = async function () {
  const parts = [await this.getFile()];
  const cut = size => parts.splice(0, Infinity, new Blob(parts).slice(0, size));

  return {
    truncate: cut,
    write(source, { at = 0 } = {}) {
      // The app only appends to files.
      cut(at);
      parts.push(source.slice(0));

      return source.byteLength;
    },
    close: () => (stored = Promise.allSettled([stored, store(this, new Blob(parts))])),
  };
};

async function store(file, content) {
  await content.stream().pipeTo(await file.createWritable());
}
