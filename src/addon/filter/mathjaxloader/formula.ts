/** The worker gets a list of these. It returns the HTML for each, or undefined if it stays a text. */
export interface Formula {
  tex: string;
  /** Whether it is shown as a separate block. */
  isDisplay: boolean;
}
