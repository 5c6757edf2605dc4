/*
 * Turns the stored facts of a sale into a list of tenders, and decides which ways of refunding a
 * sale are open. Method and status words pass through synonym tables before they are compared, so
 * differently stored spellings meet the same rule. The tender list is built first, from payment
 * facts and cheque rows; the cheque and refund questions are then asked of a sale that carries
 * such a list.
 */
import { chequeStatus } from '@/lib/receivables/credit-balance';
import { wordOf } from '@/lib/values/words';
import { signedCents, wholeCents } from '../cents';
import { wayBackOf } from '../tenders';
import { isWayBack } from './legs';
import { isWalkInUndo, type UndoRefundMethod, type UndoSaleInput, type UndoTender } from './sale';

// How a sale was paid, and so how it can be paid back.

const nameIn = (table: Record<string, string[]>, word: string) =>
  Object.keys(table).find((name) => name === word || table[name]?.includes(word));

/**
 * Each key is the name that the rest of the code compares with, and its list holds other spellings
 * of it: 'visa' gives 'card'.
 */
const METHODS = {
  momo: ['mobile-money', 'mtn_momo'],
  card: ['paystack', 'visa', 'mastercard', 'debit', 'credit_card'],
  cash: ['till'],
  cheque: ['check'],
  coupon: ['voucher_code'],
  voucher: ['gift_card', 'giftcard'],
  store_credit: ['store-credit'],
  transfer: ['bank', 'bank_transfer'],
  account: ['on_account', 'on-account'],
  cod: ['cash_on_delivery', 'cash-on-delivery', 'cash on delivery'],
};

/** Of a tender whose money can go back the way it came, that way. */
export function canonicalMethod(method: unknown): string {
  const word = wordOf(method);
  // The way back is asked first, so it wins over the table. A word that neither knows is returned
  // as it is, not rejected.
  return wayBackOf(word) ?? nameIn(METHODS, word) ?? word;
}

const CHEQUE_BUCKETS = {
  deposited: [],
  bounced: ['bounced_back'],
  cleared: ['paid'],
  cancelled: ['canceled'],
  received: ['', 'issued', 'pending'],
};

/**
 * 'unknown' is no key of the table, so a cheque with an unlisted status is in none of the named
 * buckets.
 */
export const chequeBucket = (status: unknown): string => nameIn(CHEQUE_BUCKETS, wordOf(status)) ?? 'unknown';

export function tendersForUndo(facts: {
  paymentMethod: string | null;
  amountPaidCents: number;
  chequeRows: readonly { id: string; amount_cents: number | null; cheque_details: string | null }[];
  splitCashCents: number;
  couponCents: number;
}): UndoTender[] {
  // Gives a list of one or none, so that an amount of zero vanishes when the lists are spread
  // together.
  const tender = (method: string, cents: number): UndoTender[] =>
    wholeCents(cents) > 0 ? [{ method, amountCents: wholeCents(cents), status: null }] : [];
  // A row counts by its size, whatever its sign. One without a status becomes 'pending', which
  // falls in the 'received' bucket.
  const cheques = facts.chequeRows.flatMap((row) =>
    tender('cheque', Math.abs(signedCents(row.amount_cents))).map((cheque) => ({
      ...cheque,
      status: chequeStatus(row.cheque_details) || 'pending',
      chequeId: row.id,
    })),
  );
  const method = wordOf(facts.paymentMethod);
  // Money that is still owed is no tender.
  const isOwnTender = cheques.length === 0 && !['', 'account', 'cod'].includes(canonicalMethod(method));
  // The method keeps its stored word here, 'visa' and not 'card', so whoever reads a tender must
  // put it through canonicalMethod, as chequesIn does.
  return [
    ...cheques,
    ...tender('cash', facts.splitCashCents),
    ...tender('coupon', facts.couponCents),
    ...(isOwnTender ? tender(method, facts.amountPaidCents) : []),
  ];
}

export const chequesIn = (sale: Pick<UndoSaleInput, 'tenders'>, bucket: string): UndoTender[] =>
  sale.tenders.filter(({ method, status }) => canonicalMethod(method) === 'cheque' && chequeBucket(status) === bucket);

/**
 * One cleared cheque is enough, even beside others that are still pending.
 */
export const isPaidByClearedCheque = (sale: UndoSaleInput): boolean =>
  chequesIn(sale, 'cleared').length > 0 || wordOf(sale.chequeStatus) === 'cleared';

export interface RefundMethodChoice {
  methods: readonly UndoRefundMethod[];
  defaultMethod: UndoRefundMethod;
}

export const NAMED_CASH_REFUND_DEFAULT = 'store_credit';

/** Null where there is nothing to choose: the money goes back the way it came. */
export function refundMethodChoice(sale: UndoSaleInput): RefundMethodChoice | null {
  const isPaidAtTill = isWayBack(canonicalMethod(sale.paymentMethod));
  // A walk-in sale has no choice, however it was paid.
  if (isWalkInUndo(sale) || !(isPaidAtTill || isPaidByClearedCheque(sale))) return null;
  return { methods: ['store_credit', 'cash'], defaultMethod: NAMED_CASH_REFUND_DEFAULT };
}

export function chosenRefundMethod(sale: UndoSaleInput, asked?: string | null): UndoRefundMethod | null {
  // Store credit is refused with null for a walk-in sale. 'cash' is taken as asked; anything else,
  // also null, falls back to the default, or to null where there is no choice.
  if (asked === 'store_credit') return isWalkInUndo(sale) ? null : asked;
  return asked === 'cash' ? asked : (refundMethodChoice(sale)?.defaultMethod ?? null);
}
