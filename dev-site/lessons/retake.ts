export interface SchoolRetake {
  cmid: number;
  userId: number;
  /** From 0 on. */
  number: number;
  /** Unix seconds. */
  timeStart: number;
  timeSeen: number;
  /** 0 while it isn't over. */
  timeFinish: number;
  attempts: SchoolPageAttempt[];
}

/** An answer to a question, or a button that was pressed on another page. */
export interface SchoolPageAttempt {
  id: number;
  pageId: number;
  isQuestion: boolean;
  isCorrect: boolean;
  answerId: number;
  newPageId: number;
  /** Exactly what was sent. */
  fields: Record<string, string>;
  /** With markup: what the lesson says to it. */
  response: string;
  time: number;
}
