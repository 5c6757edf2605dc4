import type { DeliveryPricingPolicy } from '@/lib/organisation/delivery-policy';
import {
  normalizeOutletDisplayName,
  type OutletConfiguration,
  type OutletForm,
  type OutletPaymentOption,
  type OutletSection,
  onlineStockSourceChanged,
  onlineStockSourceOf,
  resolveCreditPolicySave,
  typedCents,
} from '@/lib/organisation/outlet-form';
import { buildPayoutProfileBody, shouldSavePayoutProfile } from '@/lib/organisation/payout-number';
import { isGhanaOutletForm } from '@/lib/tax';
import { validateGhanaEvatForm } from '@/lib/tax/evat-settings';
import { getOutletAssets, putOutletAssets } from '@/services/catalog/business-api-service';
import { requestSync } from '@/services/local-write';
import { type StoreProfileChange, saveStoreProfile } from '@/services/settings/store-profile';
import { useAuthStore } from '@/stores/auth-store';
import { persistGhanaFiscalCredentials } from './fiscal';
import {
  saveCheckoutMethods,
  saveCreditPolicy,
  saveDeliveryPolicy,
  saveDiscountCap,
  savePartnerMinimum,
  savePayoutProfile,
  switchTillMethods,
} from './policies';

export interface OutletSaveInput {
  merchantId: string;
  /** As it was loaded. */
  before: OutletConfiguration;
  after: OutletConfiguration;
  /** The person knows that documents still wait for their stamp. */
  confirmFiscalDisable?: boolean;
  canEditPayoutNumber: boolean;
  isOutletOwner: boolean;
}

/**
 * Saves what differs from what was loaded, and nothing else: two people may edit the same outlet. Everything that was
 * typed is checked before the first call. When one of them fails, those before it hold, and the next save repeats them.
 */
export async function saveOutletConfiguration(input: OutletSaveInput): Promise<void> {
  const { before, after } = input;
  const { storeId } = before;
  if (after.storeId !== storeId) throw new Error('Another outlet was chosen meanwhile. Check it and save again.');
  const writes = plannedWrites(input);
  if (writes.length === 0) return;
  try {
    for (const write of writes) await write();
  } finally {
    if (useAuthStore.getState().selectedStore?.id === storeId) requestSync();
  }
}

type Write = () => Promise<unknown>;

function plannedWrites({ merchantId, before, after, ...rules }: OutletSaveInput): Write[] {
  const { storeId } = before;
  const [was, is] = [before.form, after.form];
  const writes: Write[] = [];
  const isRead = (section: OutletSection) => !before.unread.includes(section);
  const differs = (...fields: (keyof OutletForm)[]) => fields.some((field) => was[field] !== is[field]);

  if (isGhanaOutletForm(is) && isRead('fiscal') && differs('taxIncluded', ...FISCAL_FIELDS)) {
    refuse(validateGhanaEvatForm(is));
    // First, as it may be refused until somebody confirms: then nothing at all is saved yet.
    writes.push(() => persistGhanaFiscalCredentials(storeId, is, rules.confirmFiscalDisable));
  }
  if (isRead('assets')) {
    const choosesWarehouses = haveOthers(before.warehouseIds, after.warehouseIds);
    const choosesSuppliers = haveOthers(before.supplierIds, after.supplierIds);
    const choosesBooks = haveOthers(before.priceBookIds, after.priceBookIds);
    const hasNewCatalog = Boolean(is.catalogId) && differs('catalogId');
    const { fulfillmentWarehouseId: source } = onlineStockSourceOf(is);
    if (choosesWarehouses && source && !after.warehouseIds.includes(source))
      refuse('Online stock comes from a warehouse that is turned off here. Choose another place for it.');
    if (choosesWarehouses || choosesSuppliers || choosesBooks || hasNewCatalog) {
      writes.push(async () => {
        // The server takes whole lists, and somebody may have added to them since this page was opened.
        const now = await getOutletAssets(merchantId, storeId);
        await putOutletAssets(merchantId, storeId, {
          ...(hasNewCatalog && { catalog_id: is.catalogId }),
          ...(choosesWarehouses && {
            warehouse_ids: rechosen(now.warehouse_ids, before.warehouseIds, after.warehouseIds),
          }),
          ...(choosesSuppliers && { supplier_ids: rechosen(now.supplier_ids, before.supplierIds, after.supplierIds) }),
          ...(choosesBooks && {
            price_book_ids: rechosen(now.price_book_ids, before.priceBookIds, after.priceBookIds),
          }),
        });
      });
    }
  }
  const profile = profileChange(was, is, rules.isOutletOwner);
  if (Object.keys(profile).length > 0) writes.push(() => saveStoreProfile(storeId, profile));

  if (isRead('delivery') && differs('deliveryMode', 'deliveryFlatFee', 'freeDeliveryThreshold')) {
    const policy = deliveryPolicyOf(is);
    writes.push(() => saveDeliveryPolicy(storeId, policy));
  }
  if (isRead('discount') && differs('maxDiscountPercent')) {
    const percent = discountCapOf(is.maxDiscountPercent);
    writes.push(() => saveDiscountCap(storeId, percent));
  }
  if (isRead('partnerMinimum') && differs('blockPartnerMinimumOrder'))
    writes.push(() => savePartnerMinimum(storeId, is.blockPartnerMinimumOrder));

  const credit = resolveCreditPolicySave({
    limitText: is.defaultCreditLimit,
    initialLimitText: was.defaultCreditLimit,
    block: is.blockBusinessCreditLimit,
    initialBlock: was.blockBusinessCreditLimit,
    fromServer: was.creditPolicyFromServer,
  });
  if (credit.action === 'error') refuse(credit.message);
  if (credit.action === 'save') writes.push(() => saveCreditPolicy(storeId, credit.block, credit.defaultCents));

  const payout = {
    accountNumber: is.payoutAccountNumber,
    accountName: is.payoutAccountName,
    network: is.payoutNetwork,
  };
  const onFile = { accountName: was.payoutAccountName, network: was.payoutNetwork, masked: was.payoutMasked };
  if (rules.canEditPayoutNumber && isRead('payout') && shouldSavePayoutProfile(payout, onFile))
    writes.push(() => savePayoutProfile(storeId, buildPayoutProfileBody(payout, is.countryCode)));

  if (isRead('checkout') && Object.keys(switches(before.payments, after.payments)).length > 0) {
    const methods = after.payments.filter(({ enabled }) => enabled).map(({ id }) => id);
    if (methods.length === 0) refuse('Online orders need at least one way to pay.');
    writes.push(() => saveCheckoutMethods(storeId, methods));
  }
  const tenders = {
    methods: switches(before.posPayments, after.posPayments),
    ledger_enabled: switches([before.ledgerCheque, before.ledgerMomo], [after.ledgerCheque, after.ledgerMomo]),
  };
  if (isRead('tenders') && Object.keys({ ...tenders.methods, ...tenders.ledger_enabled }).length > 0) {
    if (!after.posPayments.some(({ enabled }) => enabled)) refuse('A till needs at least one way to take money.');
    writes.push(() => switchTillMethods(storeId, tenders));
  }
  return writes;
}

