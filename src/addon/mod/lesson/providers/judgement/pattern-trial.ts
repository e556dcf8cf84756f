/** What the worker for patterns gets. It answers with the number of each that it begins with, and with their count at the end. */
export interface PatternTrial {
  text: string;
  patterns: readonly RegExp[];
}
