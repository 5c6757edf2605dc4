/*
 * Gathers what is needed to plan the undo of one sale: its lines, its money, the places its stock
 * may go to and the drawers that can pay. loadUndoSaleScreenInput reads it for the screen, and
 * postUndoSale reads it again within its own write, which is why the helpers take the caller's
 * database handle. The money is read before the lines, because the short supply it finds decides
 * whether goods that were never supplied get a line of their own.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { isWalkInCustomer } from '@/lib/customers/walk-in';
import { isOnline } from '@/lib/network';
import { fulfillmentModeFromSource } from '@/lib/orders/fulfillment-mode';
import { formatShortOrderReference } from '@/lib/orders/order-texts';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { resolveCashChequeSplit } from '@/lib/receipts/payment-labels';
import type { CustomerDebtLine } from '@/lib/receivables/debt-lines';
import { isDebitRow } from '@/lib/receivables/sale-debt';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { readDeliveryFieldsFromSource } from '@/lib/sales/delivery-source';
import { isCodPaymentMethodName } from '@/lib/sales/payment-methods';
import { isStoreCreditAppliedDebit } from '@/lib/sales/sale-charge';
import { paymentFollowUpDueCents } from '@/lib/sales/sale-due';
import type { SaleDetail } from '@/lib/sales/sale-record';
import { isCustomerPaymentRecord } from '@/lib/sales/transaction-metadata';
import { nextShareCents, spreadCents } from '@/lib/sales/undo/goods';
import { legCents, OWN_DEBT_KINDS, readUndoLegs } from '@/lib/sales/undo/legs';
import {
  type UndoActor,
  type UndoOlderDebt,
  type UndoSaleInput,
  type UndoSaleLine,
  unsuppliedLineId,
} from '@/lib/sales/undo/sale';
import { tendersForUndo } from '@/lib/sales/undo/tenders';
import { saleRowIsReturn } from '@/lib/sales/void-rules';
import { readRecord } from '@/lib/values/server-row';
import { trimmedText, wordOf } from '@/lib/values/words';
import { listCustomerDebtLines } from '@/services/receivables';
import { readSaleLedgers } from '@/services/receivables/sale-ledger';
import { getMemberSellsFrom } from '@/services/stock/places';
import { readTakenStock } from '../delivery-stock';
import { readSaleDetail } from '../records/sale-records';
import { loadSaleChequeLedgerRows, readStandingReturns } from '../returns-history';
import { readPiecesInOne } from '../whole-pieces';
import { readDrawers } from './drawer';
import { loadUndoSalePlaces } from './places';

export interface UndoSubject {
  storeId: string;
  saleId: string;
  actor: UndoActor;
}

/** Null for a sale that isn't here. `refresh` pulls the customer's debts first, and says how old they are if it can't. */
export async function loadUndoSaleScreenInput(
  subject: UndoSubject,
  refresh?: () => Promise<string | null>,
): Promise<UndoSaleInput | null> {
  // Awaited before the read, so that debts it pulls in are seen there. A refresh that fails
  // doesn't stop the screen; it only leaves no note.
  const balanceNote = (await refresh?.().catch(() => null)) ?? null;
  const read = await withLocalDb((db) => readUndoSale(db, subject));
  // A failed check counts as offline.
  const connectivity = (await isOnline().catch(() => false)) ? 'online' : 'offline';
  return read && { ...read.sale, balanceNote, connectivity };
}

