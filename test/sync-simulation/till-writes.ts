// Runs on a device, inside the application: the records that people make there, through the services of the screens.
// The services choose their own ids, so each record carries a `mark` by which it is found again.

import { type SqlValue, withLocalDb } from '@/db';
import { VisitRefusal } from '@/lib/field/visit-end';
import type { SupplyLine } from '@/lib/orders/short-pick';
import type { FulfilmentTicket, TicketCommand, TicketViewer } from '@/lib/orders/tickets/types';
import { bookPriceForLine } from '@/lib/pricing/partner-book';
import { remainingOf } from '@/lib/sales/undo/goods';
import { isOfflineSalesBlocked, OfflineReadOnlyError } from '@/services/access/offline-policy';
import { getMerchantPriceUpdate, savePriceUpdateRows } from '@/services/catalog/business-api-service';
import { setOutletBasePrice } from '@/services/catalog/outlet-price';
import { getPriceBookGrid, savePriceBookGrid } from '@/services/catalog/price-books';
import { productService } from '@/services/catalog/product-service';
import { updateCategory } from '@/services/catalog/shelf-labels';
import { customerService } from '@/services/customers';
import { loadPartnerPriceBookForCustomer } from '@/services/customers/partner-pricing';
import {
  beginVisit,
  checkoutDutySession,
  discardBlankVisit,
  endVisit,
  findOpenDutySession,
  forceCheckoutDutySession,
  getActiveVisit,
  listTodayDutySessions,
  startDutySession,
} from '@/services/field';
import { writeLocally } from '@/services/local-write';
import { applyTicketCommand, loadFulfilmentTicket } from '@/services/orders/tickets';
import { recordCreditTransaction, recordCustomerSettlement } from '@/services/receivables';
import { paymentService } from '@/services/sales/tenders';
import { loadUndoSaleScreenInput, postUndoSale } from '@/services/sales/undo';
import { voidTransaction } from '@/services/sales/void-sale';
import { recordInventoryAdjustment } from '@/services/stock';
import { loadOutToBag, returnBagStock } from '@/services/stock/agent-bag-service';
import { getLocalAgentBagLocationId } from '@/services/stock/places';
import { approveVanCount, listVanCounts, queueOwnVanCount } from '@/services/stock/vans';
import { loadVanSettleDraft } from '@/services/stock/vans/settle-draft';
import { loadSnapshot, saveTransfer } from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';
import { touched } from '../touched';

const PIECE_ID = '50000000-0000-4000-8000-000000000001';

export function openSession(): { userId: string; storeId: string; merchantId: string } {
  const { user, selectedStore } = useAuthStore.getState();
  if (!user || !selectedStore) throw new Error('Nobody has opened the outlet.');
  return { userId: user.id, storeId: selectedStore.id, merchantId: selectedStore.merchant_id ?? '' };
}

export const read = (sql: string, params: readonly SqlValue[]) => withLocalDb((db) => db.getAllAsync(sql, params));

/**
 * What a person may be told: another till was quicker, the server couldn't be asked, or it came back from a copy and the
 * other till has yet to send its sale again.
 */
const REFUSALS =
  /^Connect |already exists|already been voided|This sale changed|cannot undo|(?:Customer|Sale) not found|Unable to verify phone|Stock is not there yet|already marked as paid|already has a short-pick|Another device has recorded/;

/** False when it was refused. */
async function unlessRefused(write: Promise<unknown>): Promise<boolean> {
  try {
    await write;
    return true;
  } catch (error) {
    if (!(error instanceof Error && REFUSALS.test(error.message))) throw error;
    return false;
  }
}

export interface Sale {
  mark: string;
  lines: readonly { productId: string; quantity: number }[];
  customerId: string | null;
  tender: 'cash' | 'on_account' | 'half in cash' | 'cod';
  /** The goods are packed and brought later. */
  isOrder?: boolean;
  /** For the customer whom the seller is visiting just then, if there is one. */
  isOnVisit?: boolean;
}

/** What the register asks for a unit of each product, and what a partner's member pays instead. */
export async function readPrices(customerId: string | null) {
  const { storeId } = openSession();
  const products = await productService.loadRegisterCatalog(storeId);
  const pricing = await withLocalDb((db) => loadPartnerPriceBookForCustomer(db, { storeId, customerId }));
  return products.map(({ id: productId, name, price_cents, base_uom_id }) => ({
    productId,
    name,
    ofAll: price_cents ?? 0,
    ofCustomer: bookPriceForLine(pricing, productId, base_uom_id),
  }));
}

const DELIVER_LATER = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' } as const;

