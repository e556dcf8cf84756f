import type { PatternTrial } from './pattern-trial';

// Runs patterns on a text and posts the index of each before it starts. An endless pattern blocks only this worker.

self.addEventListener('message', ({ data: { text, patterns } }: MessageEvent<PatternTrial>) => {
  patterns.forEach((pattern, index) => {
    self.postMessage(index);
    text.replace(pattern, '');
  });
  self.postMessage(patterns.length);
});