/** No read here falls back on a guess: a debt that counted as none would be paid out in cash. */
export async function readUndoSale(
  db: ReadDb,
  { storeId, saleId, actor }: UndoSubject,
): Promise<{ sale: UndoSaleInput; detail: SaleDetail } | null> {
  const detail = await readSaleDetail(db, storeId, saleId);
  if (!detail) return null;
  // Returns and customer payments are kept as sale records too. They get no lines, so there are no
  // goods to undo.
  const isNoSale = saleRowIsReturn(detail.metadata.type, detail.totalCents) || isCustomerPaymentRecord(detail);
  const money = await readMoney(db, detail, actor);
  const outlet = await db.getFirstAsync<{ currency_code: string | null }>(
    'SELECT currency_code FROM stores WHERE id = ?',
    [storeId],
  );
  const currencyCode = outlet?.currency_code;
  const pieces = await readPiecesInOne(db, detail.items);
  // The connectivity and balanceNote set here are only defaults. loadUndoSaleScreenInput puts the
  // real ones over them, while postUndoSale works without.
  const sale: UndoSaleInput = {
    saleId,
    fulfillmentStatus: detail.fulfillmentStatus,
    fulfillmentMode: fulfillmentModeFromSource(detail.metadata),
    paymentStatus: detail.paymentStatus,
    paymentMethod: detail.paymentMethod,
    saleChannel: detail.saleChannel,
    customerId: detail.customerId,
    cashierId: detail.cashierId,
    currencyCode,
    totalCents: detail.totalCents,
    buyerPaid: detail.buyerPaid,
    soldAt: detail.createdAt,
    fullyReturned: detail.paymentStatus === 'refunded' && detail.items.every((item) => item.returnedQuantity === 0),
    lines: isNoSale ? [] : linesOf(detail, money.shortSupplyCents === 0, pieces, currencyCode),
    actor,
    shiftStartedAt: actor.shiftStartedAt,
    connectivity: 'online',
    balanceNote: null,
    ...money,
    ...(await readPlaces(db, detail, actor)),
  };
  return { sale, detail };
}

/** The first of the keys that holds a text, in the record or in its source. */
function readString(record: Record<string, unknown> | null, keys: readonly string[]): string | null {
  // All keys are tried in the record itself before any is tried in its source, so a later key in
  // the record wins over an earlier one in the source.
  const values = [record, readRecord(record?.source)].flatMap((one) => keys.map((key) => trimmedText(one?.[key])));
  return values.find(Boolean) ?? null;
}

const FREE_WITH_KEYS = ['freeWithItemId', 'free_with_item_id', 'promoParentItemId', 'promo_parent_item_id'];

/**
 * Splits the price of the goods over the items. An item that was supplied in part gives two lines
 * if the missing part was charged, else one line with the supplied quantity.
 */
function linesOf(
  { items, totalCents }: SaleDetail,
  wasUnsuppliedCharged: boolean,
  pieces: ReadonlyMap<string, number>,
  currencyCode?: string | null,
): UndoSaleLine[] {
  const subtotals = items.map((item) => wholeCents(item.subtotalCents));
  // The cap keeps the lines from being worth more than the sale. Subtotals of 1000 in a sale of
  // 900 share out 900; in a sale of 1200 they share out 1000, and the other 200 belongs to no
  // line.
  const goodsCents = Math.min(
    totalCents,
    sumCents(subtotals, (cents) => cents),
  );
  const values = spreadCents(goodsCents, subtotals, currencyCode);
  return items.flatMap((item, index) => {
    // A fulfilled quantity of 0 stays 0. Only where none is recorded does the ordered quantity
    // count as supplied.
    const quantity = item.fulfilledSelectedQuantity ?? item.selectedQuantity;
    // The item's value is for the ordered quantity, so the line takes just the share of what was
    // supplied.
    const valueCents = nextShareCents(values[index] ?? 0, item.selectedQuantity, 0, quantity, currencyCode);
    const line: UndoSaleLine = {
      id: item.id,
      name: item.productName,
      quantity,
      alreadyReturnedQuantity: item.returnedQuantity,
      unitPriceCents: item.unitPriceCents,
      valueCents,
      isFractional: item.isFractional || !Number.isInteger(quantity),
      minSellQuantity: item.minSellQuantity,
      uomLabel: item.selectedUomAbbreviation ?? item.selectedUomName,
      piecesInOne: pieces.get(item.id) ?? null,
      freeWithItemId: readString(item.metadata, FREE_WITH_KEYS),
    };
    // Rounded, so that the subtraction of fractional quantities leaves no tiny remainder that
    // would pass for missing goods.
    const missing = roundBaseQuantity(item.selectedQuantity - quantity);
    if (missing <= 0 || !wasUnsuppliedCharged) return [line];
    // Its value is what the supplied line left, not a share worked out anew, so the two add up. Of
    // 5 ordered and 3 supplied, worth 1000 with 600 on the first line, this one has quantity 2 and
    // 400. It counts its own returns, through refundedUnsuppliedQuantity.
    const unsupplied = {
      ...line,
      id: unsuppliedLineId(item.id),
      quantity: missing,
      alreadyReturnedQuantity: item.refundedUnsuppliedQuantity,
      valueCents: (values[index] ?? 0) - valueCents,
      freeWithItemId: null,
      notSupplied: true,
    };
    return [line, unsupplied];
  });
}

