/*
 * Turns the timeline context behind the sale's screen into a plain object for the report. Fields
 * are copied by name, so a new field in the context stays out until it is listed here. A listed
 * value goes along whole, with whatever it nests.
 */
import type { OrderTimelineContext } from '@/lib/orders/timeline/records';
import { PROBLEM_CAPTURE_LIMITS } from './capture';

/**
 * A key that the record lacks becomes undefined, which JSON leaves out.
 */
const pick = <T, Key extends keyof T>(record: T, ...keys: Key[]) =>
  Object.fromEntries(keys.map((key) => [key, record[key]]));

/** The figures that the screen showed, without a word of its free text. */
export function displayFromTimelineContext(context: OrderTimelineContext | null | undefined) {
  // Without a context there is no display part at all, rather than one filled with zeros.
  if (!context) return null;
  // Events are taken from the front: of 61, the first 60 stay and `timeline_truncated` is true.
  // Missing optional fields become null or false there, so they still appear in the JSON.
  const { moneySummary: money, timeline } = context;
  return {
    short_ref: context.shortRef,
    commercial: pick(
      context.commercial,
      'key',
      'statusLabel',
      'owedCents',
      'pendingChequeCents',
      'allocationsIncomplete',
    ),
    ...pick(context, 'tenderDisplayLabel', 'ledgerChargeGapCents'),
    money: {
      ...pick(
        money,
        'totalCents',
        'clearedPaidCents',
        'pendingChequeCents',
        'owedCents',
        'storeCreditAppliedCents',
        'paidByTender',
      ),
      presentation: {
        ...pick(
          money.presentation,
          'totalCents',
          'paidTotalCents',
          'cancelledCents',
          'owedCents',
          'pendingChequeCents',
        ),
        ...pick(money.presentation, 'orderCancelled', 'sumsAlign', 'checks', 'paidRows', 'allocationsIncomplete'),
        ...pick(money.presentation, 'paidTowardEarlierBalanceCents', 'takenOffRows'),
      },
    },
    ...pick(context, 'reconciliation', 'loadIssues', 'syncPendingCount'),
    timeline: timeline.slice(0, PROBLEM_CAPTURE_LIMITS.timeline).map((event) => ({
      ...pick(event, 'kind', 'at', 'amountCents'),
      tenderKey: event.tenderKey ?? null,
      chequeStatus: event.chequeStatus ?? null,
      reversedLater: event.reversedLater ?? false,
      creditTransactionId: event.creditTransactionId ?? null,
      allocationId: event.allocationId ?? null,
      syncState: event.syncState ?? null,
    })),
    timeline_truncated: timeline.length > PROBLEM_CAPTURE_LIMITS.timeline,
  };
}
