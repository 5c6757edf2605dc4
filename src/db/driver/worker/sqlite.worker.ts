/*
 * Runs one SQLite engine over the private file system and serves clients through one host. The
 * first import must stay first, since modules are evaluated in order and the engine's needs what
 * it sets up. Once `start` is through, a `hello` leads to `welcome`, which puts the client's
 * channel into `channels`; calls come in on that channel, and answers find their way back through
 * the same map.
 */
import './import-meta';
import openModule from '@journeyapps/wa-sqlite/dist/wa-sqlite.mjs';
import wasmUrl from '@journeyapps/wa-sqlite/dist/wa-sqlite.wasm';
import { newId } from '@/lib/ids';
import { holdWebLock } from '../web-lock';
import { engineMissing, explainStorage, toFailure } from './failures';
import { DatabaseHost } from './host';
import { openOpfsFiles } from './opfs-files';
import { type Answer, type Call, clientName, clientOfName, LOBBY, type LobbyMessage, WORKER_LOCK } from './protocol';

/** The one worker that holds the database files. It ends itself when the engine or the storage breaks. */

const channels = new Map<string, BroadcastChannel | MessagePort>();

start().then(
  () => self.postMessage({ kind: 'started' }),
  (error) => self.postMessage({ kind: 'failed', error: toFailure(error) }),
);

async function start(): Promise<void> {
  // The page asks for this lock after `started` and takes being granted it as the worker's death,
  // so it must be held before that message goes out.
  await holdWebLock(WORKER_LOCK);
  const sqlite = await openModule({ locateFile: () => wasmUrl }).catch((error) => {
    throw engineMissing(String(error));
  });
  const files = await openOpfsFiles(sqlite).catch((error) => {
    throw explainStorage(error);
  });
  const worker = newId();
  const host = new DatabaseHost(worker, await livingClients(), files, (client, answer: Answer) =>
    channels.get(client)?.postMessage(answer),
  );
  const lobby = new BroadcastChannel(LOBBY);
  const listen = ({ data, ports }: MessageEvent<LobbyMessage>) => {
    if (data.kind === 'hello') orEnd(() => welcome(host, data.client, data.file, ports[0]));
  };
  lobby.onmessage = listen;
  // A broadcast can't carry a port, so a `hello` with one comes straight to the worker.
  self.onmessage = listen;
  lobby.postMessage({ kind: 'worker-started', worker } satisfies LobbyMessage);
}

async function livingClients(): Promise<string[]> {
  const { held = [] } = await navigator.locks.query();
  // Other locks drop out: `pos-db-client:a` gives `a`, `pos-db-owner` gives null and so nothing.
  return held.flatMap(({ name = '' }) => clientOfName(name) ?? []);
}

/** The page that runs the worker brings a port of its own; the others are reached by broadcast. */
function welcome(host: DatabaseHost, client: string, file: string, port?: MessagePort): void {
  const known = channels.get(client);
  // Only the first `hello` queues for the client's lock. The client must hold it by then, or the
  // request is granted at once and the client is taken for gone.
  if (!known) {
    // Granted when the client closes its handle or its tab dies.
    void navigator.locks.request(clientName(client), () => {
      channels.get(client)?.close();
      channels.delete(client);
      orEnd(() => host.leave(client));
    });
  }
  if (port || !known) {
    const channel = port ?? new BroadcastChannel(clientName(client));
    channel.onmessage = ({ data }: MessageEvent<Call>) => orEnd(() => host.receive(client, data));
    channels.set(client, channel);
  }
  host.join(client, file);
}

function orEnd(work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error('[DB] The database worker ends itself and is started anew', error);
    // Ending the worker frees its lock, which lets the page's `ownWorker` finish and stand for
    // owner again.
    self.close();
  }
}
