/*
 * Puts cheques into words for queues and the money-in report: dates, amounts, banks and one-line
 * subtitles. Queue texts start from list rows whose details are parsed already, while
 * moneyInChequeRowSubtitle parses raw details itself and asks moneyInChequeHasRecord whether there
 * is a cheque to name. Lines are put together by joined, which drops empty parts so that no
 * separator is left dangling.
 */
import { calendarYmd } from '@/lib/dates/calendar-date';
import { MONTHS } from '@/lib/dates/date-only';
import { formatCurrency, formatCurrencyStatShorthand } from '@/lib/money';
import { trimmedText, wordOf } from '@/lib/values/words';
import type { ChequeBank } from './cheque-banks';
import { type ChequeDetails, chequeClearedInstant, parseChequeDetails } from './cheque-details';
import { type ChequeListRow, chequeDueDate, chequeNumberLabel } from './cheque-list';

// What queues, notices and the money-in report say of a cheque.

type Text = string | null | undefined;

const DAY = /^(\d{4})-(\d{2})-(\d{2})/;
const joined = (parts: readonly (Text | false)[]) => parts.filter(Boolean).join(' · ');

/** "05-Mar-2026". */
export function formatChequeQueueDate(date: Text): string | null {
  const text = trimmedText(date);
  // Without a match the parts are undefined and no month is found, so the text comes back
  // unchanged. The same happens to a day such as 2026-03-45.
  const [, year, month, day] = DAY.exec(text ?? '') ?? [];
  const monthName = MONTHS[Number(month) - 1];
  return monthName && Number(day) >= 1 && Number(day) <= 31 ? `${day}-${monthName}-${year}` : text;
}

/**
 * Without a due date or a cheque date, the day the row was created stands in.
 */
export const chequeQueueSubtitle = ({ chequeDetails, createdAt }: ChequeListRow): string =>
  joined([chequeNumberLabel(chequeDetails), formatChequeQueueDate(chequeDueDate(chequeDetails) ?? createdAt)]) ||
  'Cheque';

export function chequeQueueAmount(cents: number, currency: Text) {
  const [full, short] = [formatCurrency(cents, currency), formatCurrencyStatShorthand(cents, currency)];
  // The short form is used only when it really has fewer characters. The full one goes along for
  // callers that need the exact amount.
  const compact = short.length < full.length;
  return { display: compact ? short : full, full, compact };
}

/** A queue is about what needs doing, so a cleared cheque is quiet here and green in the cheques report. */
export function chequeQueueStatusTone(status: Text): 'danger' | 'neutral' | 'warning' {
  if (wordOf(status) === 'bounced') return 'danger';
  return ['cleared', 'deposited'].includes(wordOf(status)) ? 'neutral' : 'warning';
}

export const MONEY_IN_NO_CHEQUE_RECORD_LABEL = 'No cheque record';

export const isMoneyInClearedChequeRow = (method: Text, details: unknown): boolean =>
  ['cheque', 'check'].includes(wordOf(method)) && chequeClearedInstant(parseChequeDetails(details)) !== null;

/**
 * 2026-03-05 becomes 05/03/2026. The cut comes first, or the time of a timestamp would trail
 * behind.
 */
const slashedDay = (text: string) => text.slice(0, 10).replace(DAY, '$3/$2/$1');

export function moneyInChequeWhenLabel(details: ChequeDetails | null, at: Text): string {
  // A date shorter than ten characters is passed over, which gives the due date its turn.
  const written = [details?.cheque_date, details?.due_date].find((date) => date && date.length >= 10);
  if (written) return slashedDay(written);
  // Only without a written date does the moment of clearing count, and after it the row's own
  // time.
  const instant = chequeClearedInstant(details) ?? at ?? '';
  const time = new Date(instant);
  // An unreadable moment is shown by its first ten characters, and a missing one as empty text.
  if (Number.isNaN(time.getTime())) return instant.slice(0, 10);
  // toTimeString gives the hour in the device's time zone.
  return `${slashedDay(calendarYmd(time))} · ${time.toTimeString().slice(0, 5)}`;
}

interface MoneyInCheque {
  ledgerId?: Text;
  chequeDetails?: unknown;
}

/**
 * A ledger row alone isn't enough: the cheque number and the bank must be there too.
 */
export function moneyInChequeHasRecord({ ledgerId, chequeDetails }: MoneyInCheque): boolean {
  const details = parseChequeDetails(chequeDetails);
  return Boolean(ledgerId && trimmedText(details?.cheque_number) && trimmedText(details?.bank_code));
}

export function moneyInChequeBankLabel(bankCode: Text, banks: readonly ChequeBank[]): string | null {
  const code = trimmedText(bankCode);
  // A code that isn't in the list is shown as it is.
  return banks.find((bank) => bank.code === code)?.name ?? code;
}

export function moneyInChequeRowSubtitle(
  row: MoneyInCheque & {
    /**
     * Left out, the amount is shown; only an explicit false hides it.
     */
    includeAmount?: boolean;
    amountLabel: string;
    banks: readonly ChequeBank[];
    whenLabel: Text;
    synced: boolean;
  },
): string {
  const details = parseChequeDetails(row.chequeDetails);
  const named = moneyInChequeHasRecord(row)
    ? [chequeNumberLabel(details), moneyInChequeBankLabel(details?.bank_code, row.banks)]
    : [MONEY_IN_NO_CHEQUE_RECORD_LABEL];
  return joined([
    row.includeAmount !== false && row.amountLabel,
    ...named,
    row.whenLabel,
    !row.synced && 'Not yet synced',
  ]);
}
