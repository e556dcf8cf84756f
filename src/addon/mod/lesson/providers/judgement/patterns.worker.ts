import type { PatternTrial } from './pattern-trial';

// Tries patterns on a text, and says which one it begins with: one that takes for ever keeps only the worker busy.

self.addEventListener('message', ({ data: { text, patterns } }: MessageEvent<PatternTrial>) => {
  patterns.forEach((pattern, index) => {
    self.postMessage(index);
    text.replace(pattern, '');
  });
  self.postMessage(patterns.length);
});
