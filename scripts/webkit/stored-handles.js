// Stands in for fast file handles in workers whose files the app reads too: those of WebKit's own storage.
let stored = Promise.resolve();
const send = self.postMessage.bind(self);
// Answer only when the files are there.
self.postMessage = message => void stored.then(() => send(message));

FileSystemFileHandle.prototype.createSyncAccessHandle = async function () {
  const parts = [await this.getFile()];
  const cut = size => parts.splice(0, Infinity, new Blob(parts).slice(0, size));

  return {
    truncate: cut,
    write(source, { at = 0 } = {}) {
      // The app only writes behind what is there.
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
