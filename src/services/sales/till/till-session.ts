import { withLocalDb } from '@/db';
import { clearAgreedFieldsOnLine, repriceCartItems } from '@/lib/cart/line-pricing';
import { buildParkedTillLabel, PARKED_TILL_CAP, type ParkedTillSession } from '@/lib/cart/parked-till';
import { type CartLine, effectiveCartCustomerId } from '@/lib/cart/records';
import { productService } from '@/services/catalog/product-service';
import { loadPartnerPriceBookForCustomer } from '@/services/customers/partner-pricing';
import { getLocalTillStockByProductIds, getWarehouseStockByLocation } from '@/services/stock/levels';
import { getLocalAgentBagLocationId } from '@/services/stock/places';
import { useAuthStore } from '@/stores/auth-store';
import { flushTillPersist, ignoresStockCap, useCartStore } from '@/stores/cart';
import { dropPaidCarts } from '@/stores/cart/paid-carts';
import { liveTillHasWork, parkSale, snapshotLiveTill, type TillContext } from '@/stores/cart/park';
import { changeParkedTills, useParkedTillStore, withStoredParkedTills } from '@/stores/cart/parked-tills';
import { flushCart } from '@/stores/cart/stored-cart';

// Moves sales between the live till and the parked ones.

export { buildParkedTillLabel, flushTillPersist, liveTillHasWork };

export type PauseRefusal = 'processing' | 'empty' | 'no-context' | 'cap';
export type PauseTillResult = { ok: true; session: ParkedTillSession } | { ok: false; reason: PauseRefusal };

export type ResumeTillResult =
  | {
      ok: true;
      session: ParkedTillSession;
      /** The live sale was parked in its place. */
      swapped: boolean;
      /** Lines that the van's stock cut down. */
      clampedNames: string[];
    }
  | { ok: false; reason: 'not_found' | 'no-context' | 'processing' }
  /** Somebody has to agree first. */
  | { ok: false; reason: 'other_customer'; was: string; now: string };

interface ResumeOptions {
  stockByProductId?: ReadonlyMap<string, number>;
  /** The person knows that the goods were for another customer. */
  isConfirmed?: boolean;
}

const cart = useCartStore.getState;
const parked = useParkedTillStore.getState;

let closePayment: (() => void) | null = null;

/** How pausing closes an open payment sheet. */
export function setTillPaymentCloser(close: (() => void) | null): void {
  closePayment = close;
}

export const setTillPaymentProcessing = (isProcessing: boolean): void => cart().setPaymentProcessing(isProcessing);

export const isTillPaymentProcessing = (): boolean => cart().paymentProcessing;

export function tillContext(): TillContext | null {
  const { user, currentStoreId } = useAuthStore.getState();
  const storeId = cart().storeId ?? currentStoreId;
  return user && storeId ? { userId: user.id, storeId } : null;
}

export function pauseRefusal(): PauseRefusal | null {
  if (isTillPaymentProcessing()) return 'processing';
  if (!liveTillHasWork()) return 'empty';
  const context = tillContext();
  if (!context) return 'no-context';
  return parked().sessionsFor(context.userId, context.storeId).length >= PARKED_TILL_CAP ? 'cap' : null;
}

export const canPauseTill = (): boolean => pauseRefusal() === null;

export function pauseLiveTill({ customerName }: { customerName?: string | null } = {}): PauseTillResult {
  const reason = pauseRefusal();
  const context = tillContext();
  const session = reason || !context ? null : parkSale(context, customerName);
  if (!session) return { ok: false, reason: reason ?? 'no-context' };
  closePayment?.();
  flushTillPersist().catch((error) => console.warn('[TillSession] The parked sale was not kept', error));
  return { ok: true, session };
}

let resuming: Promise<unknown> | null = null;

/** While a sale is being resumed, until it is there: what is rung up before that would stand in another one. */
export const tillResumed = (): Promise<unknown> | null => resuming;

/** Makes one of the user's own parked sales the live one, at today's prices, and parks the live one in its place. */
export function resumeParkedTill(sessionId: string, options: ResumeOptions = {}): Promise<ResumeTillResult> {
  const own = (resuming ?? Promise.resolve()).then(() => resume(sessionId, options));
  const settled = own.then(
    () => {},
    () => {},
  );
  resuming = settled;
  void settled.then(() => {
    if (resuming === settled) resuming = null;
  });
  return own;
}

