import { create } from 'zustand';
import {
  type AgreedPriceLine,
  agreePriceOnLine,
  applyQuantityToCartLine,
  type CatalogRepriceMode,
  changeLineQuantity,
  clearAgreedFieldsOnLine,
  hasLostAgreement,
  newCartLine,
  repriceCartItems,
} from '@/lib/cart/line-pricing';
import { customerChangeBlockReason } from '@/lib/cart/mid-sale';
import { type CountedGoods, holdsMoreThan, unpaidRest } from '@/lib/cart/paid-lines';
import { sanitizeTillPartnerChoices } from '@/lib/cart/persona';
import {
  type ActiveVisit,
  type AgreedPriceApproval,
  type CartCheckout,
  type CartLine,
  EMPTY_CART_CHECKOUT,
  effectiveCartCustomerId,
  type PartnerPricing,
  type PendingOrder,
  type PriceUpdateNotice,
  type TillPartnerChoice,
} from '@/lib/cart/records';
import { resolveRegisterSellOption } from '@/lib/cart/sell-options';
import { getQuantityStep } from '@/lib/cart/sell-quantity';
import { cartIgnoresStockCap, normalizeCartQuantity } from '@/lib/cart/stock-caps';
import type { CatalogProduct, SellOption } from '@/lib/catalog/product';
import { newId } from '@/lib/ids';
import { lineTotalCents } from '@/lib/money/line-total';
import { addBaseQuantities } from '@/lib/quantities/base';
import { sumCents } from '@/lib/sales/cents';
import { calculateCartSubtotal, calculateCartTaxBreakdown, type TaxComponent } from '@/lib/tax/components';
import { useAuthStore } from '@/stores/auth-store';
import { recordMeaningfulActivity } from '@/stores/last-activity';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

export interface CartState {
  items: CartLine[];
  /**
   * Names this one sale from its first line on, also while it is parked and over a restart: what pays it notes the mark,
   * and a cart whose mark is noted is never sold again. It outlives the last line, since a charge that was begun for the
   * cart may still be paid; only a cart that is cleared or sold gives it up.
   */
  mark: string | null;
  /** When its goods changed last. By that an older copy, which a crash brought back, is known. */
  changedAt: number;
  /** For the tiles: a product's quantities added up, whatever their units. */
  qtyByProductId: Readonly<Record<string, number>>;
  storeId: string | null;
  pendingOrder: PendingOrder | null;
  activeVisit: ActiveVisit | null;
  checkout: CartCheckout;
  /** While true the customer stays, prices stay, and the sale can't be parked. */
  paymentProcessing: boolean;
  deferredRepriceCatalog: readonly CatalogProduct[] | null;
  /** The price book that came during a payment. */
  deferredPartnerPricing: { pricing: PartnerPricing | null } | null;
  priceUpdateNotice: PriceUpdateNotice | null;
  partnerPricing: PartnerPricing | null;
  salePartnerId: string | null;
  partnerChoices: TillPartnerChoice[];
  partnerChoiceRequired: boolean;
  agreedPriceApproval: AgreedPriceApproval | null;
}

type TaxArguments = [rate?: number, enabled?: boolean, components?: readonly TaxComponent[] | null];

/** None of them throws. What is refused leaves the cart as it is: the screens check and explain beforehand. */
interface CartActions {
  /** Adds a line, or steps the one of that product and unit. */
  addToCart(what: { product: CatalogProduct; sellOption?: SellOption | null; quantityToAdd?: number | null }): void;
  removeFromCart(lineId: string): void;
  updateQuantity(lineId: string, requested: number): void;
  /** Inside a visit its customer and prices stay for the next sale, which goes the way that the register was opened for. */
  clearCart(): void;
  clearLiveSale(): void;
  /** Goods that were paid go, with null all of them; what was rung up since is a sale of its own. */
  takeOutPaid(paid: readonly CountedGoods[] | null): void;
  replaceLiveTill(
    sale: Pick<CartState, 'items' | 'mark' | 'pendingOrder' | 'activeVisit' | 'checkout'> &
      Partial<Pick<CartState, 'agreedPriceApproval' | 'partnerPricing'>>,
    repricedCount?: number,
  ): void;
  /** Another customer ends every agreed price. */
  setCheckout(choices: Partial<CartCheckout>): void;
  setPaymentProcessing(isProcessing: boolean): void;
  setStoreId(storeId: string | null): void;

  applyCatalogPrices(catalog: readonly CatalogProduct[]): void;
  setSalePartnerId(partnerId: string | null): void;
  setPartnerPersona(persona: { required: boolean; choices: readonly TillPartnerChoice[] }): void;
  setPartnerPricing(pricing: PartnerPricing | null): void;
  applyAgreedPrices(entries: readonly AgreedPriceLine[], approval: AgreedPriceApproval): void;
  clearAgreedPriceApproval(): void;

