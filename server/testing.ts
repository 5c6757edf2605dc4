import { openCalls } from './calls';
import { Store } from './data/store';
import { seedDemo } from './demo';
import { seedLarge } from './fixtures/large';
import { seedTiny } from './fixtures/tiny';
import { Router } from './http/router';
import { type RunningServer, startServer } from './start-server';

export { openSecondOutlet, TINY } from './fixtures/tiny';

const MERCHANTS = { tiny: seedTiny, demo: seedDemo, large: seedLarge };

export interface TestServerOptions {
  /** `tiny` (the default) starts at once; `demo` has three months of trade and takes about a second; `large` is for benchmarks. */
  merchant?: keyof typeof MERCHANTS;
  /** How long an access token lives. The application counts one as expired a minute before its end. */
  accessTokenSeconds?: number;
  now?: () => Date;
  /** Also serves the web application from this folder, for browser tests. */
  webFolder?: string;
  /** With the folder and the port of a server that was stopped, the same one comes back. */
  dataFolder?: string;
  port?: number;
}

export type TestServer = RunningServer & Pick<RunningServer['services'], 'store' | 'refusals' | 'release'>;

/** The local server, by itself on a free port and in memory only. Stop it when the test ends. */
export async function startTestServer(options: TestServerOptions = {}): Promise<TestServer> {
  const { merchant = 'tiny', ...rest } = options;
  const server = await startServer({
    port: 0,
    ...rest,
    seed: MERCHANTS[merchant],
  });
  const { store, refusals, release } = server.services;
  return { ...server, store, refusals, release };
}

/** Every call that the server has, also those that will be written. */
export function allCalls(): { method: string; pattern: string }[] {
  const calls: { method: string; pattern: string }[] = [];
  const routes = new Router();
  for (const method of ['get', 'post', 'put', 'patch', 'delete'] as const)
    routes[method] = (pattern) => void calls.push({ method: method.toUpperCase(), pattern });
  const now = () => new Date();
  openCalls(routes, new Store({ now }), { signingKey: Buffer.alloc(32), now, deliver() {} });
  return calls;
}
