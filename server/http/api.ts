import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline, Readable } from 'node:stream';
import { createGzip } from 'node:zlib';
import { isRecord } from '../../src/lib/values/guards';
import { badRequest, HttpError } from './errors';
import type { Faults } from './faults';
import { asInput, defuse, type Input } from './input';
import type { Answer } from './once';
import { ownAddress } from './own-address';
import { printError } from './print';
import type { CallSize, Method, Router } from './router';

/** What is read of a body before anybody looks at it: little from strangers, much only where a call needs it. */
const MOST_BYTES = { stranger: 16 * 1024, signedIn: 2 * 1024 * 1024, large: 16 * 1024 * 1024 };

/** What a handler answers in place of JSON: a file. */
export class TextAnswer {
  constructor(
    readonly type: string,
    readonly text: string,
    readonly filename?: string,
  ) {}
}

/** Answers one request of the REST interface. */
export async function answerApi(
  request: IncomingMessage,
  response: ServerResponse,
  { routes, faults }: { routes: Router; faults: Faults },
): Promise<void> {
  allowOtherOrigins(request, response);
  const address = `http://server${request.url}`;
  if (!URL.canParse(address)) throw badRequest('This is no address.');
  const url = new URL(address);
  if (request.method === 'OPTIONS') return void response.writeHead(204).end();
  // Some callers would take "No such call" for final.
  if (routes.isStarting) return sendJson(response, 503, { error: 'The server is starting.', code: 'starting' });

  const fault = faults.take(url.pathname);
  if (fault?.kind === 'no-answer') return void request.socket.destroy();
  if (fault?.kind === 'rate-limited') {
    response.setHeader('Retry-After', String(fault.waitSeconds));
    return sendJson(response, 429, { error: 'Too many requests.', code: 'rate_limited' });
  }
  if (fault?.kind === 'status') return sendJson(response, fault.status, fault.body ?? { error: 'The server failed.' });
  if (fault?.kind === 'not-json') {
    response.writeHead(fault.status ?? 200, { 'Content-Type': 'text/html' });
    return void response.end('<!doctype html><title>Sign in to the network</title>');
  }

  const [status, body, headers] = await carryOut(request, url, routes);
  if (fault?.kind === 'answer-lost') return void request.socket.destroy();
  if (fault?.kind === 'slow') await new Promise((resolve) => setTimeout(resolve, fault.ms));
  for (const [name, value] of Object.entries(headers)) response.setHeader(name, value);
  if (!(body instanceof TextAnswer)) return sendJson(response, status, body);
  if (body.filename) response.setHeader('Content-Disposition', `attachment; filename="${body.filename}"`);
  const file = Buffer.from(body.text);
  response
    .writeHead(status, {
      'Content-Type': `${body.type}; charset=utf-8`,
      'Content-Length': file.length,
      'Cache-Control': 'no-store',
    })
    .end(file);
}

async function carryOut(request: IncomingMessage, url: URL, routes: Router): Promise<Answer> {
  try {
    const found = routes.find(request.method ?? 'GET', url.pathname);
    const person = routes.personIn(request);
    const stranger = typeof person === 'string' ? undefined : person;
    const body = await readBody(request, mostBytes(found, stranger !== undefined)).catch((error) => {
      // A device whose token has run out renews it. That its outbox is too large would have it send less.
      throw error.status === 413 && request.headers.authorization && stranger ? stranger : error;
    });
    const handle = () => answerOf(request, url, found, body);
    if (typeof person !== 'string') return await handle();
    const key = request.headers['idempotency-key'];
    return await routes.onceOnly.answer({ method: request.method, path: url.pathname, person, key }, body, handle);
  } catch (error) {
    return failureOf(request, url, error);
  }
}

async function answerOf(
  request: IncomingMessage,
  url: URL,
  found: ReturnType<Router['find']>,
  body: Input,
): Promise<Answer> {
  const method = request.method ?? 'GET';
  try {
    if (!found) throw new HttpError(404, { error: `No such call: ${method} ${url.pathname}`, code: 'route_not_found' });
    const { handler, params } = found;
    const answer = await handler({
      request,
      method: method as Method,
      path: url.pathname,
      params,
      query: url.searchParams,
      body,
    });
    return [200, answer ?? {}, {}];
  } catch (error) {
    return failureOf(request, url, error);
  }
}

function failureOf(request: IncomingMessage, url: URL, error: unknown): Answer {
  if (error instanceof HttpError) return [error.status, error.body, error.headers];
  printError(`${request.method} ${url.pathname} failed:`, error);
  return [500, { error: 'The server failed to answer this.', code: 'internal_error' }, {}];
}

