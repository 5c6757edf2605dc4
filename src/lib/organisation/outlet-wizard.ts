/*
 * Holds the rules and texts of a guided outlet setup. Records pass through the three functions
 * that make options, which fill gaps with defaults; catalogs and warehouses then serve as the
 * lists a selection is checked against, and as material for the review rows. wizardContinueBlock
 * judges a single step, and canOpenWizardStep asks it about the required steps on the way, so
 * going on and jumping ahead obey one rule. The last functions build the wizard's own address and
 * recover it from a parameter. No state is kept here.
 */
import { formatCurrency, getCurrencySymbol, isCfaFranc, parseCurrency } from '@/lib/money';
import { storeNamesFromRefs } from './assigned-stores';
import type { OutletForm, OutletPaymentOption } from './outlet-form';
import { formatCatalogCountWithActive, formatCatalogProductCount } from './product-counts';

/** What an outlet needs before it can sell, in order. */
export const OUTLET_WIZARD_STEPS = [
  { key: 'outlet', label: 'Outlet', required: true },
  { key: 'catalog', label: 'Catalog', required: true },
  { key: 'products', label: 'Products', required: false },
  { key: 'warehouse', label: 'Warehouse', required: true },
  { key: 'operations', label: 'Operations', required: false },
  { key: 'review', label: 'Review', required: true },
] as const;

export type WizardStep = (typeof OUTLET_WIZARD_STEPS)[number]['key'];

/**
 * A step that isn't listed gives -1, so check for that before using the result as a position.
 */
export const outletWizardStepIndex = (step: string): number => OUTLET_WIZARD_STEPS.findIndex(({ key }) => key === step);

interface StoreRef {
  id?: string | null;
  name?: string | null;
}

/**
 * Takes unknown values, so null or a number from a record doesn't fail on trim.
 */
const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
/**
 * References without an id are dropped, so positions here needn't match those of the stores.
 */
const storeIds = (stores?: readonly StoreRef[] | null) => (stores ?? []).map(({ id }) => text(id)).filter(Boolean);

export interface WizardCatalog {
  id: string;
  name: string;
  code: string | null;
  productCount: number;
  /**
   * Tells a counted 0 from a missing count, as productCount is 0 in both cases.
   */
  productCountKnown: boolean;
  currency: string;
  role: 'main' | 'secondary';
  isDefault: boolean;
  isActive: boolean;
  assignedStoreNames: string[];
  assignedStoreIds: string[];
}

/**
 * The two flags lean opposite ways when missing: a catalog is the main one only if marked so, but
 * active unless is_active is false.
 */
export const toWizardCatalogOption = (catalog: {
  id: string;
  name: string;
  code?: string | null;
  product_count?: number | null;
  currency_code?: string | null;
  is_default?: boolean;
  is_active?: boolean;
  assigned_stores?: readonly StoreRef[] | null;
}): WizardCatalog => ({
  id: catalog.id,
  name: catalog.name,
  code: catalog.code || null,
  productCount: catalog.product_count ?? 0,
  productCountKnown: typeof catalog.product_count === 'number',
  currency: catalog.currency_code || 'GHS',
  role: catalog.is_default ? 'main' : 'secondary',
  isDefault: catalog.is_default === true,
  isActive: catalog.is_active !== false,
  assignedStoreNames: storeNamesFromRefs(catalog.assigned_stores),
  assignedStoreIds: storeIds(catalog.assigned_stores),
});

export interface WizardWarehouse {
  id: string;
  name: string;
  location: string;
  role: 'primary' | 'backup';
  detail: string;
  isDefault: boolean;
  address: string;
  assignedStoreNames: string[];
  assignedStoreIds: string[];
}

export const toWizardWarehouseOption = (warehouse: {
  id: string;
  name: string;
  code?: string | null;
  is_default?: boolean;
  address_line1?: string | null;
  assigned_stores?: readonly StoreRef[] | null;
}): WizardWarehouse => {
  const isDefault = warehouse.is_default === true;
  return {
    id: warehouse.id,
    name: warehouse.name,
    location: warehouse.code || '—',
    role: isDefault ? 'primary' : 'backup',
    detail: isDefault ? 'Default warehouse' : 'Linked location',
    isDefault,
    address: text(warehouse.address_line1),
    assignedStoreNames: storeNamesFromRefs(warehouse.assigned_stores),
    assignedStoreIds: storeIds(warehouse.assigned_stores),
  };
};

