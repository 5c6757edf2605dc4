/*
 * Sends JSON requests to a running server and hands back the parsed answers, so a test reads the
 * body directly and meets a failure as a thrown error. The verb helpers and `push` all end in
 * `send`, which adds the client's headers. `signIn` and `signUp` start with a client that has no
 * headers, then return a second one carrying the bearer token they obtained.
 */
import { randomUUID } from 'node:crypto';
import type { RunningServer } from './start-server';

/** An answer that was no success. */
class TestHttpError extends Error {
  constructor(
    readonly status: number,
    readonly body: Answer,
    readonly headers: Headers,
  ) {
    // The message quotes only `error`; the whole answer stays in `body` for tests that check more.
    super(`HTTP ${status}: ${body.error}`);
  }
}

// biome-ignore lint/suspicious/noExplicitAny: tests read answers of every form
export type Answer = any;

/** Speaks plain HTTP to the server, for its own tests. */
export class TestClient {
  constructor(
    private readonly url: string,
    readonly headers: Record<string, string> = {},
  ) {}

  get = (path: string) => this.send('GET', path);
  post = (path: string, body: object = {}) => this.send('POST', path, body);
  patch = (path: string, body: object = {}) => this.send('PATCH', path, body);
  put = (path: string, body: object = {}) => this.send('PUT', path, body);
  /**
   * Has no default body, unlike its neighbours: nothing is sent unless the caller passes one.
   */
  delete = (path: string, body?: object) => this.send('DELETE', path, body);

  /** Sends one outbox row and gives its result. */
  async push(operation: object): Promise<Answer> {
    // On a client without this header the id is undefined, and JSON drops it: the server then gets
    // `device: {}`.
    const device = { id: this.headers['X-Device-Id'] };
    return (await this.post('/sync/push', { device, operations: [operation] })).results[0];
  }

  private async send(method: string, path: string, body?: object): Promise<Answer> {
    const headers = { 'Content-Type': 'application/json', ...this.headers };
    const response = await fetch(this.url + path, { method, headers, body: body && JSON.stringify(body) });
    // Parsed before the status is checked because the error carries the body too. An empty answer
    // therefore rejects here, not as a `TestHttpError`.
    const answer = await response.json();
    if (!response.ok) throw new TestHttpError(response.status, answer, response.headers);
    return answer;
  }
}

export async function signIn(
  server: { url: string },
  { phone, passcode }: { phone: string; passcode: string },
  { deviceId, storeId }: { deviceId?: string; storeId?: string } = {},
): Promise<TestClient & { session: Answer }> {
  const session = await new TestClient(server.url).post('/auth/login-passcode', { phone, passcode, storeId });
  const headers = { Authorization: `Bearer ${session.token}`, ...(deviceId && { 'X-Device-Id': deviceId }) };
  // Assigning onto the instance keeps `push` and `send`, which live on the prototype and would be
  // lost in a spread copy.
  return Object.assign(new TestClient(server.url, headers), { session });
}

/** A new account, with neither a passcode nor an outlet. */
export async function signUp(
  server: Pick<RunningServer, 'url' | 'messages'>,
  phone: string,
  firstName: string,
): Promise<TestClient> {
  const client = new TestClient(server.url);
  // The code is read from the newest message once this call returns, so sign-ups on one server
  // must run one after another.
  await client.post('/auth/send-otp', { phone, isDemo: false });
  const { code } = server.messages.at(-1) ?? {};
  const { verification_token } = await client.post('/auth/verify-otp', { phone, code });
  const { token } = await client.post('/auth/register', {
    phone,
    username: `${firstName}1`,
    password: randomUUID(),
    first_name: firstName,
    defer_profile_completion: true,
    otp_verification_token: verification_token,
  });
  return new TestClient(server.url, { Authorization: `Bearer ${token}` });
}
