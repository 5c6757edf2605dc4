import type { IncomingMessage } from 'node:http';
import { extname } from 'node:path';
import { type HttpError, unauthorized } from './errors';
import type { Input } from './input';
import { OnceOnly } from './once';

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

/** One request on its way to its handler. */
export interface Call {
  request: IncomingMessage;
  method: Method;
  path: string;
  params: Readonly<Record<string, string>>;
  query: URLSearchParams;
  body: Input;
}

/** What a handler answers is sent as JSON with status 200; undefined is an empty object. */
export type Handler = (call: Call) => unknown;

/** For a call that carries a file or a device's whole outbox. It may say itself when it expects one. */
export interface CallSize {
  large?: true | (() => boolean);
}

interface Route extends CallSize {
  method: Method;
  parts: string[];
  handler: Handler;
}

export class Router {
  private readonly routes: Route[] = [];
  /** What every handler runs inside of. */
  around = (handle: () => unknown): unknown => handle();
  readonly onceOnly = new OnceOnly();
  /** The id of whoever is signed in, or why it is nobody. */
  personIn = (_request: IncomingMessage): string | HttpError =>
    unauthorized('Authentication required.', 'authentication_required');

  get(pattern: string, handler: Handler): void {
    this.add('GET', pattern, handler);
  }
  post(pattern: string, handler: Handler, size?: CallSize): void {
    this.add('POST', pattern, handler, size);
  }
  put(pattern: string, handler: Handler, size?: CallSize): void {
    this.add('PUT', pattern, handler, size);
  }
  patch(pattern: string, handler: Handler): void {
    this.add('PATCH', pattern, handler);
  }
  delete(pattern: string, handler: Handler): void {
    this.add('DELETE', pattern, handler);
  }

  /** Fixed parts win over parameters, whatever the order of registration. */
  find(method: string, path: string): ({ handler: Handler; params: Record<string, string> } & CallSize) | undefined {
    const parts = path.split('/').slice(1).map(decode);
    let best: Route | undefined;
    for (const route of this.routes) {
      if (route.method === method && matches(route.parts, parts) && (!best || isMoreFixed(route, best))) best = route;
    }
    if (!best) return undefined;
    const params: Record<string, string> = {};
    best.parts.forEach((part, index) => {
      if (part.startsWith(':')) params[part.slice(1)] = parts[index] ?? '';
    });
    const { handler, large } = best;
    return { handler: (call) => this.around(() => handler(call)), params, large };
  }

  /** The server listens before it has read its data, and only then has calls. */
  get isStarting(): boolean {
    return this.routes.length === 0;
  }

  /** Whether any call begins like this path. While it starts, all may that isn't the page or named like a file. */
  hasFamily(path: string): boolean {
    if (this.isStarting) return path !== '/' && extname(path) === '';
    const family = path.split('/')[1];
    return this.routes.some((route) => route.parts[0] === family);
  }

  private add(method: Method, pattern: string, handler: Handler, size?: CallSize): void {
    this.routes.push({ ...size, method, parts: pattern.split('/').slice(1), handler });
  }
}

function matches(pattern: string[], parts: string[]): boolean {
  return (
    pattern.length === parts.length &&
    pattern.every((part, index) => (part.startsWith(':') ? parts[index] !== '' : part === parts[index]))
  );
}

function isMoreFixed(a: Route, b: Route): boolean {
  for (let index = 0; index < a.parts.length; index++) {
    const fixedA = !a.parts[index]?.startsWith(':');
    const fixedB = !b.parts[index]?.startsWith(':');
    if (fixedA !== fixedB) return fixedA;
  }
  return false;
}

function decode(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
}