  applyLiveStock(stockByProductId: ReadonlyMap<string, number>): void;
  /** Gives the names of the lines that were reduced or removed. */
  clampQuantitiesToStock(): string[];

  startDeliveryOrder(order?: { customerId?: string | null; customerName?: string | null }): void;
  clearPendingOrder(): void;
  startActiveVisit(visit: Pick<ActiveVisit, 'visitId' | 'customerId' | 'startedAt'> & Partial<ActiveVisit>): void;
  clearActiveVisit(): void;

  getItemCount(): number;
  getTotal(): number;
  getSubtotal(...tax: TaxArguments): number;
  getTax(...tax: TaxArguments): number;
  getTaxBreakdown(...tax: TaxArguments): ReturnType<typeof calculateCartTaxBreakdown>;
}

export type CartStore = CartState & CartActions;

/** A new list each time, by which the restore of a stored cart sees that the cart was cleared meanwhile. */
const noLines = () => ({
  items: [],
  mark: null,
  deferredRepriceCatalog: null,
  deferredPartnerPricing: null,
  agreedPriceApproval: null,
});

const NO_CUSTOMER = {
  pendingOrder: null,
  checkout: EMPTY_CART_CHECKOUT,
  partnerPricing: null,
  salePartnerId: null,
  partnerChoices: [],
  partnerChoiceRequired: false,
} satisfies Partial<CartState>;

export const EMPTY_CART: CartState = {
  ...noLines(),
  ...NO_CUSTOMER,
  changedAt: 0,
  qtyByProductId: {},
  storeId: null,
  activeVisit: null,
  paymentProcessing: false,
  priceUpdateNotice: null,
};

export function buildQtyByProductId(lines: readonly CartLine[]): Record<string, number> {
  const quantities: Record<string, number> = {};
  for (const line of lines) {
    const productId = line.product_id || line.id.split(':')[0] || '';
    quantities[productId] = addBaseQuantities([quantities[productId], line.quantity]);
  }
  return quantities;
}

const quantitiesOf = (lines: readonly CartLine[]) => lines.map(({ id, quantity }) => `${id} ${quantity}`).join();

/** A new price or stock figure is no change, and a clock that was set back counts on. */
const changedWith = (lines: readonly CartLine[], { items, changedAt }: CartState): number =>
  quantitiesOf(lines) === quantitiesOf(items) ? changedAt : Math.max(Date.now(), changedAt + 1);

/** Of the cart that is being paid here. A charge may be for what it held earlier: what was rung up since isn't paid by it. */
export function lastChangeOf(mark: string | null | undefined, paid: readonly CountedGoods[]): number | undefined {
  const cart = useCartStore.getState();
  return mark && cart.mark === mark && !holdsMoreThan(cart.items, paid) ? cart.changedAt : undefined;
}

/** The field visit that is running at this customer's: what is handed over and paid meanwhile belongs to it. */
export const runningVisit = (customerId: string | null, { activeVisit }: CartState = useCartStore.getState()) =>
  customerId && activeVisit?.customerId === customerId ? activeVisit : null;
export const runningVisitId = (customerId: string | null, cart?: CartState) =>
  runningVisit(customerId, cart)?.visitId ?? null;

/** Only a sale from the van is capped by its stock. */
export const ignoresStockCap = (activeVisit: ActiveVisit | null): boolean =>
  cartIgnoresStockCap({ activeVisit, fieldWorkspace: useWorkspaceModeStore.getState().mode === 'field' });

const isSameBook = (a: PartnerPricing | null, b: PartnerPricing | null) => JSON.stringify(a) === JSON.stringify(b);

