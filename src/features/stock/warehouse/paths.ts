export const WAREHOUSE_ROUTE = '/warehouse';
export const WAREHOUSE_STOCK_ROUTE = '/warehouse/product-catalog';
export const WAREHOUSE_CATALOGUE_ROUTE = '/warehouse/catalogue';
export const WAREHOUSE_UNITS_ROUTE = '/warehouse/units';
export const DELIVERIES_ROUTE = '/warehouse/stock-receive';
export const NEW_DELIVERY_ROUTE = '/warehouse/stock-receive/new';
export const NEW_TRANSFER_ROUTE = '/warehouse/transfers/new';
/** An outlet that isn't the open one, until somebody chooses which. */
export const ELSEWHERE = 'elsewhere';
export const ELSEWHERE_ROUTE = `${NEW_TRANSFER_ROUTE}?toId=${ELSEWHERE}`;
export const WAREHOUSE_SUPPLIERS_ROUTE = '/warehouse/suppliers';

/** The new delivery or transfer of that warehouse. */
export const atWarehouse = (route: string, warehouseId: string) =>
  `${route}?placeId=${encodeURIComponent(warehouseId)}`;

export const transferPath = (id: string) => `/warehouse/transfers/${encodeURIComponent(id)}`;
