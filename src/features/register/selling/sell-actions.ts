import { showAlert } from '@/components/overlays/alerts';
import { showWarningToast } from '@/components/overlays/toast';
import type { CartLine } from '@/lib/cart/records';
import {
  eligibleRegisterSellOptions,
  ensureProductSellOptions,
  hasLoadedSellOptions,
  resolveRegisterSellOption,
} from '@/lib/cart/sell-options';
import {
  formatSellQuantityValue,
  getMaxQuantityFromStock,
  getMaxSellQuantity,
  getMinSellQuantity,
  getQuickQuantityStep,
  roundSellQuantity,
} from '@/lib/cart/sell-quantity';
import { isTakingOrder, overStockAddWarning } from '@/lib/cart/stock-caps';
import { isMeasureUnit } from '@/lib/cart/unit-quantity';
import type { SellOption } from '@/lib/catalog/product';
import { exceedsAvailable, partTolerance } from '@/lib/quantities/base';
import { productService } from '@/services/catalog/product-service';
import { tillResumed } from '@/services/sales/till/till-session';
import { ignoresStockCap, useCartStore } from '@/stores/cart';
import type { RegisterProduct } from '../catalog/register-product';
import { getAvailableBaseQuantity, getSiblingBaseQuantityInCart } from '../tiles/stock-rules';

/** Null for a product that sells as it is, without units. */
type Unit = SellOption | null;
export type Direction = 1 | -1;

export type SellDialog =
  /** With `adds` what is typed comes on top of what is in the cart. */
  | { kind: 'quantity'; product: RegisterProduct; unit: Unit; adds?: boolean }
  | { kind: 'units'; product: RegisterProduct }
  | { kind: 'stock'; productName: string; detail: string };

/** A dialog may stand open while the price changes: what it sells is the product as it is now. */
export function upToDate(dialog: SellDialog, products: readonly RegisterProduct[]): SellDialog {
  if (!('product' in dialog)) return dialog;
  const product = products.find(({ id }) => id === dialog.product.id);
  if (!product || !hasLoadedSellOptions(product)) return dialog;
  if (dialog.kind === 'units') return { ...dialog, product };
  const unit = product.sell_options?.find(({ uom_id }) => uom_id === dialog.unit?.uom_id) ?? dialog.unit;
  return { ...dialog, product, unit };
}

const cart = useCartStore.getState;
const linesOf = (product: RegisterProduct) => cart().items.filter((line) => line.product_id === product.id);
const hasUnitChoice = (product: RegisterProduct) => eligibleRegisterSellOptions(product).length > 1;

export function lineOfUnit(lines: readonly CartLine[], product: RegisterProduct, unit: Unit): CartLine | undefined {
  return lines.find((line) => (unit ? line.id === `${product.id}:${unit.uom_id}` : line.product_id === product.id));
}

/** How much of the unit the stock holds beside the product's other lines. */
function fittingQuantity(lines: readonly CartLine[], product: RegisterProduct, unit: Unit): number | null {
  const free = getAvailableBaseQuantity(
    product.stock_quantity,
    lines,
    product.id,
    lineOfUnit(lines, product, unit)?.id,
  );
  return getMaxQuantityFromStock(unit, free);
}

/** Null unless the sale is from a van. */
export function lineStockMaximum(lines: readonly CartLine[], product: RegisterProduct, unit: Unit): number | null {
  return ignoresStockCap(cart().activeVisit) ? null : fittingQuantity(lines, product, unit);
}

/** Says why when the outlet sells the product in none of its units. */
function isAdmitted(product: RegisterProduct): boolean {
  const resolution = resolveRegisterSellOption(product);
  if (resolution.kind === 'unavailable') showWarningToast(resolution.reason);
  return resolution.kind !== 'unavailable';
}

function defaultUnit(product: RegisterProduct): Unit {
  const resolution = resolveRegisterSellOption(product);
  return resolution.kind === 'option' ? resolution.option : null;
}

/** A van refuses what it doesn't hold. A till sells on, and warns once: on the add that crosses the stock. */
function passesStock(product: RegisterProduct, unit: Unit, added: number): boolean {
  const { items, activeVisit } = cart();
  const stock = product.stock_quantity;
  const before = getSiblingBaseQuantityInCart(items, product.id);
  const units = (product.sell_options ?? []).map((option) => ({
    factor: option.conversion_factor,
    isFractional: option.is_fractional,
    isWeighed: option.is_weighed && option.uom_id === unit?.uom_id,
  }));
  const isOver = exceedsAvailable(before + added * (unit?.conversion_factor ?? 1), stock, partTolerance(units));
  if (!isOver) return true;

  const fitting = fittingQuantity(items, product, unit);
  const available = fitting ? formatSellQuantityValue(fitting) : null;
  if (!ignoresStockCap(activeVisit)) {
    showWarningToast(
      available ? `Only ${available} of ${product.name} available.` : `${product.name} is out of stock.`,
    );
    return false;
  }
  const crosses = before <= Math.max(0, stock);
  if (crosses && !isTakingOrder({ activeVisit })) {
    showWarningToast(overStockAddWarning(product.name, available, cart()));
  }
  return true;
}