/** The sale that is being rung up on this device. */
export const useCartStore = create<CartStore>()((setState, get) => {
  const noticeOf = (count: number, endsAgreement?: boolean): Partial<CartState> =>
    count > 0 ? { priceUpdateNotice: { count, seq: (get().priceUpdateNotice?.seq ?? 0) + 1, endsAgreement } } : {};

  /** Changes each line of the sale. The customer was promised what an agreement says, so its end is told. */
  const withLines = (change: (line: CartLine) => CartLine): Partial<CartState> => {
    const before = get().items;
    const items = before.map(change);
    const hasEnded = (line: CartLine, at: number) =>
      line.price_source !== 'agreed' &&
      before[at]?.price_source === 'agreed' &&
      before[at].price_cents !== line.price_cents;
    return { items, ...noticeOf(items.filter(hasEnded).length, true) };
  };

  /** What was agreed with one customer ends when the sale passes to another, however that happens. */
  const forBuyer = (change: Partial<CartState>): Partial<CartState> => {
    const isSameBuyer = effectiveCartCustomerId(get()) === effectiveCartCustomerId({ ...get(), ...change });
    if (change.items || isSameBuyer) return change;
    return { ...change, ...withLines(clearAgreedFieldsOnLine), agreedPriceApproval: null };
  };

  const set = (asked: Partial<CartState>) => {
    const change = forBuyer(asked);
    if (!change.items || change.items === get().items) return setState(change);
    const { mark = get().mark, items } = change;
    setState({
      ...change,
      mark: mark ?? (items.length > 0 ? newId() : null),
      changedAt: changedWith(items, get()),
      qtyByProductId: buildQtyByProductId(items),
    });
  };

  const allowed = (line: CartLine, requested: number) =>
    normalizeCartQuantity(line, requested, get().items, ignoresStockCap(get().activeVisit));

  const setQuantity = (line: CartLine, quantity: number) =>
    set(withLines((other) => (other === line ? changeLineQuantity(line, quantity, get().partnerPricing) : other)));

  function repriced(
    catalog: readonly CatalogProduct[],
    pricing: PartnerPricing | null,
    mode: CatalogRepriceMode,
  ): Partial<CartState> {
    const { items, changed } = repriceCartItems(get().items, catalog, pricing, { catalog: mode });
    return { items, ...noticeOf(changed.length, changed.every(hasLostAgreement)) };
  }

  const currencyCode = () => useAuthStore.getState().selectedStore?.currency_code;

  const taxLines = () =>
    get().items.map((line) => ({
      quantity: 1,
      priceCents: lineTotalCents(line.price_cents, line.quantity, currencyCode()),
      taxExempt: line.tax_exempt,
    }));

  return {
    ...EMPTY_CART,

    addToCart({ product, sellOption = null, quantityToAdd }) {
      if (resolveRegisterSellOption(product).kind === 'unavailable') return;
      recordMeaningfulActivity().catch(() => {});
      const { items, partnerPricing } = get();
      const fresh = newCartLine(product, sellOption, partnerPricing);
      const amount =
        quantityToAdd != null && Number.isFinite(quantityToAdd) && quantityToAdd > 0 ? quantityToAdd : fresh.quantity;
      const line = items.find(({ id }) => id === fresh.id);
      if (!line) {
        const quantity = allowed(fresh, amount);
        if (quantity > 0) set({ items: [...items, applyQuantityToCartLine(fresh, quantity)] });
        return;
      }
      const quantity = allowed(line, line.quantity + (quantityToAdd == null ? getQuantityStep(line) : amount));
      if (quantity > 0 && quantity !== line.quantity) setQuantity(line, quantity);
    },

    removeFromCart(lineId) {
      const items = get().items.filter(({ id }) => id !== lineId);
      if (items.length < get().items.length) set({ items });
    },

    updateQuantity(lineId, requested) {
      const line = get().items.find(({ id }) => id === lineId);
      if (!line) return;
      const quantity = allowed(line, requested);
      if (quantity > 0) setQuantity(line, quantity);
      else get().removeFromCart(lineId);
    },

    clearCart() {
      const { activeVisit: visit, checkout } = get();
      if (!visit?.customerId) return set({ ...noLines(), ...NO_CUSTOMER });
      const activeVisit = { ...visit, hubAction: visit.openedAs ?? visit.hubAction };
      const fulfillmentMode = activeVisit.hubAction === 'take_order' ? 'deliver_later' : 'take_now';
      set({ ...noLines(), activeVisit, checkout: { ...checkout, fulfillmentMode } });
    },
    clearLiveSale: () => set({ ...noLines(), ...NO_CUSTOMER, activeVisit: null }),
    takeOutPaid(paid) {
      const rest = unpaidRest(get(), paid);
      if (rest.items.length > 0) set(rest);
      else get().clearCart();
    },
    replaceLiveTill: (sale, repricedCount = 0) =>
      set({ ...sale, agreedPriceApproval: sale.agreedPriceApproval ?? null, ...noticeOf(repricedCount) }),

    setCheckout(choices) {
      const { checkout, paymentProcessing, items, activeVisit } = get();
      const { customerId = checkout.customerId, customerName = null, customerPhone = null, ...others } = choices;
      if (customerId === checkout.customerId) return set({ checkout: { ...checkout, ...choices, customerId } });
      // Name and phone stay with the customer: the receipt would otherwise name somebody who didn't buy.
      if (
        customerChangeBlockReason({
          paymentProcessing,
          currentCustomerId: checkout.customerId,
          nextCustomerId: customerId,
        })
      ) {
        return set({ checkout: { ...checkout, ...others } });
      }
      // An order that was begun for somebody and never rung up says nothing of the next customer's goods.
      const isGivenUp = checkout.customerId !== null && items.length === 0 && !activeVisit;
      const { fulfillmentMode } = isGivenUp ? EMPTY_CART_CHECKOUT : checkout;
      set({ checkout: { ...checkout, fulfillmentMode, ...others, customerId, customerName, customerPhone } });
    },

    setPaymentProcessing(paymentProcessing) {
      set({ paymentProcessing });
      if (paymentProcessing) return;
      const { deferredPartnerPricing: book, deferredRepriceCatalog: catalog } = get();
      if (!book && !catalog) return;
      set({ deferredPartnerPricing: null, deferredRepriceCatalog: null });
      if (book) get().setPartnerPricing(book.pricing);
      if (catalog) get().applyCatalogPrices(catalog);
    },

    setStoreId(storeId) {
      if (storeId !== get().storeId)
        set({
          storeId,
          items: [],
          mark: null,
          pendingOrder: null,
          activeVisit: null,
          checkout: EMPTY_CART_CHECKOUT,
        });
    },

    applyCatalogPrices(catalog) {
      if (get().paymentProcessing) return set({ deferredRepriceCatalog: catalog });
      const change = repriced(catalog, get().partnerPricing, 'authoritative');
      if (change.items !== get().items) set(change);
    },

    setSalePartnerId(salePartnerId) {
      if (salePartnerId !== get().salePartnerId) set({ salePartnerId, partnerChoiceRequired: false });
    },

    setPartnerPersona: ({ required, choices }) =>
      set({ partnerChoiceRequired: required, partnerChoices: sanitizeTillPartnerChoices(choices) }),

    setPartnerPricing(partnerPricing) {
      if (get().paymentProcessing) return set({ deferredPartnerPricing: { pricing: partnerPricing } });
      if (!isSameBook(partnerPricing, get().partnerPricing))
        set({ partnerPricing, ...repriced([], partnerPricing, 'none') });
    },

    applyAgreedPrices(entries, approval) {
      if (!effectiveCartCustomerId(get())) return;
      const items = get().items.map((line) => {
        const entry = entries.find(({ id }) => id === line.id);
        return entry ? agreePriceOnLine(line, entry, approval) : line;
      });
      set({ items, agreedPriceApproval: approval });
    },

    clearAgreedPriceApproval: () => set({ agreedPriceApproval: null }),

    applyLiveStock(stockByProductId) {
      const before = get().items;
      const items = before.map((line) => {
        const stock_quantity = stockByProductId.get(line.product_id || line.id) ?? line.stock_quantity;
        return stock_quantity === line.stock_quantity ? line : { ...line, stock_quantity };
      });
      if (items.some((line, index) => line !== before[index])) set({ items });
    },

    clampQuantitiesToStock() {
      const names: string[] = [];
      for (const line of get().items) {
        if (allowed(line, line.quantity) === line.quantity) continue;
        names.push(line.name);
        get().updateQuantity(line.id, line.quantity);
      }
      return names;
    },

    startDeliveryOrder: ({ customerId, customerName } = {}) =>
      set({ pendingOrder: { ...(customerId && { customerId }), ...(customerName && { customerName }) } }),
    clearPendingOrder: () => set({ pendingOrder: null }),

    startActiveVisit({ visitId, customerId, startedAt, bagLocationId = null, ownerUserId, ...visit }) {
      const { customerName, hubAction, openedAs } = visit;
      const named = {
        ...(customerName && { customerName }),
        ...(hubAction && { hubAction }),
        ...(openedAs && { openedAs }),
      };
      const owner = ownerUserId ?? useAuthStore.getState().user?.id ?? null;
      set({
        activeVisit: { visitId, customerId, startedAt, bagLocationId, ownerUserId: owner, ...named },
        pendingOrder: null,
      });
    },
    clearActiveVisit: () => set({ activeVisit: null }),

    getItemCount: () => addBaseQuantities(get().items.map((line) => line.quantity)),
    getTotal: () => cartTotalCents(get().items, currencyCode()),
    getSubtotal: (rate = 0, enabled = false, components) =>
      calculateCartSubtotal(taxLines(), rate, enabled, components),
    getTax: (...tax) => get().getTaxBreakdown(...tax).taxCents,
    getTaxBreakdown: (rate = 0, enabled = false, components) =>
      calculateCartTaxBreakdown(taxLines(), rate, enabled, components),
  };
});

export const cartTotalCents = (lines: readonly CartLine[], currencyCode: string | null | undefined): number =>
  sumCents(lines, (line) => lineTotalCents(line.price_cents, line.quantity, currencyCode));
