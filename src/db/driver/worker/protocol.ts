import type { SqlParams, SqlStatement, SqlValue } from '../types';

/**
 * What tabs and the database worker say to each other. A client is one opened handle of one tab: it has a channel and
 * a Web Lock of its own, both under `clientName`, and holds the lock for as long as it lives.
 */

export const LOBBY = 'pos-db';
export const OWNER_LOCK = 'pos-db-owner';
/** Held by the worker itself, so that its death shows although its page lives on. */
export const WORKER_LOCK = 'pos-db-worker';

/** In the browser's private file system. */
export const DIRECTORY = 'pos-db';

const CLIENT_PREFIX = 'pos-db-client:';
export const clientName = (client: string): string => CLIENT_PREFIX + client;
export const clientOfName = (name: string): string | null =>
  name.startsWith(CLIENT_PREFIX) ? name.slice(CLIENT_PREFIX.length) : null;

/** Spoken in the lobby, where everybody listens. */
export type LobbyMessage =
  | { kind: 'hello'; client: string; file: string }
  | { kind: 'worker-started'; worker: string }
  | { kind: 'no-worker'; error: Failure }
  | { kind: 'are-you-there' }
  | { kind: 'here' };

export type Operation =
  | { kind: 'exec'; sql: string }
  | { kind: 'run'; sql: string; params: SqlParams }
  | { kind: 'many'; statements: readonly SqlStatement[] }
  | { kind: 'rows'; sql: string; rows: readonly SqlParams[] }
  | { kind: 'select'; sql: string; params: SqlParams; limit: number }
  | { kind: 'delete-file' };

/** Rows as lists of values: half the cost of objects on their way between threads. */
export interface Table {
  columns: string[];
  values: SqlValue[][];
}

/** What each operation gives: `run` and `rows` the number of changed rows, `many` one for each statement. */
export interface Results {
  exec: null;
  run: number;
  many: number[];
  rows: number;
  select: Table;
  'delete-file': null;
}
export type Result = Results[keyof Results];

export interface Call {
  kind: 'call';
  /** Rises with each call of a client. */
  id: number;
  operation: Operation;
  /** The pragmas this client has set. The one connection takes them on before it runs the call. */
  settings: string;
  /** How often the call was sent. More than once, and an earlier worker may have carried it out. */
  attempt: number;
  /** All calls below this one have had their answers. */
  answeredBelow: number;
  firstSentAt: number;
  sentAt: number;
}

export interface Failure {
  message: string;
  code: number;
}

export type Answer =
  | { kind: 'ready'; worker: string; fileId: number }
  | { kind: 'result'; worker: string; call: number; result: Result; inTransaction: boolean }
  | { kind: 'failure'; worker: string; call: number; error: Failure; inTransaction: boolean }
  /**
   * The call lay too long, perhaps while the browser had the worker asleep. Send it again if it is still wanted, as of this
   * time: the page's clock may be another.
   */
  | { kind: 'late'; worker: string; call: number; now: number }
  | { kind: 'refused'; error: Failure }
  | { kind: 'file-deleted' };
