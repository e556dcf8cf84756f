import type { ControlAnswer, ControlRequest } from '../../dev-site/controls';

/** A development site that belongs to a single test. Its users are those in `dev-site/school`. */
export class TestServer {
  /** Whether the last site whose `silent` was set is silent now. */
  static isSilent = false;

  readonly url = `${location.origin}/site/${crypto.randomUUID()}`;

  /** Changes how the site behaves, and returns the calls that it has received. */
  async control(request: ControlRequest = {}): Promise<ControlAnswer> {
    TestServer.isSilent = request.silent ?? TestServer.isSilent;
    const answer = await fetch(`${this.url}/dev/control`, { method: 'POST', body: JSON.stringify(request) });

    return answer.json();
  }
}