export async function sell({ mark, lines, tender, isOrder, isOnVisit, ...to }: Sale): Promise<void> {
  if (await paymentService.refusalOfAnyTender()) return;
  const { storeId, userId } = openSession();
  const visit = isOnVisit ? await getActiveVisit(storeId, userId) : null;
  const customerId = visit?.customer_id ?? to.customerId;
  const prices = new Map((await readPrices(customerId)).map((price) => [price.productId, price]));
  const cartItems = lines.map(({ productId, quantity }) => {
    const price = prices.get(productId);
    if (!price) throw new Error(`The register doesn't offer ${productId}.`);
    const unit_price_cents = price.ofCustomer ?? price.ofAll;
    return { product_id: productId, product_name: price.name, quantity, unit_price_cents };
  });
  const total = cartItems.reduce((sum, line) => sum + line.unit_price_cents * line.quantity, 0);
  const totals = { subtotal_cents: total, tax_cents: 0, total_cents: total };
  const isPartial = tender === 'half in cash';
  const buyer = { customer_id: customerId, visit_id: visit?.id };
  const sale = { store_id: storeId, cashier_id: userId, ...buyer, notes: mark, cartItems };
  const { success, message } = await paymentService.processPayment({
    method: isPartial ? 'cash' : tender,
    amount: isPartial ? total / 2 : total,
    currency: 'GHS',
    metadata: { ...sale, ...(isOrder && DELIVER_LATER), ...totals, isPartial },
  });
  if (!success) throw (await isOfflineSalesBlocked()) ? new OfflineReadOnlyError() : new Error(message);
}

export const voidSale = (saleId: string) => unlessRefused(voidTransaction(saleId));

/** All that is left of the sale's first line comes back, so that two tills often take back the same goods. */
export async function takeBack(undoId: string, saleId: string): Promise<void> {
  const { storeId, userId } = openSession();
  const actor = { userId, role: 'manager', name: null };
  const sale = await loadUndoSaleScreenInput({ storeId, saleId, actor });
  const line = sale?.lines.find((one) => remainingOf(one) > 0);
  if (!sale || !line) return;
  const picks = [{ lineId: line.id, quantity: remainingOf(line), condition: 'sellable', staffPlaceId: null }] as const;
  const answers = { option: 'return_some', picks, reasonCode: 'wrong_item' } as const;
  const approval = { userId, role: 'manager', label: 'Manager' } as const;
  await unlessRefused(postUndoSale(storeId, { undoId, sale, answers, approval }));
}

const MANAGER = { jobRole: 'manager', canFulfil: true, canTakePayment: true, deviceWritable: true } as const;

/**
 * The next step of an order, as its ticket stands here: what can't be supplied, the goods, the money, the handover. Gives
 * whether something is sure to be missing.
 */
export async function serveOrder(saleId: string, isShort: boolean): Promise<boolean> {
  const { storeId, userId } = openSession();
  const viewer: TicketViewer = { ...MANAGER, userId, online: navigator.onLine };
  const ticket = await loadFulfilmentTicket({ storeId, saleId, viewer });
  const command = ticket && nextCommand(ticket, isShort);
  if (!command) return false;
  const isDone = await unlessRefused(applyTicketCommand({ ticketId: saleId, storeId, command, viewer }));
  return isDone && command.type === 'short_pick';
}

function nextCommand({ actions, lines, next }: FulfilmentTicket, isShort: boolean): TicketCommand | undefined {
  const mayBeShort = actions.some(({ command, blocked }) => command.type === 'short_pick' && !blocked);
  if (!isShort || !mayBeShort) return next?.command;
  // One of the first product is missing.
  const supply = lines.map(({ id, selectedQuantity }, index): SupplyLine => {
    return { itemId: id, fulfilledSelectedQuantity: index === 0 ? selectedQuantity - 1 : selectedQuantity };
  });
  return { type: 'short_pick', lines: supply };
}

/** On the Floor, or at the place named. */
export async function adjustStock(id: string, productId: string, delta: number, locationId?: string): Promise<void> {
  const { storeId, userId: adjustedBy } = openSession();
  const adjustmentType = delta < 0 ? 'correction' : 'received';
  const why = { adjustmentType, adjustedBy, reason: 'Counted' };
  await recordInventoryAdjustment({ id, storeId, productId, delta, locationId, ...why });
}

/** Above 0 the customer owes more. */
export async function enterCredit(id: string, customerId: string, cents: number): Promise<void> {
  const { storeId, userId: recordedBy } = openSession();
  await writeLocally({ reason: 'credit-entered', tables: [] }, (write) =>
    recordCreditTransaction(write, customerId, storeId, cents, cents < 0 ? 'payment' : 'debit', { id, recordedBy }),
  );
}

/** The oldest debts are paid first. */
export async function takePayment(mark: string, customerId: string, amountCents: number): Promise<void> {
  const { storeId, userId: recordedBy } = openSession();
  const visit = await getActiveVisit(storeId, recordedBy);
  const payer = { storeId, customerId, visitId: visit?.customer_id === customerId ? visit.id : null };
  const money = { amountCents, type: 'payment' } as const;
  await unlessRefused(recordCustomerSettlement({ ...payer, recordedBy, money, idempotencyKey: mark }));
}

export const addCustomer = (mark: string, name: string, phone: string) =>
  unlessRefused(
    customerService.createCustomer({ store_id: openSession().storeId, name, phone, town: 'Kumasi', notes: mark }),
  );