export interface WizardSupplier {
  id: string;
  name: string;
  status: 'Approved' | 'Pending';
  contact: string | null;
  address: string | null;
  assignedStoreNames: string[];
}

/**
 * Approved unless is_active is false. The e-mail is shown only when there is no phone, and contact
 * is null when name, phone and e-mail are all missing.
 */
export const toWizardSupplierOption = (supplier: {
  id: string;
  name: string;
  is_active?: boolean;
  contact_name?: string | null;
  contact_phone?: string | null;
  contact_email?: string | null;
  address?: string | null;
  assigned_stores?: readonly StoreRef[] | null;
}): WizardSupplier => ({
  id: supplier.id,
  name: supplier.name,
  status: supplier.is_active === false ? 'Pending' : 'Approved',
  contact:
    [supplier.contact_name, supplier.contact_phone || supplier.contact_email].filter(Boolean).join(' · ') || null,
  address: text(supplier.address) || null,
  assignedStoreNames: storeNamesFromRefs(supplier.assigned_stores),
});

/**
 * The chosen ids beside the lists they are checked against. Both are needed, since a chosen id may
 * no longer be on offer.
 */
export interface WizardSelection {
  catalogId: string;
  catalogs: readonly Pick<WizardCatalog, 'id'>[];
  warehouseIds: readonly string[];
  warehouses: readonly Pick<WizardWarehouse, 'id'>[];
}

/** What has to be chosen before the step can be left. */
export function wizardContinueBlock(step: WizardStep, selection: WizardSelection): string | null {
  const { catalogId, catalogs, warehouseIds, warehouses } = selection;
  if (step === 'catalog') {
    if (!catalogId.trim()) return 'Choose a catalog or create one.';
    // Only a list with entries can prove an id wrong; an empty one lets every id through.
    const isThere = catalogs.length === 0 || catalogs.some(({ id }) => id === catalogId.trim());
    return isThere ? null : 'That catalog is not available for this organisation.';
  }
  // One chosen warehouse that is on offer is enough, and ids that aren't listed count for nothing.
  // Unlike with catalogs, an empty list blocks.
  if (step === 'warehouse' && !warehouses.some(({ id }) => warehouseIds.includes(id)))
    return 'Choose a warehouse or create one.';
  // The other steps have no condition here, even those marked as required.
  return null;
}

/** One may always go back. On the way forward every required step must be done, wherever somebody stands. */
export function canOpenWizardStep(current: WizardStep, target: WizardStep, selection: WizardSelection): boolean {
  const index = outletWizardStepIndex(target);
  // The target itself isn't checked, only what lies before it. From 'outlet' to 'products',
  // slice(0, 2) holds 'outlet' and 'catalog', so a missing catalog refuses the jump.
  return (
    index <= outletWizardStepIndex(current) ||
    OUTLET_WIZARD_STEPS.slice(0, index).every(({ key, required }) => !required || !wizardContinueBlock(key, selection))
  );
}

/**
 * An inactive catalog stays while it is selected, else the current choice would vanish from the
 * list.
 */
export const wizardCatalogChoices = (catalogs: readonly WizardCatalog[], selectedId: string): WizardCatalog[] =>
  catalogs.filter(({ id, isActive }) => isActive || id === selectedId);

/**
 * Case and outer blanks don't matter for the comparison. The names returned are trimmed but keep
 * their case.
 */
export const namesOtherThanOutlet = (names: readonly string[], outletName: string): string[] =>
  names.map((name) => name.trim()).filter((name) => name && name.toLowerCase() !== outletName.trim().toLowerCase());