/**
 * Finds where the goods were sold from and, if that was a van, whether somebody other than its rep
 * takes them back.
 */
async function readPlaces(db: ReadDb, { id, storeId, cashierId, metadata, createdAt }: SaleDetail, actor: UndoActor) {
  // An order may be packed from a van that was emptied after it had been booked.
  const takenAt = readDeliveryFieldsFromSource(metadata).stock_captured_at ?? createdAt;
  const places = await loadUndoSalePlaces(db, storeId, takenAt);
  const floorId = places.find(({ kind }) => kind === 'floor')?.id ?? null;
  const sellsFrom = async (userId: string | null) =>
    (userId ? await getMemberSellsFrom(storeId, userId, db) : null)?.locationId ?? null;
  const taken = await readTakenStock(db, id, metadata);
  // From the surest source to the weakest: the place the stock was taken from, the place written
  // in the sale, the cashier's own place, the floor. It is null if none of them is known.
  const soldFromPlaceId =
    taken?.locationId ??
    readString(metadata, ['fulfillment_source_location_id', 'fulfillmentSourceLocationId', 'location_id']) ??
    (await sellsFrom(cashierId)) ??
    floorId;
  const van = places.find((place) => place.id === soldFromPlaceId && place.kind === 'van');
  // A van without a rep counts as the cashier's.
  const repId = van && (van.repUserId ?? cashierId);
  // Set only for a sale from a van whose rep isn't the person at the till. Otherwise it is empty,
  // and so is receiverSellsFromPlaceId, which hangs on it.
  const receivedByUserId = repId && actor.userId !== repId ? actor.userId : null;
  return {
    places,
    stockTaken: taken !== null,
    soldFromPlaceId,
    returnsGoToPlaceId: null,
    receivedByUserId,
    // Whoever has no place of their own sells from the floor.
    receiverSellsFromPlaceId: receivedByUserId && ((await sellsFrom(receivedByUserId)) ?? floorId),
  };
}

/**
 * What was paid is found backwards, as the part of the total that nothing else explains. A total
 * of 10000 with 1000 short supply, 4000 debt, 500 taken off the debt by earlier undos and 1500
 * store credit leaves 3000 paid. If 500 of that was refunded before, 2500 is still refundable.
 */
