import { isChequeMethod, isOnAccountMethod } from '@/lib/reports/sale-rules';
import { wordOf } from '@/lib/values/words';

/** How far an order is on its way, in order. */
export const STAGE_ORDER = ['placed', 'processing', 'packing', 'packed', 'shipped', 'delivered'] as const;
export type FulfillmentStage = (typeof STAGE_ORDER)[number];

/** Other words that orders and sales carry for a stage. */
const STAGE_ALIASES: ReadonlyMap<string, FulfillmentStage> = new Map([
  ['pending', 'placed'],
  ['assigned', 'processing'],
  ['ready', 'packed'],
  ['ready_for_delivery', 'packed'],
  ['out_for_delivery', 'shipped'],
  ['fulfilled', 'delivered'],
  ['closed', 'delivered'],
  ['completed', 'delivered'],
]);

/** Any word that names no stage counts as "placed": whoever must tell cancelled orders apart looks at the word itself. */
export function parseStage(status: string | null | undefined): FulfillmentStage {
  const word = (status ?? '').trim().toLowerCase();
  return STAGE_ALIASES.get(word) ?? STAGE_ORDER.find((stage) => stage === word) ?? 'placed';
}

/** An order's goods, until they are marked as handed over. Those of a sale at the counter went along: "not_required". */
export function areGoodsToCome(status: unknown): boolean {
  const word = wordOf(status);
  return word !== '' && word !== 'not_required' && parseStage(word) !== 'delivered';
}

/**
 * An unfinished order is paid after all other debts. One on account or by cheque is owed like those once it has left, as
 * many shops mark nothing after that. For any other, something is asked for at the door.
 */
export function isPaidLast(status: unknown, method: unknown): boolean {
  const hasLeft = isAtOrPast(parseStage(wordOf(status)), 'shipped');
  return areGoodsToCome(status) && !(hasLeft && isOwedLater(method));
}

const isOwedLater = (method: unknown): boolean => isOnAccountMethod(method) || isChequeMethod(method);

/** Whether money is asked for as an order is handed over, and with it the delivery fee. */
export const isPaidAtTheDoor = (status: unknown, method: unknown): boolean =>
  isPaidLast(status, method) && !isOwedLater(method);

/** The place in `STAGE_ORDER`, or -1 for any other word: parse first. */
export function stageRank(stage: string): number {
  const stages: readonly string[] = STAGE_ORDER;
  return stages.indexOf(stage);
}

export const getFulfillmentStageRank = (status: string | null | undefined): number => stageRank(parseStage(status));

/** For stages, not for other words: parse first. */
export const isAtOrPast = (stage: string, reference: string): boolean => stageRank(stage) >= stageRank(reference);

const ORDER_STATUS_OF_STAGE: ReadonlyMap<string, string> = new Map([
  ['placed', 'pending'],
  ['packing', 'processing'],
  ['packed', 'processing'],
  ['delivered', 'completed'],
]);

/** Every other word is the order's status too. */
export const orderStatusForStage = (stage: string): string => ORDER_STATUS_OF_STAGE.get(stage) ?? stage;