export function sharedBindingNote(
  kind: 'catalog' | 'warehouse',
  names: readonly string[],
  outletName: string,
): string | null {
  const others = namesOtherThanOutlet(names, outletName);
  if (others.length === 0) return null;
  // A single other outlet is named, several are only counted. For 'Osu Kiosk', the names 'osu
  // kiosk' and 'Corner' give 'Corner'.
  const who = others.length === 1 ? others[0] : `${others.length} other outlets`;
  return `This ${kind} is also used by ${who}. Stock and products stay shared.`;
}

export function productSampleLine(count: number, names: readonly string[]): string {
  // Blank names are removed before the cut, so they don't use up one of the three places.
  const samples = names.filter((name) => name.trim()).slice(0, 3);
  const counted = formatCatalogProductCount(count);
  if (samples.length === 0) return counted;
  // The names may be just a part of what was counted. A count of 10 with three samples reads
  // 'including'; a count of 3 is fully listed and takes the colon.
  return `${counted}${Math.trunc(count) > samples.length ? ', including' : ':'} ${samples.join(', ')}`;
}

/**
 * A locked option isn't the outlet's to switch, so it is left out even when enabled.
 */
export const enabledPaymentLabels = (tenders: readonly OutletPaymentOption[]): string[] =>
  tenders.filter(({ enabled, locked }) => enabled && !locked).map(({ label }) => label);

type Delivery = Pick<OutletForm, 'deliveryMode' | 'deliveryFlatFee' | 'freeDeliveryThreshold' | 'currencyCode'>;

export function shippingSummary(form: Delivery): string {
  // CFA amounts are parsed and formatted anew. In other currencies the typed text stands unchanged
  // behind the symbol, so 200 cedis read ₵200 and not ₵200.00.
  const amount = (typed: string) =>
    isCfaFranc(form.currencyCode)
      ? formatCurrency(parseCurrency(typed), form.currencyCode)
      : getCurrencySymbol(form.currencyCode) + (typed.trim() || '0.00');
  if (form.deliveryMode === 'flat_rate') return `Flat rate · ${amount(form.deliveryFlatFee)}`;
  if (form.deliveryMode === 'free_over_threshold')
    return `Free over ${amount(form.freeDeliveryThreshold)} · fee ${amount(form.deliveryFlatFee)}`;
  return 'Manual delivery pricing';
}

export const fulfillmentSummary = (fromWarehouse: boolean, warehouseName?: string | null): string =>
  `Online orders draw stock from ${fromWarehouse ? warehouseName?.trim() || 'the linked warehouse' : 'the shop floor'}`;

/** Null for what can't be read, and nothing while it is being counted. */
export type CatalogCount = { products: number; activeHere: number | null } | null | undefined;

export function catalogCountLine(count: CatalogCount, isCounting: boolean): string {
  // Null is a failed count and reads as unavailable even while isCounting is set; undefined reads
  // so only when no count is under way.
  if (!count) return isCounting && count === undefined ? 'Counting products…' : 'Count unavailable';
  const { products, activeHere } = count;
  // Only null leaves out the outlet's own part; 0 active products are still told.
  return activeHere === null ? formatCatalogProductCount(products) : formatCatalogCountWithActive(products, activeHere);
}

interface ListedOutlet {
  id: string;
  listed_product_count?: unknown;
}

/** How many of a catalog's products the outlet has on sale. */
export function activeListingCountAtOutlet(
  detail: { outlets?: readonly ListedOutlet[]; other_outlets?: readonly ListedOutlet[] } | null,
  outletId: string,
): number | null {
  // The outlet may stand in either list, so both are searched as one and the first match counts.
  const all = [...(detail?.outlets ?? []), ...(detail?.other_outlets ?? [])];
  const count = outletId ? all.find(({ id }) => id === outletId)?.listed_product_count : null;
  // The count comes untyped. A text or NaN gives null and not 0, while -2 becomes 0 and 7.9
  // becomes 7.
  return typeof count === 'number' && Number.isFinite(count) ? Math.max(0, Math.trunc(count)) : null;
}

export interface WizardReview {
  catalog: WizardCatalog | null;
  productCountKnown: boolean;
  productCount?: number | null;
  productNames: readonly string[];
  warehouses: readonly WizardWarehouse[];
  suppliers: readonly Pick<WizardSupplier, 'name'>[];
  posPayments: readonly OutletPaymentOption[];
  outletName?: string | null;
  outletCode?: string | null;
  currency?: string | null;
  form: Delivery & Pick<OutletForm, 'fulfillFromWarehouse' | 'fulfillmentWarehouseId'>;
}

