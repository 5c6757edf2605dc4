import { withLocalDb } from '@/db';
import { repriceCartItems } from '@/lib/cart/line-pricing';
import {
  buildParkedTillLabel,
  PARKED_TILL_CAP,
  PARKED_TILL_SCHEMA_VERSION,
  type ParkedTillSession,
} from '@/lib/cart/parked-till';
import { type ActiveVisit, effectiveCartCustomerId } from '@/lib/cart/records';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { productService } from '@/services/catalog/product-service';
import { loadPartnerPriceBookForCustomer } from '@/services/customers/partner-pricing';
import { getLocalTillStockByProductIds, getWarehouseStockByLocation } from '@/services/stock/levels';
import { getLocalAgentBagLocationId } from '@/services/stock/places';
import { useAuthStore } from '@/stores/auth-store';
import { flushTillPersist, ignoresStockCap, useCartStore } from '@/stores/cart';
import { dropPaidCarts } from '@/stores/cart/paid-carts';
import { changeParkedTills, useParkedTillStore, withStoredParkedTills } from '@/stores/cart/parked-tills';
import { flushCart } from '@/stores/cart/stored-cart';

// Moves sales between the live till and the parked ones.

export { buildParkedTillLabel, flushTillPersist };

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
  | { ok: false; reason: 'not_found' | 'no-context' | 'processing' };

interface TillContext {
  userId: string;
  storeId: string;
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

export const liveTillHasWork = (): boolean =>
  cart().items.length > 0 || Boolean(cart().pendingOrder || cart().activeVisit);

function tillContext(): TillContext | null {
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

function snapshotLiveTill(context: TillContext, givenName?: string | null): ParkedTillSession {
  const { items, mark, pendingOrder, activeVisit, checkout, getItemCount } = cart();
  const customerName = givenName ?? activeVisit?.customerName ?? pendingOrder?.customerName ?? checkout.customerName;
  const itemCount = Number.isInteger(getItemCount()) ? getItemCount() : items.length;
  return {
    id: newId(),
    schemaVersion: PARKED_TILL_SCHEMA_VERSION,
    ...context,
    pausedAt: nowIso(),
    label: buildParkedTillLabel({ customerName, itemCount }),
    cart: { items, mark, pendingOrder, activeVisit },
    checkout,
  };
}

export function pauseLiveTill({ customerName }: { customerName?: string | null } = {}): PauseTillResult {
  const reason = pauseRefusal();
  const context = tillContext();
  if (reason || !context) return { ok: false, reason: reason ?? 'no-context' };
  const added = parked().addSession(snapshotLiveTill(context, customerName));
  if (!added.ok) return added;
  cart().clearLiveSale();
  closePayment?.();
  flushTillPersist().catch((error) => console.warn('[TillSession] The parked sale was not kept', error));
  return added;
}

/** Makes one of the user's own parked sales the live one, at today's prices, and parks the live one in its place. */
export async function resumeParkedTill(
  sessionId: string,
  { stockByProductId }: { stockByProductId?: ReadonlyMap<string, number> } = {},
): Promise<ResumeTillResult> {
  const context = tillContext();
  if (!context) return { ok: false, reason: 'no-context' };
  await dropPaidCarts().catch((error) => console.warn('[TillSession] Could not look for paid carts', error));
  const session = parked()
    .sessionsFor(context.userId, context.storeId)
    .find(({ id }) => id === sessionId);
  if (!session) return { ok: false, reason: 'not_found' };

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
    const live = liveTillHasWork() ? [snapshotLiveTill(context)] : [];
    cart().replaceLiveTill(sale);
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

/** What can't be read leaves the sale as it was parked, without its visit. */
async function broughtUpToDate({ storeId, userId, cart: sale, checkout }: ParkedTillSession) {
  const activeVisit =
    sale.activeVisit && (await isStillVisiting(sale.activeVisit, { storeId, userId })) ? sale.activeVisit : null;
  const customerId = effectiveCartCustomerId({ ...sale, activeVisit, checkout });
  const partnerId = customerId === effectiveCartCustomerId(cart()) ? cart().salePartnerId : null;
  const partnerPricing = await withLocalDb((db) =>
    loadPartnerPriceBookForCustomer(db, { storeId, customerId, partnerId }),
  ).catch(() => null);
  const catalog = await productService.loadRegisterCatalog(storeId).catch(() => null);
  const items = catalog ? repriceCartItems(sale.items, catalog, partnerPricing).items : sale.items;
  return { ...sale, items, activeVisit, checkout, partnerPricing };
}

async function isStillVisiting({ visitId }: ActiveVisit, { storeId, userId }: TillContext): Promise<boolean> {
  const active = await withLocalDb((db) =>
    db.getFirstAsync<{ id: string }>(
      `SELECT id FROM agent_visits WHERE store_id = ? AND agent_user_id = ? AND status = 'active' AND deleted_at IS NULL
       ORDER BY started_at DESC LIMIT 1`,
      [storeId, userId],
    ),
  ).catch(() => null);
  return active?.id === visitId;
}

export const clearParkedTill = (sessionId: string): ParkedTillSession | null => parked().removeSession(sessionId);

export function clearAllParkedTills(userId: string, storeId: string): void {
  for (const { id } of parked().sessionsFor(userId, storeId)) clearParkedTill(id);
}

export const wipeParkedTillsForUserSwitch = (): void => parked().clearAllSessions();