/** What is handed over at a tap or a scan: a whole one, even of what is sold in parts, or the last part on a van. */
function oneOf(product: RegisterProduct, unit: Unit): number {
  const one = Math.min(1, getMaxSellQuantity(unit) ?? 1);
  const { items } = cart();
  const most = lineStockMaximum(items, product, unit);
  const line = lineOfUnit(items, product, unit);
  const left = roundSellQuantity((most ?? 0) - (line?.quantity ?? 0));
  return left > 0 && (line || left >= getMinSellQuantity(unit)) ? Math.min(one, left) : one;
}

function stepDown(line: CartLine | undefined): void {
  if (!line) return;
  const quantity = roundSellQuantity(line.quantity - getQuickQuantityStep(line));
  if (quantity < getMinSellQuantity(line)) cart().removeFromCart(line.id);
  else cart().updateQuantity(line.id, quantity);
}

/** Runs at once for a product that came with its units, as all do unless those could not be read. */
function withUnits(product: RegisterProduct, action: (product: RegisterProduct) => void): void {
  const resumed = tillResumed();
  if (resumed) return void resumed.then(() => withUnits(product, action));
  if (hasLoadedSellOptions(product)) {
    action(product);
    return;
  }
  ensureProductSellOptions(product, product.store_id, productService.getSellOptions).then(
    (loaded) => action({ ...product, ...loaded }),
    (error) => console.warn('[POSScreen] Sell options could not be loaded', error),
  );
}

/** What a tap, a scan or a typed quantity does to the cart. `blockMessage` is set while nothing may be sold. */
export function createSellActions(blockMessage: string | null, open: (dialog: SellDialog) => void) {
  function addSellUnit(product: RegisterProduct, unit: Unit, quantity?: number): boolean {
    if (blockMessage !== null) showAlert('Read-only', blockMessage);
    if (blockMessage !== null || !isAdmitted(product)) return false;
    if (!passesStock(product, unit, quantity ?? getMinSellQuantity(unit))) return false;
    cart().addToCart({ product, sellOption: unit, quantityToAdd: quantity });
    return true;
  }

  /** Gives whether the line grew. */
  function stepUp(product: RegisterProduct, unit: Unit, amount: number): boolean {
    if (!isAdmitted(product)) return false;
    const line = lineOfUnit(cart().items, product, unit);
    if (!line) return addSellUnit(product, unit, Math.max(getMinSellQuantity(unit), amount));

    const quantity = roundSellQuantity(line.quantity + amount);
    const max = getMaxSellQuantity(unit);
    if (max !== null && quantity > max) {
      showWarningToast(`Maximum quantity is ${formatSellQuantityValue(max)}.`);
      return false;
    }
    if (!passesStock(product, unit, amount)) return false;
    cart().updateQuantity(line.id, quantity);
    return true;
  }

  function stepUnit(product: RegisterProduct, unit: Unit, direction: Direction): void {
    if (direction > 0) stepUp(product, unit, getQuickQuantityStep(unit));
    else stepDown(lineOfUnit(cart().items, product, unit));
  }

  function stepProduct(asked: RegisterProduct, direction: Direction): void {
    withUnits(asked, (product) => {
      const lines = linesOf(product);
      if (hasUnitChoice(product) && (direction > 0 || lines.length > 1)) open({ kind: 'units', product });
      else if (direction > 0) stepUnit(product, defaultUnit(product), direction);
      else stepDown(lineOfUnit(lines, product, defaultUnit(product)) ?? lines.at(-1));
    });
  }

  /** Goods from the scale or the measure are asked for how much is added. */
  function sellUnit(product: RegisterProduct, unit: Unit): void {
    if (unit?.is_fractional && isMeasureUnit(unit)) open({ kind: 'quantity', product, unit, adds: true });
    else stepUp(product, unit, oneOf(product, unit));
  }

  return {
    addSellUnit,
    stepUnit,
    stepProduct,
    sellUnit,

    tap: (asked: RegisterProduct) =>
      withUnits(asked, (product) =>
        hasUnitChoice(product) ? open({ kind: 'units', product }) : sellUnit(product, defaultUnit(product)),
      ),

    /** No dialog: it would swallow the next scan. Gives whether the cart took it. */
    scan(product: RegisterProduct): boolean {
      const unit = defaultUnit(product);
      return stepUp(product, unit, oneOf(product, unit));
    },

    editQuantity: (asked: RegisterProduct) =>
      withUnits(asked, (product) => {
        if (!isAdmitted(product)) return;
        open(
          hasUnitChoice(product)
            ? { kind: 'units', product }
            : { kind: 'quantity', product, unit: defaultUnit(product) },
        );
      }),

    /** For a quantity that has passed the editor's checks. False when the line could not be added. */
    setQuantity(product: RegisterProduct, unit: Unit, quantity: number): boolean {
      const line = lineOfUnit(cart().items, product, unit);
      if (!line) return quantity === 0 || addSellUnit(product, unit, quantity);
      if (quantity === 0) cart().removeFromCart(line.id);
      else if (quantity > line.quantity && !passesStock(product, unit, quantity - line.quantity)) return false;
      else cart().updateQuantity(line.id, quantity);
      return true;
    },

    showStockBreakdown: (productName: string, detail: string) => open({ kind: 'stock', productName, detail }),
  };
}

export type SellActions = ReturnType<typeof createSellActions>;
