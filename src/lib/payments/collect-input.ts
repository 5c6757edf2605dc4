/*
 * Reads a collected amount into cents, checks the fields that the chosen tender needs, and shapes
 * a received cheque into a record. The check stops at the first problem and gives its message, so
 * the order of the tests is the order in which people are told. Building the record checks nothing
 * itself.
 */
import { parseMoneyToNumber } from '@/lib/money';
import { MOMO_NETWORKS } from './momo-status';

/** An amount as somebody copies it from a cheque, with or without its currency and commas. Null unless above 0. */
export function parseCollectAmountCents(text: string): number | null {
  const amount = parseMoneyToNumber(text);
  // The product carries float error: 1.005 * 100 is 100.49999999999999, which would round to 100.
  // Cutting it to four decimals first gives 100.5, and so 101 cents. NaN fails the comparison and
  // gives null.
  return amount > 0 ? Math.round(Number((amount * 100).toFixed(4))) : null;
}

export interface CollectInput {
  amountCents: number | null;
  tender: string;
  chequeEnabled?: boolean;
  chequeNumber?: string;
  bankCode?: string;
  banksCount?: number;
  chequeDate?: string;
  dueDate?: string;
  isPhotoUploading?: boolean;
  momoEnabled?: boolean;
  momoNetwork?: string;
  momoPhone?: string;
}

export function validateCollectInput(input: CollectInput): { ok: true } | { ok: false; message: string } {
  const message = problemOf(input);
  return message ? { ok: false, message } : { ok: true };
}

function problemOf(input: CollectInput): string | null {
  if (!input.amountCents || input.amountCents <= 0) {
    return 'Enter an amount. It can be less than Due, or a deposit when not owing.';
  }
  if (input.tender === 'cheque' && input.chequeEnabled) {
    if (!input.chequeNumber?.trim()) return 'Enter the cheque number';
    if (!input.bankCode?.trim()) {
      // With no banks to choose from, being told to select one would leave the person stuck.
      return input.banksCount ? 'Select a bank' : 'No banks for this country. Ask Quarvel to add them.';
    }
    if (!input.chequeDate?.trim()) return 'Select the cheque date';
    if (!input.dueDate?.trim()) return 'Select the due date';
    // Comes after the fields, so that anything left blank is named before the wait for the photo.
    if (input.isPhotoUploading) return 'The cheque’s photo is still being added. Wait for it, or go on without it.';
  }
  if (input.tender === 'mobile_money' && input.momoEnabled) {
    const network = input.momoNetwork?.trim().toLowerCase();
    // The value has to be a network's id, not its shown name: Telecel is chosen by 'vodafone'.
    if (!MOMO_NETWORKS.some(({ id }) => id === network)) return 'Select the MoMo network';
    if (!input.momoPhone?.trim()) return 'Enter the MoMo number';
  }
  return null;
}

/** A cheque as it is being typed. Dates are "YYYY-MM-DD". */
export interface ChequeEntry {
  amountText: string;
  chequeNumber: string;
  bankCode: string;
  photoUrl: string | null;
  isPhotoUploading?: boolean;
  chequeDate: string;
  dueDate: string;
}

/** The record of a cheque that is taken now. */
export const receivedChequeDetails = (entry: ChequeEntry, amountCents: number, receivedAt: string) => ({
  cheque_number: entry.chequeNumber.trim(),
  amount_cents: amountCents,
  bank_code: entry.bankCode,
  ...(entry.photoUrl && { photo_url: entry.photoUrl }),
  status: 'pending',
  received_at: receivedAt,
  cheque_date: entry.chequeDate,
  due_date: entry.dueDate,
  status_history: [{ status: 'pending', at: receivedAt }],
});
