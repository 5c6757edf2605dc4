import { IncomingMessage, ServerResponse } from 'node:http';
import { Socket } from 'node:net';
import type { Fault } from '../../server/http/faults';
import { answerRequest, type Site } from '../../server/http/http-handler';
import type { Timeline } from './timeline';

/** What becomes of one request. */
export interface Passage {
  /** How long it is on its way, each way. */
  delayMs: number;
  /** The server never hears of it. */
  isLost?: boolean;
  fault?: Fault;
}

export type Fetch = (url: string, init?: RequestInit) => Promise<Response>;

/** The way from a device to the server: its own request handler answers, without a port between. */
export function createFetch(timeline: Timeline, site: Site, plan: (path: string) => Passage): Fetch {
  return (url, init = {}) => {
    const { pathname, search } = new URL(url);
    const passage = plan(pathname);
    return untilAborted(init.signal, async () => {
      await timeline.sleep(passage.delayMs);
      if (passage.isLost) throw connectionFailed();
      if (passage.fault) site.faults.next(pathname, passage.fault);
      const answer = await timeline.standStill(ask(site, pathname + search, init, new Date(timeline.now)));
      await timeline.sleep(passage.delayMs);
      if (!answer) throw connectionFailed();
      return answer;
    });
  };
}

const connectionFailed = () => new TypeError('fetch failed');

/** Whoever gives up no longer hears of the answer; the request goes on. */
function untilAborted<T>(signal: AbortSignal | null | undefined, work: () => Promise<T>): Promise<T> {
  if (!signal) return work();
  return new Promise((resolve, reject) => {
    signal.throwIfAborted();
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    work().then(resolve, reject);
  });
}

/** Null when the server ended the connection without an answer. */
function ask(site: Site, path: string, init: RequestInit, now: Date): Promise<Response | null> {
  const request = new IncomingMessage(new Socket());
  request.method = init.method ?? 'GET';
  request.url = path;
  request.headers = Object.fromEntries(new Headers(init.headers));
  if (typeof init.body === 'string') request.push(init.body);
  request.push(null);
  request.complete = true;
  return new Promise((resolve) => {
    request.socket.once('close', () => resolve(null));
    answerRequest(request, new Answer(request, now, resolve), site);
  });
}

class Answer extends ServerResponse {
  constructor(
    request: IncomingMessage,
    private readonly now: Date,
    private readonly send: (answer: Response) => void,
  ) {
    super(request);
  }

  override end(body?: unknown): this {
    const headers = new Headers({ date: this.now.toUTCString() });
    for (const [name, value] of Object.entries(this.getHeaders())) headers.set(name, String(value));
    this.send(new Response(typeof body === 'string' ? body : null, { status: this.statusCode, headers }));
    return this;
  }
}
