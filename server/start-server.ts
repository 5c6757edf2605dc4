import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { SentMessage } from './auth/one-time-codes';
import { countEarlierSamples } from './books/catalog/samples';
import { followEarlierNumbers } from './books/customers/profiles';
import { setClocksOfEarlierOutlets } from './books/outlets';
import { renewEarlierHolders } from './books/role-packs';
import { openCalls } from './calls';

import { type OpenData, openDataFolder } from './data/data-folder';
import { newSigningKey } from './data/signing-key';
import { Store } from './data/store';
import { Faults } from './http/faults';
import { answerRequest } from './http/http-handler';
import { Media } from './http/media';
import { Router } from './http/router';
import { WebFiles } from './http/web-files';
import { payDebtsOfEarlierPayments } from './payments/settle';
import { recordPushes, type SentPush } from './pushes';
import { openRealtime } from './realtime';
import type { Services } from './services';

export interface ServerOptions {
  /** 0 takes a free one. */
  port: number;
  /** Also answer other machines, such as a phone on the same network. */
  lan?: boolean;
  /** Without a folder everything is forgotten when the server stops. */
  dataFolder?: string;
  /** Forget what the folder holds. */
  fresh?: boolean;
  webFolder?: string;
  accessTokenSeconds?: number;
  now?: () => Date;
  /** Hears of every text that a real server would send by SMS or email. */
  onMessage?: (message: SentMessage) => void;
  /** Fills an empty store. The address is this server's, for pictures that are named in full. */
  seed: (store: Store, address: string) => void;
}

export interface RunningServer {
  url: string;
  /** What a real server would have sent by SMS or email, as far as it is remembered. */
  messages: readonly SentMessage[];
  /** What it would have pushed to phones. */
  pushes: readonly SentPush[];
  services: Services;
  faults: Faults;
  stop(): Promise<void>;
}

const MOST_KEPT = 500;

export async function startServer(options: ServerOptions): Promise<RunningServer> {
  const { dataFolder, webFolder, now = () => new Date() } = options;
  const web = webFolder ? new WebFiles(webFolder) : undefined;
  const routes = new Router();
  const faults = new Faults();
  const media = new Media(dataFolder && join(dataFolder, 'uploads'));
  const http = createServer((request, response) => {
    // By this a device tells how wrong its own clock is.
    response.setHeader('Date', now().toUTCString());
    answerRequest(request, response, { routes, faults, media, web });
  });
  // After the usual 5 s, a till that has just sold would send its next request into a closing connection.
  http.keepAliveTimeout = 60_000;
  // The port comes first: a second server must not touch the data of the first.
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject);
    http.listen(options.port, options.lan ? undefined : '127.0.0.1', resolve);
  });

  const { port } = http.address() as AddressInfo;
  const url = `http://127.0.0.1:${port}`;
  const { store, signingKey, close } = await openStore(options, now, url).catch((error) => {
    http.close();
    throw error;
  });
  const messages: SentMessage[] = [];
  const deliver = (message: SentMessage) => {
    messages.push(message);
    messages.splice(0, messages.length - MOST_KEPT);
    options.onMessage?.(message);
  };
  const { accessTokenSeconds } = options;
  const services = openCalls(routes, store, {
    signingKey,
    accessTokenSeconds,
    now,
    deliver,
    media,
  });
  const realtime = openRealtime(http, services);

  return {
    url,
    messages,
    pushes: recordPushes(store),
    services,
    faults,
    async stop() {
      // This closes the HTTP server too; connections that are kept alive would hold it open.
      const closed = realtime.close();
      http.closeAllConnections();
      await closed;
      services.fiscal.stop();
      close();
    },
  };
}

async function openStore(options: ServerOptions, now: () => Date, url: string): Promise<OpenData> {
  const { dataFolder, fresh } = options;
  const seed = (store: Store) => options.seed(store, url);
  if (dataFolder) {
    const data = await openDataFolder(dataFolder, { fresh, seed, now });
    payDebtsOfEarlierPayments(data.store);
    followEarlierNumbers(data.store);
    renewEarlierHolders(data.store);
    setClocksOfEarlierOutlets(data.store);
    countEarlierSamples(data.store);
    return data;
  }
  const store = new Store({ now });
  seed(store);
  return { store, signingKey: newSigningKey(), close: () => store.close() };
}