/**
 * Each row names the step where its value is edited. Four rows belong to 'operations', so the step
 * can't serve as a unique key.
 */
export function wizardReviewRows(review: WizardReview): { step: WizardStep; label: string; value: string }[] {
  const { catalog, productCountKnown, productCount, warehouses, suppliers, form } = review;
  // Undefined when the id isn't among these warehouses; fulfillmentSummary then speaks of 'the
  // linked warehouse'.
  const source = warehouses.find(({ id }) => id === form.fulfillmentWarehouseId)?.name;
  const place = ({ name, isDefault, address, location }: WizardWarehouse) =>
    `${name} (${isDefault ? 'Default' : 'Additional'}) · ${address || location || 'No address'}`;
  // A count given with the review goes before the catalog's own, and ?? lets a given 0 stand.
  const counted = productCountKnown
    ? formatCatalogProductCount(productCount ?? catalog?.productCount ?? 0)
    : 'Product count still loading';
  const products = productCountKnown
    ? productSampleLine(productCount ?? 0, review.productNames)
    : 'Product list still loading';
  return [
    {
      step: 'outlet',
      label: 'Outlet',
      value: [review.outletName || 'This outlet', review.outletCode || '—', review.currency || 'GHS'].join(' · '),
    },
    {
      step: 'catalog',
      label: 'Catalog',
      value: catalog
        ? [catalog.name, counted, catalog.assignedStoreNames.join(', ') || 'No stores connected yet'].join(' · ')
        : 'No catalog selected',
    },
    { step: 'products', label: 'Products', value: catalog ? products : 'Choose a catalog first' },
    {
      step: 'warehouse',
      label: 'Warehouses',
      value: warehouses.map(place).join('; ') || 'No warehouse assigned',
    },
    {
      step: 'operations',
      label: 'Suppliers',
      value: suppliers.map(({ name }) => name).join(', ') || 'None assigned',
    },
    {
      step: 'operations',
      label: 'In-store payments',
      value: enabledPaymentLabels(review.posPayments).join(', ') || 'No in-store tender',
    },
    { step: 'operations', label: 'Shipping', value: shippingSummary(form) },
    { step: 'operations', label: 'Fulfillment', value: fulfillmentSummary(form.fulfillFromWarehouse, source) },
  ];
}

/**
 * Building and checking the return address share this path, so the two can't drift apart.
 */
const OUTLETS_PAGE = '/merchant/merchant-hub/outlets';

export const outletWizardReturnHref = (outletId: string) =>
  `${OUTLETS_PAGE}?storeId=${encodeURIComponent(outletId)}&wizard=1` as const;

/** The way back that another screen was handed. Only the wizard's own address is followed, and it is built anew. */
export function safeOutletWizardReturn(given: unknown): string | null {
  // A parameter that occurs more than once arrives as an array.
  const value: unknown = Array.isArray(given) ? given[0] : given;
  if (typeof value !== 'string' || !value) return null;
  let address: string;
  try {
    // Throws on a malformed escape such as %E0%A4%A, which then counts as no address.
    address = decodeURIComponent(value);
  } catch {
    return null;
  }
  // Tested after decoding, so escaped slashes and backslashes are seen too. A double slash is
  // refused anywhere, even in a parameter that would be dropped. The '?' in the prefix keeps out
  // longer paths that merely begin alike.
  if (!address.startsWith(`${OUTLETS_PAGE}?`) || /\\|\/\//.test(address)) return null;
  const query = new URLSearchParams(address.slice(OUTLETS_PAGE.length + 1));
  const storeId = query.get('storeId') ?? '';
  // Only the id is carried over, and only if it consists of letters, digits, '_' and '-': 'a_1'
  // passes, 'a.b' doesn't.
  return query.get('wizard') === '1' && /^[\w-]+$/.test(storeId) ? outletWizardReturnHref(storeId) : null;
}