const FISCAL_FIELDS = [
  'fiscalMode',
  'fiscalKey',
  'fiscalTin',
  'fiscalBranch',
  'fiscalLegalName',
  'fiscalServerTarget',
  'fiscalBaseUrl',
] as const;

function refuse(message: string | null): void {
  if (message) throw new Error(message);
}

const haveOthers = (before: readonly string[], after: readonly string[]): boolean =>
  before.length !== after.length || after.some((id) => !before.includes(id));

/** What is chosen now, with what the person turned on and off. */
const rechosen = (now: readonly string[], before: readonly string[], after: readonly string[]): string[] => [
  ...now.filter((id) => after.includes(id) || !before.includes(id)),
  ...after.filter((id) => !before.includes(id) && !now.includes(id)),
];

const switches = (
  before: readonly OutletPaymentOption[],
  after: readonly OutletPaymentOption[],
): Record<string, boolean> =>
  Object.fromEntries(
    after
      .filter(({ id, enabled }) => before.find((option) => option.id === id)?.enabled !== enabled)
      .map(({ id, enabled }) => [id, enabled]),
  );

const TEXTS = [
  ['phone', 'phone'],
  ['email', 'email'],
  ['address', 'address_line1'],
  ['logoUrl', 'logo_url'],
  ['bannerUrl', 'banner_image_url'],
  ['placeholderUrl', 'placeholder_image_url'],
] as const;

function profileChange(was: OutletForm, is: OutletForm, isOutletOwner: boolean): StoreProfileChange {
  const change: StoreProfileChange = {};
  if (was.displayName !== is.displayName) {
    const named = normalizeOutletDisplayName(is.displayName);
    if (!named.ok) throw new Error(named.error);
    change.name = named.name;
  }
  for (const [field, column] of TEXTS) if (was[field] !== is[field]) change[column] = is[field].trim() || null;
  if (was.storeTypeScope !== is.storeTypeScope || was.openMarketId !== is.openMarketId) {
    if (is.storeTypeScope === 'open_market' && !is.openMarketId) refuse('Select an open market for this outlet.');
    change.store_type_scope = is.storeTypeScope || null;
    change.open_market_id = is.storeTypeScope === 'open_market' ? is.openMarketId : null;
  }
  if (was.taxIncluded !== is.taxIncluded) change.tax_included = is.taxIncluded;
  if (is.fulfillFromWarehouse !== was.fulfillFromWarehouse || onlineStockSourceChanged(was, is)) {
    change.fulfill_from_warehouse = is.fulfillFromWarehouse;
    // Without a name the server takes the warehouse from before, or the next best.
    if (is.fulfillFromWarehouse && is.fulfillmentWarehouseId)
      change.fulfillment_warehouse_location_id = is.fulfillmentWarehouseId;
  }
  if (isOutletOwner && was.marketplaceVisibility !== is.marketplaceVisibility)
    change.marketplace_visibility = is.marketplaceVisibility;
  return change;
}

function deliveryPolicyOf(form: OutletForm): DeliveryPricingPolicy {
  const { deliveryMode: mode } = form;
  const fee = typedCents(form.deliveryFlatFee || (mode === 'manual' ? '0' : ''));
  if (fee === null) throw new Error('Enter the flat delivery fee as an amount, such as 15.00.');
  if (mode !== 'free_over_threshold') return { mode, flat_fee_cents: fee, free_delivery_threshold_cents: null };
  const threshold = typedCents(form.freeDeliveryThreshold);
  if (!threshold) throw new Error('Enter a free-delivery threshold amount.');
  return { mode, flat_fee_cents: fee, free_delivery_threshold_cents: threshold };
}

/** A whole percentage from 1 to 100; null for no limit. */
function discountCapOf(text: string): number | null {
  if (!text.trim()) return null;
  const percent = Number(text.trim().replace(/%$/, ''));
  if (!Number.isFinite(percent) || percent < 0) throw new Error('Enter the largest discount as a percentage.');
  return Math.min(100, Math.max(1, Math.round(percent)));
}
