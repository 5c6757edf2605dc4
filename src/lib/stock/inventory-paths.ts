export const INVENTORY_ROUTE = '/(tabs)/inventory';
export const STOCK_ROUTE = '/(tabs)/stockloom';
export const COUNT_ROUTE = '/(tabs)/stockloom/count';
export const MOVEMENTS_ROUTE = '/(tabs)/stockloom/movements';
export const RECEIVE_ROUTE = '/stockloom/receive';
export const FLOOR_ALERTS_ROUTE = '/inventory-low-stock';
export const ISOLATION_DEPOT_ROUTE = '/inventory-isolation';
export const INVENTORY_RETURNS_ROUTE = '/inventory-returns';

export const forProduct = (route: string, productId: string) => `${route}?productId=${encodeURIComponent(productId)}`;

export const inventoryAdjustPath = (productId: string) => forProduct('/inventory-adjust', productId);

/** What is known of where goods go; the form puts the usual place for the other end. */
export interface TransferEnds {
  fromPlaceId?: string;
  toPlaceId?: string;
}

export const inventoryTransferPath = (productId: string, ends: TransferEnds = {}): string => {
  const known = Object.entries(ends).flatMap(([end, id]) => (id ? `&${end}=${encodeURIComponent(id)}` : []));
  return forProduct('/(tabs)/stockloom/transfer', productId) + known.join('');
};

export const stockPlacePath = (placeId: string) => `/stockloom/places/${encodeURIComponent(placeId)}`;

/** Without a warehouse there is nothing to transfer from. */
export function inventoryGridAdjustPath(
  productId: string,
  rights: { canTransfer: boolean; canAdjustStock: boolean; hasWarehouse: boolean },
): string | null {
  if (rights.canTransfer && rights.hasWarehouse) return inventoryTransferPath(productId);
  return rights.canAdjustStock ? inventoryAdjustPath(productId) : null;
}

/** A count of that place, with a line for the product when one is named. */
export const countPath = (placeId: string, productId?: string) =>
  `${productId ? `${forProduct(COUNT_ROUTE, productId)}&` : `${COUNT_ROUTE}?`}placeId=${encodeURIComponent(placeId)}`;
export const STOCK_RECEIVED_ROUTE = '/stock-received-report';