function mostBytes(call: CallSize = {}, isStranger: boolean): number {
  if (typeof call.large === 'function') return call.large() ? MOST_BYTES.large : MOST_BYTES.stranger;
  if (isStranger) return MOST_BYTES.stranger;
  return call.large ? MOST_BYTES.large : MOST_BYTES.signedIn;
}

async function readBody(request: IncomingMessage, mostBytes: number): Promise<Input> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    size += chunk.length;
    if (size <= mostBytes) chunks.push(chunk);
  }
  if (size > mostBytes) throw new HttpError(413, { error: 'Request entity too large.', code: 'entity_too_large' });
  if (size === 0) return {};
  const body = parseJson(Buffer.concat(chunks));
  defuse(body);
  return asInput(body);
}

function parseJson(bytes: Buffer): unknown {
  try {
    return JSON.parse(bytes.toString('utf8'));
  } catch {
    throw new HttpError(400, { error: 'The request body is not JSON.', code: 'invalid_json' });
  }
}

const HEADERS = { 'Content-Type': 'application/json; charset=utf-8', 'Cache-Control': 'no-store' };
/** A phone on the shop's network would wait for it. */
const WORTH_PACKING = 100_000;
const ROWS_IN_A_PIECE = 1000;
/** Much at a time: each turn of the packing waits for the processor. */
const PACKING = { level: 1, chunkSize: 1024 * 1024 };

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  const takesPacked = /\bgzip\b/.test(String(response.req.headers['accept-encoding']));
  const isLong = takesPacked && hasLongList(body);
  const text = isLong ? '' : withReachablePictures(JSON.stringify(body), response.req);
  if (!isLong && !(takesPacked && text.length > WORTH_PACKING))
    return void response.writeHead(status, HEADERS).end(text);

  response.writeHead(status, { ...HEADERS, 'Content-Encoding': 'gzip' });
  const pieces = Readable.from(isLong ? piecesOf(body, response.req) : [text], { highWaterMark: 1 });
  // Whoever has gone away meanwhile needs no answer.
  pipeline(pieces, createGzip(PACKING), response, () => {});
}

const isLongList = (value: unknown) => Array.isArray(value) && value.length > ROWS_IN_A_PIECE;
const hasLongList = (body: unknown): body is object => isRecord(body) && Object.values(body).some(isLongList);

/**
 * An outlet's snapshot is up to 200 MB of text. As one, it would hold up everybody else's calls for seconds, and a phone has
 * no room for it: a till reads line by line.
 */
function* piecesOf(body: object, request: IncomingMessage): Generator<string> {
  const textOf = (value: unknown) => withReachablePictures(JSON.stringify(value), request);
  let before = '{';
  for (const [name, value] of Object.entries(body)) {
    if (value === undefined) continue;
    before += `${JSON.stringify(name)}:`;
    if (isLongList(value)) {
      before += '[';
      for (let from = 0; from < value.length; from += ROWS_IN_A_PIECE) {
        yield before + textOf(value.slice(from, from + ROWS_IN_A_PIECE)).slice(1, -1);
        before = ',\n';
      }
      yield ']';
    } else yield before + textOf(value);
    before = ',';
  }
  yield '}';
}

const OWN_PICTURE = /http:\/\/(?:localhost|127\.0\.0\.1):(\d+)(?=\/media\/)/g;
const LOOPBACK = /^(localhost|127\.0\.0\.1)(:|$)/;

/**
 * A picture that came from this very machine is kept under a name that means another machine to a phone, and one that
 * came before the proxy told of HTTPS under an address that a released Android package doesn't load.
 */
function withReachablePictures(text: string, request: IncomingMessage): string {
  const { host = '' } = request.headers;
  if (LOOPBACK.test(host) || !/^[\w.:[\]-]+$/.test(host)) return text;
  const own = ownAddress(request);
  return text
    .replace(OWN_PICTURE, (address, port) => (Number(port) === request.socket.localPort ? own : address))
    .replaceAll(`http://${host}/media/`, `${own}/media/`);
}

/** The web application of the development server lives on another port. Nothing here goes by cookies. */
function allowOtherOrigins(request: IncomingMessage, response: ServerResponse): void {
  response.setHeader('Access-Control-Allow-Origin', '*');
  response.setHeader('Access-Control-Expose-Headers', 'Retry-After, Date, Content-Disposition');
  if (request.method !== 'OPTIONS') return;
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST, PUT, PATCH, DELETE');
  response.setHeader('Access-Control-Allow-Headers', request.headers['access-control-request-headers'] ?? '*');
  response.setHeader('Access-Control-Max-Age', '600');
}