async function resume(
  sessionId: string,
  { stockByProductId, isConfirmed = false }: ResumeOptions,
): Promise<ResumeTillResult> {
  const context = tillContext();
  if (!context) return { ok: false, reason: 'no-context' };
  await dropPaidCarts().catch((error) => console.warn('[TillSession] Could not look for paid carts', error));
  const session = parked()
    .sessionsFor(context.userId, context.storeId)
    .find(({ id }) => id === sessionId);
  if (!session) return { ok: false, reason: 'not_found' };

  const others = isConfirmed ? null : otherCustomers(session);
  if (others) return { ok: false, reason: 'other_customer', ...others };

  const sale = await broughtUpToDate(session);
  const stock = stockByProductId ?? (await readStockFor(sale, context).catch(() => null));

  let result: ResumeTillResult = { ok: false, reason: 'not_found' };
  let swap: ((sessions: ParkedTillSession[]) => ParkedTillSession[]) | undefined;
  await withStoredParkedTills(async (sessions, storeMeanwhile) => {
    // Another tab, or a second tap, may have taken it meanwhile; or somebody else the till.
    const now = tillContext();
    if (
      !sessions.some(({ id }) => id === sessionId) ||
      now?.userId !== context.userId ||
      now.storeId !== context.storeId
    )
      return sessions;
    if (isTillPaymentProcessing()) {
      result = { ok: false, reason: 'processing' };
      return sessions;
    }
    const live = [snapshotLiveTill(context)].filter((session) => session !== null);
    cart().replaceLiveTill(sale, repricedCount(session.cart.items, sale.items));
    if (stock) cart().applyLiveStock(stock);
    result = { ok: true, session, swapped: live.length > 0, clampedNames: cart().clampQuantitiesToStock() };
    swap = (list) => [...list.filter(({ id }) => id !== sessionId && id !== live[0]?.id), ...live];
    // Each sale is written to its new place before it leaves its old one.
    if (live.length > 0) await storeMeanwhile([...sessions, ...live]);
    await flushCart();
    return swap(sessions);
  }).catch((error) => {
    if (!swap) throw error;
    // The till has changed hands already, so the list must follow even on a device that can't keep it.
    changeParkedTills(swap);
  });
  return result;
}

/** A sale from the van is measured against the van, never the floor. */
async function readStockFor({ items, activeVisit }: ParkedTillSession['cart'], { storeId, userId }: TillContext) {
  const productIds = items.map((line) => line.product_id);
  if (!activeVisit && ignoresStockCap(null)) return getLocalTillStockByProductIds(storeId, userId, productIds);
  const vanId = await getLocalAgentBagLocationId(storeId, userId);
  if (!vanId) return null;
  const inVan = await getWarehouseStockByLocation(vanId);
  return new Map(productIds.map((id) => [id, inVan.get(id) ?? 0]));
}

/** Goods that were packed for one customer, on a visit to another. */
function otherCustomers({ cart: sale, checkout }: ParkedTillSession): { was: string; now: string } | null {
  const visit = cart().activeVisit;
  const wasFor = effectiveCartCustomerId({ ...sale, checkout });
  if (!visit || !wasFor || wasFor === visit.customerId) return null;
  const was = sale.activeVisit?.customerName ?? sale.pendingOrder?.customerName ?? checkout.customerName;
  return { was: was ?? 'another customer', now: visit.customerName ?? 'this customer' };
}

/**
 * The goods belong to the visit that is running now, with its customer and prices; an order stays one. What can't be read
 * leaves them as they were parked.
 */
async function broughtUpToDate({ storeId, cart: { activeVisit: parkedOn, ...goods }, checkout }: ParkedTillSession) {
  const { activeVisit: running, checkout: current } = cart();
  const activeVisit = running && {
    ...running,
    hubAction: parkedOn?.hubAction ?? running.hubAction,
    openedAs: running.openedAs ?? running.hubAction ?? 'van_sale',
  };
  const { customerId, customerName, customerPhone } = running ? current : checkout;
  const sale = { ...goods, activeVisit, checkout: { ...checkout, customerId, customerName, customerPhone } };
  const buyerId = effectiveCartCustomerId(sale);
  // A price that was agreed with one customer isn't another's.
  const isSameBuyer = buyerId === effectiveCartCustomerId({ ...goods, activeVisit: parkedOn, checkout });
  const lines = isSameBuyer ? goods.items : goods.items.map(clearAgreedFieldsOnLine);
  const partnerId = buyerId === effectiveCartCustomerId(cart()) ? cart().salePartnerId : null;
  const partnerPricing = await withLocalDb((db) =>
    loadPartnerPriceBookForCustomer(db, { storeId, customerId: buyerId, partnerId }),
  ).catch(() => null);
  const productIds = lines.map((line) => line.product_id || line.id);
  const catalog = await productService.loadRegisterCatalog(storeId, productIds).catch(() => null);
  const items = catalog ? repriceCartItems(lines, catalog, partnerPricing).items : lines;
  return { ...sale, items, partnerPricing };
}

/** Somebody may have written down what it came to when it was paused. */
const repricedCount = (before: readonly CartLine[], now: readonly CartLine[]): number =>
  now.filter(({ price_cents }, at) => price_cents !== before[at]?.price_cents).length;

export const clearParkedTill = (sessionId: string): ParkedTillSession | null => parked().removeSession(sessionId);

export function clearAllParkedTills(userId: string, storeId: string): void {
  for (const { id } of parked().sessionsFor(userId, storeId)) clearParkedTill(id);
}

export const wipeParkedTillsForUserSwitch = (): void => parked().clearAllSessions();
