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
  /** As the site sends them, each value is JSON. The block's component puts them into a map of plain values. */
  configs?: CoreBlockConfig[] | Record<string, CoreBlockConfig>;
}

export interface CoreBlockConfig {
  name: string;
  value: any;
  type?: string;
}

export interface CoreBlocksAnswer {
  blocks?: CoreBlockRecord[];
}
