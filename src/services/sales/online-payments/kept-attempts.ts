import { withLocalDb } from '@/db';
import { deleteAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { notePaidCart } from '@/db/marks/paid-carts';
import { onTurn } from '@/db/on-turn';
import type { CheckoutSale } from '@/lib/checkout/checkout-sale';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { isRecord } from '@/lib/values/guards';
import { lastChangeOf } from '@/stores/cart/cart-store';
import { tellOtherTabsOfPaidCart } from '@/stores/cart/paid-carts';
import { textOf } from './answers';
import type { DirectReceiveSale } from './direct-receive';

// A charge outlives the screen that began it, and may be paid when nobody thinks of it any more. Each is noted on the
// device under an id of its own, until the server has said what became of it.

export type PaidFor = Pick<DirectReceiveSale, 'storeId' | 'saleId' | 'customerId' | 'items' | 'cart'> & {
  totalCents: number;
};

export interface KeptCharge {
  id: string;
  method: 'card' | 'mobile_money';
  /** The cart, the sale or the account that it pays. */
  subject: string;
  storeId: string;
  customerId?: string;
  amountCents: number;
  at: string;
  /** It has left this device, and may be alive. */
  wasSent: boolean;
  /** By which the server knows it, once it has answered. */
  paymentRef?: string;
  /** Under which a wallet's prompt is sent, also again. */
  idempotencyKey?: string;
  phone?: string;
  channel?: string;
  /** A card's page and receipt, and what store credit pays beside it. */
  authorizationUrl?: string;
  email?: string;
  creditAppliedCents?: number;
  /** A person has heard that its money is there and its sale isn't. */
  wasTold?: boolean;
  /** The cart as it was charged: it may be another when the money turns out to be there. */
  sale?: CheckoutSale;
}

export function subjectOf({ storeId, saleId, customerId, items = [], cart, totalCents }: PaidFor): string {
  const id = cart?.cartMark ?? saleId;
  if (id) return id;
  if (items.length === 0 && customerId) return `account:${customerId}`;
  const lines = JSON.stringify(items, ['product_id', 'selected_uom_id', 'quantity']);
  return stableUuidFromSeed([storeId, customerId ?? '', totalCents, lines].join(':'));
}

export const CHARGE_KINDS = { card: 'card_attempt', mobile_money: 'momo_attempt' } as const;
const keyOf = ({ method, id }: Pick<KeptCharge, 'method' | 'id'>) => `${CHARGE_KINDS[method]}:${id}`;

/** As this application wrote it. */
const isKeptSale = (kept: unknown): kept is CheckoutSale =>
  isRecord(kept) && isRecord(kept.register) && Array.isArray(kept.items) && typeof kept.chargeCents === 'number';

/** Older notes stand under what they pay, and say less. */
function chargeOf({ key, value }: { key: string; value: string | null }): KeptCharge {
  const parsed: unknown = JSON.parse(value ?? '{}');
  const note = isRecord(parsed) ? parsed : {};
  const id = key.slice(key.indexOf(':') + 1);
  const sale = isKeptSale(note.sale) ? note.sale : undefined;
  return {
    id,
    method: key.startsWith(CHARGE_KINDS.card) ? 'card' : 'mobile_money',
    subject: textOf(note.subject) ?? id,
    storeId: textOf(note.storeId) ?? sale?.register.store_id ?? '',
    customerId: textOf(note.customerId),
    amountCents: Number(note.amountCents ?? note.tenderCents ?? sale?.chargeCents ?? 0),
    at: textOf(note.at) ?? nowIso(),
    wasSent: note.wasSent === true || note.wasPrompted === true || textOf(note.reference) !== undefined,
    paymentRef: textOf(note.paymentRef) ?? textOf(note.reference),
    idempotencyKey: textOf(note.idempotencyKey),
    phone: textOf(note.phone),
    channel: textOf(note.channel),
    authorizationUrl: textOf(note.authorizationUrl),
    email: textOf(note.email),
    creditAppliedCents: Number(note.creditAppliedCents ?? 0),
    wasTold: note.wasTold === true,
    sale,
  };
}

/** Oldest first. */
export async function readCharges(): Promise<KeptCharge[]> {
  const within = (kind: string) => `(key > '${kind}:' AND key < '${kind};')`;
  const notes = await withLocalDb((db) =>
    db.getAllAsync<{ key: string; value: string | null }>(
      `SELECT key, value FROM app_state WHERE ${within(CHARGE_KINDS.card)} OR ${within(CHARGE_KINDS.mobile_money)}`,
    ),
  );
  return notes.map(chargeOf).sort((a, b) => a.at.localeCompare(b.at));
}

/** Oldest first. */
export async function readChargesOf(method: KeptCharge['method'], paid: PaidFor): Promise<KeptCharge[]> {
  const subject = subjectOf(paid);
  return (await readCharges()).filter((charge) => charge.method === method && charge.subject === subject);
}

export const readChargeOf = async (method: KeptCharge['method'], paid: PaidFor): Promise<KeptCharge | undefined> =>
  (await readChargesOf(method, paid)).at(-1);

type NewCharge = Pick<KeptCharge, 'method' | 'amountCents' | 'wasSent'> & Partial<KeptCharge>;

export async function keepNewCharge(paid: PaidFor, charge: NewCharge): Promise<KeptCharge> {
  const id = newId();
  const kept: KeptCharge = {
    id,
    subject: subjectOf(paid),
    storeId: paid.storeId,
    customerId: paid.customerId ?? undefined,
    at: nowIso(),
    sale: paid.cart,
    ...(charge.method === 'mobile_money' && { idempotencyKey: id }),
    ...charge,
  };
  await keepCharge(kept);
  return kept;
}

/** The prices of the customer's whole book would make a long note, and the lines have theirs. */
const toKeep = ({ sale, ...charge }: KeptCharge) => ({
  ...charge,
  sale: sale && { ...sale, partnerPricing: sale.partnerPricing && { ...sale.partnerPricing, prices: {} } },
});

export const keepCharge = (charge: KeptCharge): Promise<void> =>
  onTurn(keyOf(charge), (db) => writeAppState(db, keyOf(charge), JSON.stringify(toKeep(charge))));

/** Only once the server has said that it is over. Never fails: a note that stays only brings one more question. */
export async function forgetCharge(charge: KeptCharge): Promise<void> {
  await onTurn(keyOf(charge), (db) => deleteAppState(db, keyOf(charge))).catch((error) =>
    console.warn('[paymentService] A charge was not forgotten', error),
  );
}

/**
 * For a charge that was paid: its cart counts as paid in the moment in which the charge is forgotten. False when that cart
 * had been paid before, so that this is money taken twice.
 */
export async function settleCharge(charge: KeptCharge): Promise<boolean> {
  const { cartMark: mark, items = [] } = charge.sale ?? {};
  const isFirst = await withDbTransaction(async (db) => {
    // Another tab, or the sync, may have heard of the same payment a moment ago.
    const { changes } = await db.runAsync('DELETE FROM app_state WHERE key = ?', [keyOf(charge)]);
    const isCartOpen = !mark || (await notePaidCart(db, mark, items, lastChangeOf(mark, items)));
    return isCartOpen || changes === 0;
  }, keyOf(charge));
  if (mark) tellOtherTabsOfPaidCart(mark);
  return isFirst;
}
