/*
 * Keeps the cart, the receiving warehouse and the placed orders in React state and hands them to
 * the desk's screens by context. Cart changes go through the pure functions of cart.ts, and the
 * count, total and seller groups are worked out anew from the lines at each render. placeOrder
 * turns the lines into orders and then empties the cart.
 */
import { createContext, type ReactNode, use, useState } from 'react';
import {
  groupBySeller,
  ordersFor,
  type SellerGroup,
  type SourcingCartLine,
  totalOf,
  withOffer,
  withQuantity,
} from './cart';
import { MOCK_WAREHOUSES, type SourcingOffer, type SourcingPurchaseOrder } from './sample';

/**
 * Callers have to test ok before TypeScript lets them read reason.
 */
type Refusal = { ok: false; reason: string };

interface SourcingMock {
  warehouseId: string | null;
  setWarehouseId(id: string | null): void;
  lines: readonly SourcingCartLine[];
  addOffer(offer: SourcingOffer, qty?: number): { ok: true } | Refusal;
  setQty(offerId: string, qty: number): void;
  removeLine(offerId: string): void;
  clearCart(): void;
  /**
   * The sum of the quantities, not the number of lines: 10 of kola and 20 of water give 30.
   */
  lineCount: number;
  cartTotalGhs: number;
  sellerGroups: SellerGroup[];
  /** Placed while the desk is open, the newest first. */
  purchases: readonly SourcingPurchaseOrder[];
  placeOrder(): { ok: true; orderIds: string[] } | Refusal;
}

const SourcingContext = createContext<SourcingMock | null>(null);

export function useSourcingMock(): SourcingMock {
  const desk = use(SourcingContext);
  // The context's default is null, so a screen mounted outside the provider fails here at once.
  if (!desk) throw new Error('useSourcingMock must be used within SourcingMockProvider');
  return desk;
}

/** Cart and orders of the desk. Leaving it forgets them. */
export function SourcingMockProvider({ children }: { children: ReactNode }) {
  const [warehouseId, setWarehouseId] = useState<string | null>(MOCK_WAREHOUSES[0]?.id ?? null);
  const [lines, setLines] = useState<readonly SourcingCartLine[]>([]);
  const [purchases, setPurchases] = useState<readonly SourcingPurchaseOrder[]>([]);
  const desk: SourcingMock = {
    warehouseId,
    setWarehouseId,
    lines,
    addOffer(offer, qty) {
      if (!offer.inStock) return { ok: false, reason: 'Out of stock at this seller' };
      // The updater form works on the latest lines, so two calls before the next render both
      // count.
      setLines((before) => withOffer(before, offer, qty));
      return { ok: true };
    },
    setQty: (offerId, qty) => setLines((before) => withQuantity(before, offerId, qty)),
    removeLine: (offerId) => setLines((before) => before.filter((line) => line.offerId !== offerId)),
    clearCart: () => setLines([]),
    lineCount: lines.reduce((sum, { qty }) => sum + qty, 0),
    cartTotalGhs: totalOf(lines),
    sellerGroups: groupBySeller(lines),
    purchases,
    placeOrder() {
      if (lines.length === 0) return { ok: false, reason: 'Cart is empty' };
      // The warehouse stays chosen after an order, so the next one goes to the same place unless
      // it is changed.
      if (!warehouseId) return { ok: false, reason: 'Pick a receiving warehouse' };
      const orders = ordersFor(lines, warehouseId, new Date());
      // New orders go in front, which keeps the newest first.
      setPurchases((before) => [...orders, ...before]);
      setLines([]);
      return { ok: true, orderIds: orders.map(({ id }) => id) };
    },
  };
  return <SourcingContext value={desk}>{children}</SourcingContext>;
}
