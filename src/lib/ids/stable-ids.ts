import { md5Hex, sha1Hex, uuidFromDigest } from '@/lib/sync/outbox/sync-ids';

/**
 * An id that every device and the server derive alike from the same facts: writing a fact twice lands on the same row.
 * The seed names the purpose and the ids it is about.
 */
export const stableUuidFromSeed = (seed: string): string => uuidFromDigest(md5Hex(seed), 4);

/** The movement that opens a product's stock on the floor, which happens once. */
export const floorOpeningId = (storeId: string, productId: string): string =>
  stableUuidFromSeed(`vesk:floor-opening:${storeId}:${productId}`);

/** The movement that takes an order's line off the stock, whichever device packs it. */
export const packingIdForLine = (saleId: unknown, lineId: unknown): string =>
  stableUuidFromSeed(`vesk:order-pack:stock:${saleId}:${lineId}`);

/** The ledger row that takes goods which were never delivered off a cash-on-delivery sale. */
export const codShortSupplyCreditIdForSale = (saleId: string): string =>
  stableUuidFromSeed(`vesk:cod-short-supply:${saleId}`);

/** The ledger row that takes returned goods off what is owed on their sale. */
export const returnDebtReductionIdForReturn = (returnId: string): string =>
  stableUuidFromSeed(`vesk:return-debt-reduction:${returnId}`);

/** The ledger row that puts the unpaid part of a cash-on-delivery sale on the customer's account. */
export const codBookingDebitIdForSale = (saleId: string): string =>
  stableUuidFromSeed(`vesk:cod-booking-debt:${saleId}`);

/** The ledger row of money collected at the door. A further collection takes the next attempt. */
export const codCollectCreditIdForSale = (saleId: string, attempt = 0): string =>
  stableUuidFromSeed(`vesk:cod-collect-credit:${saleId}:${attempt}`);

/** What no other row of an order can say: how it has changed since its checkout, and what was paid back and is owed again. */
export const orderSettlementIdForSale = (saleId: string): string =>
  stableUuidFromSeed(`vesk:order-settlement:${saleId}`);

/** The ledger row that brings the account to where a cancelled order leaves it. */
export const cancelRestIdForSale = (saleId: string): string => stableUuidFromSeed(`vesk:order-cancel:rest:${saleId}`);

/** The ledger row that takes back what a cancelled order had charged. */
export const creditReversalIdForSale = (saleId: string): string =>
  uuidFromDigest(sha1Hex(`vesk:order-cancel:credit-reversal:${saleId}`), 5);
