import { effectiveCartCustomerId } from '@/lib/cart/records';
import {
  getBlockingStockShortfalls,
  getProductsExceedingStock,
  getProductsKeptForOthers,
  isStockAdvisory,
  keptForOthersMessage,
  takeNowStockShortMessage,
} from '@/lib/cart/stock-caps';
import type { CheckoutStop } from '@/lib/checkout/checkout-gate';
import { FIELD_STOCK_EMPTY_MESSAGE } from '@/lib/field/field-selling';
import { decomposeStock, formatMovementQuantityLabel, stackRowsToPackagingUnits } from '@/lib/quantities/packaging';
import { formatInPacks } from '@/lib/stock/count-units';
import { getPackagingToCountIn } from '@/services/catalog/units/packaging';
import { getProductUomStacksLocal } from '@/services/catalog/units/unit-stacks';
import {
  getLocalAgentBagLocationId,
  getLocalTillStockByProductIds,
  getMemberSellsFrom,
  getWarehouseStockByLocation,
} from '@/services/stock';
import { useCartStore } from '@/stores/cart/cart-store';
import { readKeptStock } from '../kept-stock';

interface Seller {
  storeId: string;
  userId: string;
  isFieldWorkspace: boolean;
}

const cart = () => useCartStore.getState();
const productIds = () => [...new Set(cart().items.map((line) => line.product_id))];

/** The stock on a cart's lines is as old as the tap that added them: it is read anew before money is taken. */
export async function recheckCartStock(seller: Seller): Promise<CheckoutStop | null> {
  const { activeVisit } = cart();
  const isVanSale = (activeVisit !== null || seller.isFieldWorkspace) && !isStockAdvisory(cart());
  const short = isVanSale ? await recheckVan(seller) : null;
  return short ?? (activeVisit?.bagLocationId ? null : recheckTill(seller));
}

async function recheckVan({ storeId, userId }: Seller): Promise<CheckoutStop | null> {
  try {
    const vanId = await getLocalAgentBagLocationId(storeId, userId);
    // The rep may have been given another van since the visit began, or since its sale was parked.
    const { activeVisit, startActiveVisit } = cart();
    if (activeVisit && vanId && vanId !== activeVisit.bagLocationId) {
      startActiveVisit({ ...activeVisit, bagLocationId: vanId });
    }
    const inVan = vanId ? await getWarehouseStockByLocation(vanId) : new Map<string, number>();
    cart().applyLiveStock(new Map(productIds().map((id) => [id, inVan.get(id) ?? 0])));
    if ([...inVan.values()].reduce((sum, quantity) => sum + quantity, 0) <= 0) {
      return { title: 'Van Inventory empty', message: FIELD_STOCK_EMPTY_MESSAGE };
    }
  } catch (error) {
    console.warn('[registerSale] Rep Stock refresh failed', error);
  }
  const names = getProductsExceedingStock(cart().items).map(({ name }) => name);
  if (names.length === 0) return null;
  const message =
    names.length === 1
      ? `${names[0]} is not in your Van Inventory. Remove it or reduce the quantity before taking payment.`
      : `These items are not in your Van Inventory: ${names.join(', ')}. Remove them or reduce quantities before taking payment.`;
  return { title: 'Out of Van Inventory', message };
}

async function recheckTill({ storeId, userId }: Seller): Promise<CheckoutStop | null> {
  try {
    const stock = await getLocalTillStockByProductIds(storeId, userId, productIds());
    cart().applyLiveStock(stock);
  } catch (error) {
    console.warn('[registerSale] Live floor stock refresh failed', error);
  }
  const shortfalls = getBlockingStockShortfalls(cart().items, cart());
  if (shortfalls.length > 0) {
    const packs = await getPackagingToCountIn(shortfalls.map(({ productId }) => productId));
    const told = shortfalls.map(({ productId, name, available }) => {
      const units = packs.get(productId) ?? [];
      return { name, left: decomposeStock(available, units).baseTotal > 0 ? formatInPacks(available, units) : null };
    });
    return { title: 'Out of stock', message: takeNowStockShortMessage(told) };
  }
  return isStockAdvisory(cart()) ? null : askAboutKept({ storeId, userId });
}

/** An order takes no stock before it is packed: its goods are still on sale. */
async function askAboutKept({ storeId, userId }: Omit<Seller, 'isFieldWorkspace'>): Promise<CheckoutStop | null> {
  try {
    const place = await getMemberSellsFrom(storeId, userId);
    const kept = await readKeptStock({
      storeId,
      warehouseId: place?.locationType === 'warehouse' ? place.locationId : null,
      productIds: productIds(),
      buyerId: effectiveCartCustomerId(cart()),
    });
    const short = getProductsKeptForOthers(cart().items, kept);
    if (short.length === 0) return null;
    const units = await getProductUomStacksLocal(short.map(({ productId }) => productId));
    const goods = short.map(({ productId, name }) => {
      const packs = stackRowsToPackagingUnits(units.get(productId) ?? []);
      return `${formatMovementQuantityLabel(kept.get(productId) ?? 0, packs)} of ${name}`;
    });
    return { title: 'Kept for a customer', message: keptForOthersMessage(goods), goOn: 'Sell' };
  } catch (error) {
    console.warn('[registerSale] What is kept for customers could not be read', error);
    return null;
  }
}
