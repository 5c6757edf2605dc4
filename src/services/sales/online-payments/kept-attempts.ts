import { withLocalDb } from '@/db';
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { onTurn } from '@/db/on-turn';
import { newId } from '@/lib/ids';
import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { isRecord } from '@/lib/values/guards';
import { textOf } from './answers';
import type { DirectReceiveSale } from './direct-receive';

// A charge outlives the screen that began it. It is noted on the device under what is being paid, so that the next try
// for the same sale, also after a restart, asks about that charge instead of making another.

export type PaidFor = Pick<DirectReceiveSale, 'storeId' | 'saleId' | 'customerId' | 'items' | 'begunAtMs'> & {
  totalCents: number;
};

function markerKey(kind: 'card' | 'momo', sale: PaidFor): string {
  const lines = JSON.stringify(sale.items ?? [], ['product_id', 'selected_uom_id', 'quantity']);
  const seed = [sale.storeId, sale.saleId ?? '', sale.customerId ?? '', sale.begunAtMs, sale.totalCents, lines].join(
    ':',
  );
  return `${kind}_attempt:${stableUuidFromSeed(seed)}`;
}

async function readMarker(key: string): Promise<Record<string, unknown>> {
  const marker: unknown = JSON.parse((await withLocalDb((db) => readAppState(db, key))) ?? '{}');
  return isRecord(marker) ? marker : {};
}

const writeMarker = (key: string, marker: object) =>
  onTurn(key, (db) => writeAppState(db, key, JSON.stringify(marker)));

/** Never fails: a marker that stays only brings one more question to the server. */
export async function forgetAttempt(kind: 'card' | 'momo', sale: PaidFor): Promise<void> {
  const key = markerKey(kind, sale);
  await onTurn(key, (db) => deleteAppState(db, key)).catch((error) =>
    console.warn('[paymentService] A payment attempt was not forgotten', error),
  );
}

export interface MomoAttempt {
  idempotencyKey: string;
  /** A prompt has left this device under the key, and may be alive. */
  wasPrompted: boolean;
}

export async function readMomoAttempt(sale: PaidFor): Promise<MomoAttempt | null> {
  const marker = await readMarker(markerKey('momo', sale));
  const idempotencyKey = textOf(marker.idempotencyKey);
  return idempotencyKey ? { idempotencyKey, wasPrompted: marker.wasPrompted === true } : null;
}

export const keepMomoAttempt = (sale: PaidFor, attempt: MomoAttempt) => writeMarker(markerKey('momo', sale), attempt);

export async function prepareMomoAttempt(sale: PaidFor): Promise<MomoAttempt> {
  const kept = await readMomoAttempt(sale);
  if (kept) return kept;
  const attempt = { idempotencyKey: newId(), wasPrompted: false };
  await keepMomoAttempt(sale, attempt);
  return attempt;
}

export interface CardAttempt {
  reference: string;
  authorizationUrl?: string;
  email: string;
  tenderCents: number;
  creditAppliedCents: number;
}

export async function readCardAttempt(sale: PaidFor): Promise<CardAttempt | null> {
  const marker = await readMarker(markerKey('card', sale));
  const reference = textOf(marker.reference);
  if (!reference) return null;
  return {
    reference,
    authorizationUrl: textOf(marker.authorizationUrl),
    email: textOf(marker.email) ?? '',
    tenderCents: Number(marker.tenderCents),
    creditAppliedCents: Number(marker.creditAppliedCents),
  };
}

export const keepCardAttempt = (sale: PaidFor, attempt: CardAttempt) => writeMarker(markerKey('card', sale), attempt);
