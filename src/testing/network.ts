import { HttpBackend, HttpErrorResponse, HttpRequest, HttpResponse } from '@angular/common/http';
import { Provider } from '@angular/core';
import { from } from 'rxjs';

/**
 * Simulates the network.
 *
 * @param respond Returns the answer to a request, or throws the HTTP status of an error; 0 is a dropped connection.
 */
export function provideNetwork(respond: (url: string, body: any) => unknown): Provider {
  const answer = async ({ url, body }: HttpRequest<any>): Promise<HttpResponse<unknown>> => {
    try {
      return new HttpResponse({ url, body: await respond(url, body) });
    } catch (status) {
      throw typeof status === 'number' ? new HttpErrorResponse({ url, status }) : status;
    }
  };

  return {
    provide: HttpBackend,
    useValue: { handle: (request: HttpRequest<any>) => from(answer(request)) },
  };
}
