/**
 * The message to the worker that checks patterns. Before each pattern, the worker posts its index, and at the end the
 * number of patterns.
 */
export interface PatternTrial {
  text: string;
  patterns: readonly RegExp[];
}
