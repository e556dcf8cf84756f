/** A block as a site lists it. */
export interface CoreBlockRecord {
  instanceid: number;
  /** Its type: the key of its handler. */
  name: string;
  region?: string;
  visible?: boolean;
  /** What the site itself would show. */
  contents?: {
    title?: string;
    /** HTML. */
    content?: string;
    footer?: string;
  };
  /** Each value is JSON. */
  configs?: { name: string; value: string; type: string }[];
}

export interface CoreBlocksAnswer {
  blocks?: CoreBlockRecord[];
}
