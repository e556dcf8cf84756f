import type { SchoolUser } from './school/people';
import { serveSite } from './server';
import { SiteState } from './state';

export { answerTests } from './server';
export type { Controls } from './controls';

export interface DevSite {
  port: number;
  /** The accounts for trying the site; their passwords are their user names. */
  users: SchoolUser[];
  /** The site's data, and its `controls`. */
  state: SiteState;
  stop(): Promise<void>;
}

/** Starts a small Orvane site. Nothing is stored: every start begins with the same school. */
export async function startDevSite({ port = 0 }: { port?: number } = {}): Promise<DevSite> {
  const state = new SiteState();
  const { server, port: actualPort } = await serveSite(state, port);

  return {
    port: actualPort,
    users: state.users.filter(({ note }) => note),
    state,
    stop: () =>
      new Promise(resolve => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
