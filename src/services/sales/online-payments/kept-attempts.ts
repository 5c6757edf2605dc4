import { withLocalDb } from '@/db';
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { notePaidCart } from '@/db/marks/paid-carts';
import { onTurn } from '@/db/on-turn';
import type { CheckoutSale } from '@/lib/checkout/checkout-sale';
import { newId } from '@/lib/ids';
import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { isRecord } from '@/lib/values/guards';
import { tellOtherTabsOfPaidCart } from '@/stores/cart/paid-carts';
import { textOf } from './answers';
import type { DirectReceiveSale } from './direct-receive';

// A charge outlives the screen that began it. It is noted on the device, so that the next try to take money for the same
// thing, also after a restart, asks about that charge instead of making another. A cart's charge is noted under the
// cart's mark, with the sale as it was charged: the cart may be another when the money turns out to be there.

export type PaidFor = Pick<DirectReceiveSale, 'storeId' | 'saleId' | 'customerId' | 'items' | 'cart'> & {
  totalCents: number;
};

type Kind = 'card' | 'momo';

function markerKey(kind: Kind, sale: PaidFor): string {
  if (sale.cart?.cartMark) return `${kind}_attempt:${sale.cart.cartMark}`;
  const lines = JSON.stringify(sale.items ?? [], ['product_id', 'selected_uom_id', 'quantity']);
  const seed = [sale.storeId, sale.saleId ?? '', sale.customerId ?? '', sale.totalCents, lines].join(':');
  return `${kind}_attempt:${stableUuidFromSeed(seed)}`;
}

async function readMarker(key: string): Promise<Record<string, unknown>> {
  const marker: unknown = JSON.parse((await withLocalDb((db) => readAppState(db, key))) ?? '{}');
  return isRecord(marker) ? marker : {};
}

const writeMarker = (key: string, marker: object) =>
  onTurn(key, (db) => writeAppState(db, key, JSON.stringify(marker)));

/** Never fails: a marker that stays only brings one more question to the server. */
export async function forgetAttempt(kind: Kind, sale: PaidFor): Promise<void> {
  const key = markerKey(kind, sale);
  await onTurn(key, (db) => deleteAppState(db, key)).catch((error) =>
    console.warn('[paymentService] A payment attempt was not forgotten', error),
  );
}

/**
 * For a charge whose sale the server has made: its cart counts as paid in the moment in which the charge is forgotten.
 * False when that cart had been paid before, so that this is money taken twice.
 */
export async function settleAttempt(kind: Kind, sale: PaidFor): Promise<boolean> {
  const key = markerKey(kind, sale);
  const mark = sale.cart?.cartMark;
  const isFirst = await withDbTransaction(async (db) => {
    await deleteAppState(db, key);
    return !mark || notePaidCart(db, mark);
  }, key);
  if (mark) tellOtherTabsOfPaidCart(mark);
  return isFirst;
}

/** As this application wrote it. */
const isKeptSale = (kept: unknown): kept is CheckoutSale =>
  isRecord(kept) && isRecord(kept.register) && Array.isArray(kept.items) && typeof kept.chargeCents === 'number';

/** The prices of the customer's whole book would make a long note, and the lines have theirs. */
const toKeep = ({ cart }: PaidFor) =>
  cart && { ...cart, partnerPricing: cart.partnerPricing && { ...cart.partnerPricing, prices: {} } };

const keptSale = ({ sale }: Record<string, unknown>, { cart }: PaidFor) => (isKeptSale(sale) ? sale : cart);

export interface MomoAttempt {
  idempotencyKey: string;
  /** A prompt has left this device under the key, and may be alive. */
  wasPrompted: boolean;
  /** By which the server knows the charge, once it has answered. */
  paymentRef?: string;
  phone?: string;
  /** What was charged, when that was a cart. */
  sale?: CheckoutSale;
}

export async function readMomoAttempt(sale: PaidFor): Promise<MomoAttempt | null> {
  const marker = await readMarker(markerKey('momo', sale));
  const idempotencyKey = textOf(marker.idempotencyKey);
  if (!idempotencyKey) return null;
  return {
    idempotencyKey,
    wasPrompted: marker.wasPrompted === true,
    paymentRef: textOf(marker.paymentRef),
    phone: textOf(marker.phone),
    sale: keptSale(marker, sale),
  };
}

export const keepMomoAttempt = (sale: PaidFor, attempt: MomoAttempt) =>
  writeMarker(markerKey('momo', sale), { ...attempt, sale: toKeep(sale) });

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
  /** What was charged. */
  sale?: CheckoutSale;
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
    sale: keptSale(marker, sale),
  };
}

export const keepCardAttempt = (sale: PaidFor, attempt: CardAttempt) =>
  writeMarker(markerKey('card', sale), { ...attempt, sale: toKeep(sale) });