async function readMoney(db: ReadDb, detail: SaleDetail, actor: UndoActor) {
  const { id, storeId, customerId, totalCents, amountPaidCents, paymentMethod, metadata } = detail;
  const customer = await db.getFirstAsync('SELECT is_default FROM customers WHERE id = ?', [customerId]);
  const isWalkIn = !customerId?.trim() || isWalkInCustomer(customer);
  // Stays undefined for a walk-in, who then has no older debts.
  const account = customerId && !isWalkIn ? await listCustomerDebtLines(storeId, customerId, { db }) : undefined;
  const earlier = await readEarlierUndos(db, id);
  const ledgers = await readSaleLedgers(db, [id]);
  // A debit that only records applied store credit doesn't put the sale on the account.
  const isOnAccount = ledgers.get(id)?.rows.some((row) => isDebitRow(row) && !isStoreCreditAppliedDebit(row)) ?? false;
  // Both figures speak of the same credit, so the larger one counts. Their sum would take it off
  // the paid amount twice.
  const creditCents = Math.max(detail.creditAppliedCents, ledgers.get(id)?.creditSettledCents ?? 0);
  const missingCents = Math.min(totalCents, detail.shortSupplyGoodsCents + detail.shortSupplyShippingCents);
  const isCod = isCodPaymentMethodName(paymentMethod);
  // An order that stands on nobody's account owes its money by itself.
  const owesByItself = (isWalkIn || isCod) && !isOnAccount;
  // The order's own debt is less what earlier undos took off it. Lines of the account are counted
  // as they stand, and only those of this sale.
  const debtCents = owesByItself
    ? wholeCents(paymentFollowUpDueCents(detail, ledgers) - earlier.offDebtCents)
    : sumCents(account?.lines ?? [], (line) => (line.saleId === id ? line.remainingCents : 0));
  // Only what was never asked for. Goods that were paid or charged stay so after a short pick, and are undone with the rest.
  const neverPaidCents = isCod ? detail.unpaidShortSupplyCents : wholeCents(totalCents - amountPaidCents - creditCents);
  const offAccountCents = isCod ? missingCents : 0;
  // Off the account, goods count as short supply only as far as their money never came in. With a
  // total of 10000, 7000 paid, no credit and 4000 missing, that is 3000. On the account it is 0,
  // unless the order is cash on delivery.
  const shortSupplyCents = isOnAccount ? offAccountCents : Math.min(missingCents, neverPaidCents);
  // The sale itself hears of a payment on its account from the server alone.
  const paidCents = wholeCents(totalCents - shortSupplyCents - debtCents - earlier.offDebtCents - creditCents);

  const couponCents = wholeCents(metadata.couponCents ?? metadata.coupon_cents ?? metadata.coupon_discount_cents);
  const split = resolveCashChequeSplit({ payment_method: paymentMethod, total_amount_cents: totalCents, metadata });
  const tenders = tendersForUndo({
    paymentMethod,
    amountPaidCents: paidCents,
    chequeRows: await loadSaleChequeLedgerRows(id, db),
    splitCashCents: split?.cashCents ?? 0,
    couponCents,
  });
  // Earlier refunds are taken off here, not from paidCents, so the tenders are still worked out on
  // everything that was paid.
  const refundableCents = wholeCents(paidCents - earlier.refundedCents);
  // A walk-in gets the value of the goods, and has no account that could take a part of it.
  const enoughCents = isWalkIn ? totalCents : refundableCents;
  const isInEscrow = ['in_escrow', 'held', 'held_in_escrow'].includes(wordOf(detail.storeFundsState));
  // Here amountPaidCents is the figure worked out above, while escrowHeldCents takes the amount
  // recorded on the sale.
  return {
    isWalkIn,
    amountPaidCents: paidCents,
    storeCreditCents: creditCents,
    debtCents,
    shortSupplyCents,
    undoneCents: earlier.valueCents,
    refundableCents,
    olderDebts: (account?.owed ?? []).filter((line) => line.saleId !== id).map(olderDebtOf),
    couponCents,
    tenders,
    chequeStatus: tenders.find(({ method }) => method === 'cheque')?.status ?? null,
    escrowHeldCents: isInEscrow ? amountPaidCents : 0,
    ...(await readDrawers(db, storeId, { actor, sellerId: detail.cashierId, enoughCents })),
  };
}

/**
 * Sums up the returns that still stand. One worth 2500 with legs of 500 off the sale's own debt
 * and 2000 refunded gives those three figures.
 */
async function readEarlierUndos(db: ReadDb, saleId: string) {
  const returns = await readStandingReturns(db, saleId);
  // A return without readable legs counts wholly as a refund. A total of -2500 becomes 2500, as
  // returns may be stored with a negative total.
  const legs = returns.flatMap(
    (back) =>
      readUndoLegs(back.metadata) ?? [{ kind: 'refund', method: null, amountCents: Math.abs(back.total_cents ?? 0) }],
  );
  const valueCents = sumCents(returns, (back) => Math.abs(back.total_cents ?? 0));
  return { valueCents, offDebtCents: legCents(legs, ...OWN_DEBT_KINDS), refundedCents: legCents(legs, 'refund') };
}

/**
 * A sale without an order number is named by the short form of its id.
 */
const olderDebtOf = ({ saleId, remainingCents, createdAt, kind, orderNumber }: CustomerDebtLine): UndoOlderDebt => ({
  saleId,
  remainingCents,
  soldAt: createdAt,
  label:
    kind === 'earlier_balance' ? 'an earlier balance' : `sale #${orderNumber ?? formatShortOrderReference(saleId)}`,
});