export const editCustomer = (id: string, changes: Readonly<Record<string, string>>) =>
  unlessRefused(customerService.updateCustomer(id, touched(changes)));

export const repriceProduct = (id: string, priceCents: number) => productService.update(id, touched({ priceCents }));

/** For this outlet only. */
export const repriceHere = (productId: string, priceCents: number) =>
  setOutletBasePrice({ storeId: openSession().storeId, productId, priceCents });

/** In the office, where the server keeps the prices: what everybody pays, or with a book those who buy by it. */
export async function repriceInOffice(productId: string, sell_price_cents: number, bookId?: string): Promise<void> {
  const { storeId, merchantId } = openSession();
  if (bookId) {
    const { rows } = await getPriceBookGrid(storeId, bookId, [productId]);
    const changes = rows.map(({ product_id, uom_id, snapshot_token: expected_token }) => {
      return { product_id, uom_id, sell_price_cents, expected_token };
    });
    await savePriceBookGrid(storeId, bookId, changes);
  } else {
    const { rows } = await getMerchantPriceUpdate(merchantId, [productId]);
    const changes = rows.map(({ product_id, uom_id, snapshot_token: expected_token }) => {
      return { product_id, uom_id, sell_price_cents, expected_token };
    });
    await savePriceUpdateRows(merchantId, changes);
  }
}

export const renameShelf = (id: string, name: string) => updateCategory(id, touched({ name }));

const REP_AT = { latitude: 5.6, longitude: -0.2 };

export type DayStep = 'goes on' | 'discards' | 'ends the day' | 'ends the others’ days';

/** The next step of a sales rep's day, whatever the last one was. */
export async function workInField(customerId: string, step: DayStep): Promise<void> {
  const { userId, storeId } = openSession();
  const rep = { storeId, agentUserId: userId, coords: REP_AT };
  const visit = await getActiveVisit(storeId, userId);
  const day = await findOpenDutySession(storeId, userId);
  const work = async () => {
    if (step === 'ends the others’ days') {
      for (const { id, agent_user_id } of await listTodayDutySessions({
        storeId,
        currentUserId: userId,
        readAll: true,
      }))
        if (agent_user_id !== userId) await forceCheckoutDutySession({ storeId, sessionId: id, actorUserId: userId });
    } else if (!day) await startDutySession(rep);
    else if (step === 'ends the day') await checkoutDutySession({ ...rep, sessionId: day.id });
    else if (!visit) await beginVisit({ ...rep, customerId });
    else if (step === 'discards') await discardBlankVisit({ ...rep, visitId: visit.id });
    else await endVisit({ ...rep, visitId: visit.id, unproductiveReason: 'owner_absent' });
  };
  await work().catch((error) => {
    // Another phone of the same rep was quicker.
    if (!(error instanceof VisitRefusal)) throw error;
  });
}

/** The server moves the goods. Whoever gets no answer finds the transfer unfinished, and sends the same once more. */
export async function fetchFromWarehouse(fromPlaceId: string, productId: string, qty: number): Promise<void> {
  const { storeId, userId: actorUserId } = openSession();
  const acting = { storeId, actorUserId, actorName: 'Manager', can: () => true };
  const snapshot = await loadSnapshot(acting);
  const lines = [{ productId, uomId: PIECE_ID, qty }];
  const transfer = { fromPlaceId, toPlaceId: snapshot.floor?.id ?? '', lines };
  const { ok } = await saveTransfer(acting, snapshot, transfer);
  if (!ok) await saveTransfer(acting, snapshot, transfer);
}

/** From the floor into the seller's own van, or back. Whoever gets no answer asks once more. */
export async function moveVanStock(mark: string, productId: string, quantity: number): Promise<void> {
  const { storeId } = openSession();
  const move = { items: [{ product_id: productId, quantity: Math.abs(quantity) }], idempotency_key: mark };
  const send = () => (quantity > 0 ? loadOutToBag(storeId, move) : returnBagStock(storeId, move));
  await unlessRefused(send().catch(send));
}

/** The weekly count of the seller's own van, in which something is missing. */
export async function countVan(id: string, missing: number): Promise<void> {
  const { storeId, userId: repUserId } = openSession();
  if (!(await getLocalAgentBagLocationId(storeId, repUserId))) return;
  const { vanId: locationId, lines } = await loadVanSettleDraft(storeId, repUserId, 'weekly');
  const counted = lines.map(({ productId, expected }) => [productId, Math.max(0, expected - missing)]);
  const cutoff = new Date().toISOString();
  const count = { id, storeId, repUserId, locationId, cutoff, lines, cashCountedCents: 5000 };
  await queueOwnVanCount({ ...count, countedByProduct: Object.fromEntries(counted) });
}

/** A manager takes the first count that waits for it. */
export async function approveVan(): Promise<void> {
  const { storeId } = openSession();
  const waiting = (await listVanCounts(storeId)).find(({ status }) => status === 'pending_review');
  if (waiting) await approveVanCount(storeId, waiting);
}
