const RATE = 8000;

/** A WAV file with a tone that fades away. */
export function makeTone(hertz: number, seconds = 3): Buffer {
  const samples = Buffer.from(
    Array.from({ length: RATE * seconds }, (_, i) => {
      const volume = 100 * (1 - i / RATE / seconds);

      return 128 + Math.round(volume * Math.sin((2 * Math.PI * hertz * i) / RATE));
    }),
  );
  const header = Buffer.alloc(44);
  header.write('RIFF', 0);
  header.writeUInt32LE(36 + samples.length, 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(16, 16);
  // PCM with one channel and one byte for each sample.
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(RATE, 24);
  header.writeUInt32LE(RATE, 28);
  header.writeUInt16LE(1, 32);
  header.writeUInt16LE(8, 34);
  header.write('data', 36);
  header.writeUInt32LE(samples.length, 40);

  return Buffer.concat([header, samples]);
}
