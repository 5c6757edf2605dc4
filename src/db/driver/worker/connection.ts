import { delay } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { holdWebLock } from '../web-lock';
import { DbClient } from './client';
import { ownerSilent, toError, transactionLost } from './failures';
import { ownerIsThere, standForOwner, workerOfThisPage } from './owner';
import { type Answer, clientName, LOBBY, type LobbyMessage, type Operation, type Results } from './protocol';

/** A worker that has said nothing for so long is busy, or asleep. Its page knows: it answers at once or not at all. */
const QUIET_MS = 6000;
const PAGE_ANSWER_MS = 4000;

interface Line {
  client: string;
  /** Reaches the worker wherever it runs, by way of the browser's own process. */
  channel: BroadcastChannel;
  /** The short way, while this page runs the worker: a call takes a fraction of the time. */
  port: MessagePort | null;
  release: () => void;
}

/** One opened handle's way to the worker, in whichever tab that runs. */
export class WorkerConnection {
  readonly #file: string;
  readonly #client: DbClient;
  readonly #lobby = new BroadcastChannel(LOBBY);
  #line: Line | null = null;
  #connecting = false;
  #isQuiet = true;
  #watching = false;

  constructor(file: string, onFileReplaced: () => void) {
    this.#file = file;
    this.#client = new DbClient(
      (call) => (this.#line?.port ?? this.#line?.channel)?.postMessage(call),
      () => {
        this.#hangUp();
        onFileReplaced();
      },
    );
    this.#lobby.onmessage = ({ data }: MessageEvent<LobbyMessage>) => {
      // Whoever it serves already has calls under way on the line they have.
      if (data.kind === 'worker-started' && data.worker !== this.#client.worker) this.#greet();
      else if (data.kind === 'no-worker') this.#giveUp(toError(data.error));
    };
    document.addEventListener('freeze', this.#endIdleTransaction);
  }

  get inTransaction(): boolean {
    return this.#client.inTransaction;
  }

  perform<O extends Operation>(operation: O): Promise<Results[O['kind']]> {
    const result = this.#client.perform(operation);
    if (this.#client.isIdle) return result;
    standForOwner();
    void this.#connect();
    void this.#watch();
    return result;
  }

  async close(): Promise<void> {
    // Its answer comes after those to all calls under way.
    const isBusy = this.#client.inTransaction || !this.#client.isIdle;
    if (isBusy) await this.perform({ kind: 'exec', sql: 'ROLLBACK' }).catch(() => {});
    this.#hangUp();
    this.#lobby.close();
    document.removeEventListener('freeze', this.#endIdleTransaction);
  }

  /** Its next call would come when the page wakes up, and all other tabs would wait for it. */
  readonly #endIdleTransaction = (): void => {
    if (this.#client.inTransaction && this.#client.isIdle) this.#giveUp(transactionLost());
  };

  async #connect(): Promise<void> {
    if (this.#line || this.#connecting) return;
    this.#connecting = true;
    const client = newId();
    const release = await holdWebLock(clientName(client));
    const channel = new BroadcastChannel(clientName(client));
    channel.onmessage = this.#hear;
    this.#line = { client, channel, port: null, release };
    this.#connecting = false;
    this.#greet();
  }

  readonly #hear = ({ data }: MessageEvent<Answer>): void => {
    this.#isQuiet = false;
    if (data.kind === 'refused') this.#giveUp(toError(data.error));
    else this.#client.receive(data);
  };

  #greet(): void {
    const line = this.#line;
    if (!line) return;
    const hello: LobbyMessage = { kind: 'hello', client: line.client, file: this.#file };
    const worker = workerOfThisPage();
    line.port?.close();
    if (worker) {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = this.#hear;
      line.port = port1;
      worker.postMessage(hello, [port2]);
    } else {
      line.port = null;
      this.#lobby.postMessage(hello);
    }
  }

  /** While calls are under way, makes sure that somebody is there to answer them. */
  async #watch(): Promise<void> {
    if (this.#watching) return;
    this.#watching = true;
    while (!this.#client.isIdle) {
      this.#isQuiet = true;
      await delay(QUIET_MS);
      if (this.#client.isIdle || !this.#isQuiet) continue;
      if (!(await ownerIsThere(PAGE_ANSWER_MS)) && this.#isQuiet) this.#giveUp(ownerSilent());
    }
    this.#watching = false;
  }

  /**
   * Comes back under a new name. A worker that wakes up later finds the old one gone, rolls its transaction back and
   * leaves its calls alone.
   */
  #giveUp(error: Error): void {
    this.#hangUp();
    this.#client.disconnect(error);
  }

  #hangUp(): void {
    this.#line?.port?.close();
    this.#line?.channel.close();
    this.#line?.release();
    this.#line = null;
  }
}
