// What the screens of a sales rep's day on the road share. A rep sells only to named customers, inside a visit.

export const FIELD_SELL_HUB_HREF = '/(tabs)/stop-hub';
export const FIELD_OPERATIONS_HREF = '/(tabs)/home';
export const FIELD_SELL_BEGIN_HREF = '/(tabs)/agents?startSale=1';
export const FIELD_SELL_CUSTOMERS_HREF = '/(tabs)/customers';

export const FIELD_STOCK_UNASSIGNED_MESSAGE =
  'You don’t have Van Inventory assigned. Ask a manager to create or assign Van Inventory before you sell.';
export const FIELD_STOCK_EMPTY_MESSAGE =
  'Van Inventory is empty. Ask a manager to add stock via Transfer — this visit cannot use floor stock.';
export const FIELD_STOCK_EMPTY_CATALOG_TITLE = 'Nothing in Van Inventory';
export const FIELD_NAMED_CUSTOMER_REQUIRED_MESSAGE =
  'Pick a named customer for the field visit. Walk-in is not allowed.';

/** The tabs of the field workspace, in their order. */
export const FIELD_TAB_ORDER = ['home', 'sales', 'customers', 'field-stock', 'orders'] as const;

export interface FieldVisit {
  visitId?: string | null;
  customerId?: string | null;
  /** The walk-in customer, whom nobody visits. */
  isDefaultCustomer?: boolean;
}

export function isNamedFieldCustomer(customer: { customerId?: string | null; isDefault?: boolean }): boolean {
  return Boolean(customer.customerId?.trim()) && customer.isDefault !== true;
}

type Id = string | null | undefined;

const isVisiting = ({ visitId, customerId, isDefaultCustomer }: FieldVisit): boolean =>
  Boolean(visitId?.trim()) && isNamedFieldCustomer({ customerId, isDefault: isDefaultCustomer });

interface Seller {
  isFieldWorkspace?: boolean;
  memberRole?: string | null;
}

export const shouldRequireNamedFieldCustomer = ({ isFieldWorkspace, memberRole }: Seller): boolean =>
  isFieldWorkspace === true || memberRole === 'agent';

export const canOpenFieldRegister = (facts: Seller & FieldVisit): boolean =>
  !shouldRequireNamedFieldCustomer(facts) || isVisiting(facts);

export const shouldScopeRegisterToVanInventory = (till: { isFieldWorkspace?: boolean; visitId?: Id }): boolean =>
  till.isFieldWorkspace === true || Boolean(till.visitId?.trim());

export const fieldRegisterStockLabel = ({ bagScoped }: { bagScoped: boolean }): string | null =>
  bagScoped ? 'Van' : null;

/** Only what the van holds, with the van's quantities. What has run out there stays in the list. */
export function overlayCatalogWithFieldStock<Product extends { id: string }>(
  catalog: readonly Product[],
  stockRows: readonly { product_id: string; quantity_base?: number | null }[],
): (Product & { stock_quantity: number })[] {
  const inVan = new Map(stockRows.map((row) => [row.product_id, row.quantity_base ?? 0]));
  return catalog.flatMap((product) => {
    const quantity = inVan.get(product.id);
    return quantity === undefined ? [] : [{ ...product, stock_quantity: quantity }];
  });
}

/** Without a van a rep only collects money. With an empty one, visits and orders go on, but nothing is handed over. */
export function evaluateFieldSellGate(van: { assignedLocationId?: Id; unitCount?: number | null }) {
  const locationId = van.assignedLocationId?.trim() || null;
  const assigned = locationId !== null;
  const hasGoods = assigned && (van.unitCount ?? 0) > 0;
  const refusal = assigned
    ? ({ reason: 'empty', message: FIELD_STOCK_EMPTY_MESSAGE } as const)
    : ({ reason: 'unassigned', message: FIELD_STOCK_UNASSIGNED_MESSAGE } as const);
  return {
    canSell: hasGoods,
    canBegin: assigned,
    canBook: assigned,
    canCollect: true,
    canFulfill: hasGoods,
    assigned,
    empty: !hasGoods,
    locationId,
    ...(hasGoods ? { reason: null, message: null } : refusal),
  };
}

