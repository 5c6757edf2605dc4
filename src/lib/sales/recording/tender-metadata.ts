/*
 * Turns the tender part of a checkout record into values for recording a sale: stock and delivery
 * flags, the split of cash between this sale and older debts, and the cheque. The functions are
 * independent readers that hold no state. A cheque takes two steps: its payload is read and
 * checked, then made into a pending record with an amount and a time that the caller gives.
 */
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import type { AllocationLine } from '../allocation/oldest-first';
import { wholeCents } from '../cents';
import { resolveFulfillmentForSale } from '../delivery-source';
import type { CheckoutRecord, TenderRecord } from './checkout-record';

// What the checkout says of its tender.

export function deliveryFlagsFromMetadata({ fulfillmentMode, isWalkIn }: Omit<CheckoutRecord, 'cartItems'>) {
  const { skipInventory, ...statuses } = resolveFulfillmentForSale({ fulfillmentMode, walkIn: isWalkIn });
  return { skipInventoryDeduction: skipInventory, ...statuses };
}

/** This sale's share of the cash, where the checkout split it between older debts and the sale. */
export const salePaidCentsOf = ({ salePaidCents }: TenderRecord): number | null =>
  salePaidCents === undefined ? null : wholeCents(salePaidCents);

/** The older sales that the cash pays. */
export const olderAllocationLinesOf = ({ olderAllocationLines: lines = [] }: TenderRecord): AllocationLine[] =>
  lines
    .map(({ saleId, amountCents }) => ({ saleId: saleId.trim(), amountCents: wholeCents(amountCents) }))
    .filter((line) => line.saleId && line.amountCents > 0);

export interface ChequeCheckoutPayload {
  chequeNumber: string;
  bankCode: string;
  chequeDate: string;
  dueDate: string;
  /** As written on the cheque. */
  amountCents?: number;
  photoUrl?: string | null;
}

/** Null while anything that names the cheque is missing. */
export function readChequeCheckoutPayload({ chequeDetails }: TenderRecord): ChequeCheckoutPayload | null {
  const cheque: unknown = chequeDetails;
  if (!isRecord(cheque)) return null;
  // The camelCase key is tried first, and the snake_case one stands in for null or undefined
  // alone. An empty camelCase value is kept, so it ends as '' even where the other key is filled.
  const text = (camel: string, snake: string) => String(cheque[camel] ?? cheque[snake] ?? '').trim();
  const required = {
    chequeNumber: text('chequeNumber', 'cheque_number'),
    bankCode: text('bankCode', 'bank_code'),
    chequeDate: text('chequeDate', 'cheque_date'),
    dueDate: text('dueDate', 'due_date'),
  };
  if (Object.values(required).includes('')) return null;
  // An amount of 0 becomes undefined, so it reads as not given and doesn't reject the cheque.
  const amountCents = wholeCents(cheque.amountCents ?? cheque.amount_cents) || undefined;
  return { ...required, amountCents, photoUrl: filledText(cheque.photoUrl ?? cheque.photo_url) };
}

/**
 * The amount is the argument, not the payload's own amountCents. The history opens with the same
 * status and time as the record itself.
 */
export function pendingChequeDetails(cheque: ChequeCheckoutPayload, amountCents: number, at: string) {
  return {
    cheque_number: cheque.chequeNumber,
    amount_cents: amountCents,
    bank_code: cheque.bankCode,
    ...(cheque.photoUrl && { photo_url: cheque.photoUrl }),
    status: 'pending' as const,
    received_at: at,
    cheque_date: cheque.chequeDate,
    due_date: cheque.dueDate,
    status_history: [{ status: 'pending' as const, at }],
  };
}

export type PendingChequeDetails = ReturnType<typeof pendingChequeDetails>;
