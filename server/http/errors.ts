import type { Json } from '../data/rows';

/** A refusal as the application reads it: `error` is the text a person may see, `code` and `reason` are for rules. */
export interface Refusal {
  error: string;
  code?: string;
  reason?: string;
  [detail: string]: Json | undefined;
}

export class HttpError extends Error {
  constructor(
    readonly status: number,
    readonly body: Refusal,
    readonly headers: Record<string, string> = {},
  ) {
    super(body.error);
  }
}

export const unauthorized = (error: string, code: string) => new HttpError(401, { error, code });
export const badRequest = (error: string, more: Omit<Refusal, 'error'> = {}) =>
  new HttpError(400, { error, code: 'invalid_request', ...more });
export const notFound = (error: string) => new HttpError(404, { error, code: 'not_found' });
export const conflict = (error: string, more: Omit<Refusal, 'error'> = {}) => new HttpError(409, { error, ...more });

/** The key of a save that has succeeded comes again with other content. The device learns what was done. */
export const alreadyDone = (answer: Json) =>
  conflict('This was saved already, as it stood before your last change. Look at it before you save more.', {
    code: 'already_done',
    answer,
  });

export const forbidden = (error: string, more: Omit<Refusal, 'error'> = {}) => new HttpError(403, { error, ...more });

export function tooManyRequests(error: string, waitSeconds: number): HttpError {
  return new HttpError(429, { error, code: 'rate_limited' }, { 'Retry-After': String(Math.max(1, waitSeconds)) });
}