/** Anybody else sees only their own van. */
export const canSeeEveryFieldStock = (can: (resource: string, action: string) => boolean): boolean =>
  can('agents', 'manage') || can('warehouse', 'transfer_out') || can('warehouse', 'read') || can('settings', 'update');

/** The server's word holds also when it is "none". */
export const resolveAssignedFieldStockId = ({
  remoteBagId,
  localBagId,
}: {
  remoteBagId?: Id;
  localBagId?: Id;
}): string | null => (remoteBagId === undefined ? localBagId?.trim() || null : remoteBagId);

export function shouldFetchRemoteWarehousesForCheckout(sale: {
  canReadWarehouse?: boolean;
  fieldSaleOnly?: boolean;
  takeOrderFromHub?: boolean;
}): boolean {
  return sale.canReadWarehouse === true && (!sale.fieldSaleOnly || sale.takeOrderFromHub === true);
}

/** A visit that was left in the cart by somebody else, or by a day on the road that has ended. */
export function shouldDropStaleFieldVisitBanner(till: {
  hasActiveVisit: boolean;
  workspaceHydrated: boolean;
  visitOwnerUserId?: Id;
  currentUserId?: Id;
  isFieldWorkspace: boolean;
}): boolean {
  if (!till.hasActiveVisit || !till.workspaceHydrated) return false;
  const owner = till.visitOwnerUserId?.trim();
  const current = till.currentUserId?.trim();
  return Boolean(owner && current && owner !== current) || !till.isFieldWorkspace;
}

/** The stop hub while a customer is being visited, else the list to pick the next one from. */
export const resolveFieldSellHref = (visit: FieldVisit): string =>
  isVisiting(visit) ? FIELD_SELL_HUB_HREF : FIELD_SELL_CUSTOMERS_HREF;

export const resolveFieldCustomersTabHref = resolveFieldSellHref;

export const resolveFieldHomeHref = (): string => FIELD_OPERATIONS_HREF;

export function fieldSellBeginHref(customerId: Id): string {
  const id = customerId?.trim();
  return id ? `${FIELD_SELL_BEGIN_HREF}&customerId=${encodeURIComponent(id)}` : FIELD_SELL_CUSTOMERS_HREF;
}

/** Null for a row that nobody can visit. */
export function resolveFieldCustomerRowHref(row: {
  pressedCustomerId?: Id;
  isDefault?: boolean;
  visitId?: Id;
  visitCustomerId?: Id;
  action?: string | null;
}): string | null {
  const pressed = row.pressedCustomerId?.trim();
  if (!pressed || row.isDefault) return null;
  const isThere = Boolean(row.visitId?.trim()) && row.visitCustomerId?.trim() === pressed;
  const href = isThere ? FIELD_SELL_HUB_HREF : fieldSellBeginHref(pressed);
  const action = row.action?.trim();
  return action ? `${href}${href.includes('?') ? '&' : '?'}action=${encodeURIComponent(action)}` : href;
}

/** "stock-up" loads the van from the floor; any other kind brings goods back. */
export function fieldStockTransferHref(transfer: {
  kind: string;
  fieldStockLocationId: string;
  floorLocationId?: Id;
}): string {
  const { kind, fieldStockLocationId: van, floorLocationId: floor } = transfer;
  const places = kind === 'stock-up' ? { fromPlaceId: floor, toPlaceId: van } : { fromPlaceId: van, toPlaceId: floor };
  const query = Object.entries(places).flatMap(([name, id]) => (id ? [`${name}=${encodeURIComponent(id)}`] : []));
  return `/(tabs)/stockloom/transfer?${query.join('&')}`;
}
