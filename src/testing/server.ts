import type { ControlAnswer, ControlRequest } from '../../dev-site/controls';

/** A development site that one test has for itself. Its users are those of the school in `dev-site/school`. */
export class TestServer {
  /** Whether the last site that was told so is silent, or speaks again. */
  static isSilent = false;

  readonly url = `${location.origin}/site/${crypto.randomUUID()}`;

  /** Makes the site misbehave, and tells what it has seen. */
  async control(request: ControlRequest = {}): Promise<ControlAnswer> {
    TestServer.isSilent = request.silent ?? TestServer.isSilent;
    const answer = await fetch(`${this.url}/dev/control`, { method: 'POST', body: JSON.stringify(request) });

    return answer.json();
  }
}
