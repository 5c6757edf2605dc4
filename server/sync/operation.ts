import { SKEW_THRESHOLD_MS } from '../../src/lib/api/server-clock';
import { personOf } from '../books/person';
import { isTime, type Json, type MemberRow, notLater, type StoreRow, type UserRow } from '../data/rows';
import type { Store, Writer } from '../data/store';
import type { Input } from '../http/input';

/** One outbox row of a device, and who wrote it. */
export interface Operation {
  id: string;
  entityType: string;
  entityId: string;
  kind: 'create' | 'update' | 'upsert' | 'delete';
  payload: Input;
  /** An earlier form of it was carried out. The device has changed it since, as no answer had come. */
  wasCarriedOut: boolean;
  /** A customer as a payment left them: nobody edited anything. */
  isBalanceOnly: boolean;
  /** When the device queued it. */
  queuedAt: string;
  /** The device's clock, by which the times in the payload go, less the server's. */
  clockAheadMs: number;
  /** When it reached the server. */
  arrivedAt: string;
  author: UserRow;
  member: MemberRow;
  /** The author may not do it, and whoever sends it stands behind it with their own job. */
  isBacked: boolean;
  outlet: StoreRow;
  deviceId: string | undefined;
  /** True when that person stands behind this change: by signing in, or by a token of theirs. */
  isVouchedBy: (userId: unknown, authorToken: unknown) => boolean;
}

/**
 * A moment of the device's on the server's clock, by which cash and goods are held against a count, whoever made it. What it
 * doesn't date, or dates after the change that tells of it, was then.
 */
export function momentOf(told: unknown, { queuedAt, clockAheadMs, arrivedAt }: Operation): string {
  if (!isTime(told) || clockAheadMs === 0) return notLater(told, queuedAt);
  const here = Date.parse(told) - clockAheadMs;
  // What would be still to come is of before the clock lost the time, as in a power cut, and it was right then.
  const isOfBefore = here > Date.parse(arrivedAt) + SKEW_THRESHOLD_MS;
  return notLater(isOfBefore ? told : new Date(here).toISOString(), queuedAt);
}

/** What a device reads of an answered operation, besides its id. */
export interface Outcome {
  success: boolean;
  applied?: boolean;
  code?: string;
  reason?: string;
  error?: string;
  [detail: string]: Json | undefined;
}

/** Thrown where a rule says no: the operation leaves nothing behind, and the device learns why. */
export class Refused extends Error {
  /** Writes what the server wants to remember of the refusal. */
  remember?: (write: Writer) => void;

  constructor(
    readonly code: string | undefined,
    message: string,
    readonly details: Omit<Outcome, 'success' | 'code' | 'error'> = {},
  ) {
    super(message);
  }

  get outcome(): Outcome {
    return { success: false, ...(this.code && { code: this.code }), error: this.message, ...this.details };
  }
}

/** Of somebody whom the team doesn't know no name is told. */
export function waitsForPerson(store: Store, storeId: string, userId: unknown, code: string): Refused {
  const isKnown = store.ofOutlet('store_members', storeId).some((row) => row.user_id === userId);
  const name = isKnown ? personOf(store, userId).displayName : 'The person who made this change';
  return new Refused(code, `${name} has to sign in at this till.`, {
    released_by: 'author_sign_in',
    author_user_id: typeof userId === 'string' ? userId : undefined,
  });
}

export interface Books {
  store: Store;
  write: Writer;
}

/** Carries out the operations of one kind of record. What it answers is added to the result. */
export type Apply = (operation: Operation, books: Books) => Omit<Outcome, 'success'> | undefined;

/** A kind of record: who may change it, and how. */
export interface Entity {
  /** The permission the author needs; a list means any of them. */
  permission: (operation: Operation) => string | readonly string[] | undefined;
  apply: Apply;
}
