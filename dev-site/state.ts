import { randomBytes } from 'node:crypto';
import type { CoreSitePublicConfig } from '../src/providers/site-functions';
import { COURSES, SchoolCourse, SchoolUser, USERS } from './school';
import type { UploadedFile } from './forms';

/** How the site misbehaves. Every field can be set while it runs. */
export interface Controls {
  /** The site says that it is under maintenance. */
  maintenance: boolean;
  /** Milliseconds before every answer. */
  delay: number;
  /** Requests are taken and never answered. */
  silent: boolean;
  /** How many of the next calls are told that the site is too busy. */
  busy: number;
  /** Functions whose next call takes effect, but whose answer gets lost on its way. */
  loseAnswerOf: string[];
  /** Functions that are refused, with the error code of the refusal. */
  refuse: Record<string, string>;
  /** Functions that the site doesn't have. */
  without: string[];
  /** Settings that replace those of the public configuration. */
  config: Partial<CoreSitePublicConfig>;
  /** Bytes a second that files are sent with; 0 for no limit. */
  fileSpeed: number;
  /** Bytes after which the line drops in the middle of a file; 0 for never. */
  cutFilesAfter: number;
  /** Raised to make every file of the site a newer one. */
  fileRevision: number;
}

const GOOD_CONTROLS: Controls = {
  maintenance: false,
  delay: 0,
  silent: false,
  busy: 0,
  loseAnswerOf: [],
  refuse: {},
  without: [],
  config: {},
  fileSpeed: 0,
  cutFilesAfter: 0,
  fileRevision: 1,
};

export interface Session {
  userId: number;
  token: string;
  privateToken: string;
}

/** Everything that the running site knows. */
export class SiteState {
  controls = structuredClone(GOOD_CONTROLS);
  users: SchoolUser[] = structuredClone(USERS);
  courses: SchoolCourse[] = structuredClone(COURSES);
  sessions: Session[] = [];
  drafts = new Map<number, UploadedFile[]>();
  /** The functions called, in their order. */
  calls: string[] = [];
  private lastId = 1000;

  reset(): void {
    this.controls = structuredClone(GOOD_CONTROLS);
    this.users = structuredClone(USERS);
    this.courses = structuredClone(COURSES);
    this.sessions = [];
    this.drafts.clear();
    this.calls = [];
  }

  control(controls: Partial<Controls>): void {
    Object.assign(this.controls, controls);
  }

  /** A user has one token until it is taken away. */
  openSession({ id: userId }: SchoolUser): Session {
    const known = this.sessions.find(session => session.userId === userId);
    const session = known ?? { userId, token: newKey(), privateToken: newKey() + newKey() };
    if (!known) {
      this.sessions.push(session);
    }

    return session;
  }

  /** Ends the sessions of one user, or of all. */
  expireTokens(username?: string): void {
    const user = this.users.find(one => one.username === username);
    this.sessions = username ? this.sessions.filter(({ userId }) => userId !== user?.id) : [];
  }

  userOfToken(token: string | undefined): SchoolUser | undefined {
    const session = this.sessions.find(one => one.token === token);

    return session && this.users.find(({ id }) => id === session.userId);
  }

  newId(): number {
    return ++this.lastId;
  }
}

function newKey(): string {
  return randomBytes(16).toString('hex');
}
