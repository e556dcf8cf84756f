export interface SchoolRetake {
  cmid: number;
  userId: number;
  /** Counted from 0. */
  number: number;
  /** Unix seconds. */
  timeStart: number;
  timeSeen: number;
  /** 0 while the retake is open. */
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
  /** Exactly the fields that were sent. */
  fields: Record<string, string>;
  /** HTML: the feedback of the lesson. */
  response: string;
  time: number;
}
