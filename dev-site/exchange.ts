import type { IncomingMessage, ServerResponse } from 'node:http';
import type { SiteState } from './state';

/** A request with its answer. */
export interface Exchange {
  request: IncomingMessage;
  answer: ServerResponse;
  state: SiteState;
  url: URL;
  /** The path within the site. */
  path: string;
  /** The site's address, as the caller has used it. */
  root: string;
}

export type Script = (exchange: Exchange) => Promise<void> | void;

/** @param notices What comes before and after the JSON. */
export function sendJson(answer: ServerResponse, value: unknown, notices = ['', '']): void {
  send(answer, 'application/json', notices.join(JSON.stringify(value ?? null)));
}

export function sendPage(answer: ServerResponse, page: string): void {
  send(answer, 'text/html; charset=utf-8', page);
}

function send(answer: ServerResponse, type: string, text: string): void {
  answer.writeHead(200, { 'Content-Type': type }).end(text);
}
