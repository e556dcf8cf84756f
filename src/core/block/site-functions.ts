/** A block as a site lists it. */
export interface CoreBlockRecord {
  instanceid: number;
  /** Its type, which is the key of its handler. */
  name: string;
  region?: string;
  visible?: boolean;
  /** The contents that the site itself would show. */
  contents?: {
    title?: string;
    /** HTML. */
    content?: string;
    footer?: string;
  };
  /** The site sends each value as JSON. The block's component converts them to an object with decoded values. */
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
