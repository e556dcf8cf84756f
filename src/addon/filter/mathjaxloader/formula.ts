/** What the worker for formulas gets a list of. It answers with the HTML of each, or with nothing for one that stays a text. */
export interface Formula {
  tex: string;
  /** Whether it stands on lines of its own. */
  isDisplay: boolean;
}
