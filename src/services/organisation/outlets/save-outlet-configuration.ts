/*
 * Compares an outlet's configuration as loaded with the edited one and sends only the differences.
 * Planning comes first: it checks the input, throws at the first problem, and gathers the calls as
 * functions without starting them. They then run one after another in the order they were
 * gathered. Some of them read the server's present value first and lay the changes over it, so
 * that another person's edits to other fields stay. A sync is asked for at the end when the outlet
 * is the one selected on this device.
 */
import type { DeliveryPricingPolicy } from '@/lib/organisation/delivery-policy';
import {
  normalizeOutletDisplayName,
  type OutletConfiguration,
  type OutletForm,
  type OutletSection,
  onlineStockSourceChanged,
  onlineStockSourceOf,
  resolveCreditPolicySave,
  typedCents,
} from '@/lib/organisation/outlet-form';
import { switches } from '@/lib/organisation/outlet-parts';
import { buildPayoutProfileBody, shouldSavePayoutProfile } from '@/lib/organisation/payout-number';
import { isGhanaOutletForm } from '@/lib/tax';
import { validateGhanaEvatForm } from '@/lib/tax/evat-settings';
import { changesSince, hasChanges, laidOver } from '@/lib/values/changes';
import { putOutletAssets } from '@/services/catalog/business-api-service';
import { setPartnerOutletBook } from '@/services/customers/partners';
import { requestSync } from '@/services/local-write';
import { type StoreProfileChange, saveStoreProfile } from '@/services/settings/store-profile';
import { useAuthStore } from '@/stores/auth-store';
import { localDataEvents } from '@/stores/local-data-events';
import { persistGhanaFiscalCredentials } from './fiscal';
import { readTaxForm } from './hydrate-outlet';
import {
  saveCreditPolicy,
  saveDeliveryPolicy,
  saveDiscountCap,
  savePartnerMinimum,
  savePayoutProfile,
  switchCheckoutMethods,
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
  /** From here on the server may hold other than was read. */
  onBegun?: () => void;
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
  input.onBegun?.();
  try {
    // One at a time, because the order counts: a failure stops the rest, and what may wait for an
    // answer stands at the front.
    for (const write of writes) await write();
  } finally {
    // In `finally` because a failure halfway still leaves the earlier writes on the server, and
    // this device has to fetch those too.
    if (useAuthStore.getState().selectedStore?.id === storeId) requestSync();
  }
}

/**
 * A call not yet made. Checks belong in `plannedWrites` itself; one placed inside such a function
 * would run only after earlier writes had already been saved.
 */
type Write = () => Promise<unknown>;

function plannedWrites({ merchantId, before, after, ...rules }: OutletSaveInput): Write[] {
  const { storeId } = before;
  const [was, is] = [before.form, after.form];
  const writes: Write[] = [];
  // Asked only where something was changed: what isn't sent mustn't pass for saved.
  const isRead = (section: OutletSection) => {
    // Throws and never gives false, so it has to stand last in a condition: asked before the
    // comparison, it would refuse a save that leaves the unread section alone.
    if (before.unread.includes(section)) refuse(CHANGED_UNREAD);
    return true;
  };

  // These two first, as they may wait for somebody's answer: then as little as possible is saved yet.
  const taxes = changesSince(was, is, TAX_FIELDS);
  if (isGhanaOutletForm(is) && hasChanges(taxes) && isRead('fiscal')) {
    refuse(validateGhanaEvatForm(is));
    writes.push(async () => {
      // Only the tax fields that were edited go over the server's present ones. If one person
      // changed the branch while another changed the legal name, both changes hold.
      const form = laidOver(await readTaxForm(storeId), taxes);
      await persistGhanaFiscalCredentials(storeId, form, rules.confirmFiscalDisable);
    });
  }
  // The typed number and the token are in the edit, the masked number in the baseline, so the
  // helper decides from both whether there is anything to send.
  const payout = payoutEditOf(is);
  if (rules.canEditPayoutNumber && shouldSavePayoutProfile(payout, payoutBaselineOf(was)) && isRead('payout'))
    writes.push(() => savePayoutProfile(storeId, buildPayoutProfileBody(payout, is.countryCode)));

  const assets = changesSince(assetsOf(before), assetsOf(after));
  if (hasChanges(assets) && isRead('assets')) {
    // Checked against the list after the edit, and only when the warehouses changed, so an outlet
    // that already lacks its source can still save other assets.
    const { fulfillmentWarehouseId: source } = onlineStockSourceOf(is);
    if (assets.warehouse_ids && source && !after.warehouseIds.includes(source))
      refuse(
        'This turns off the warehouse that online stock comes from. First choose another place for it, under “Online stock comes from” in all settings of the outlet.',
      );
    writes.push(() => putOutletAssets(merchantId, storeId, assets));
  }
  // One may just have been switched on here.
  const { partnerBooks = {} } = changesSince(before, after, ['partnerBooks']);
  // Planned after the assets, so that a price book switched on in the same save is there before a
  // partner is given it.
  for (const [partnerId, bookId] of Object.entries(partnerBooks))
    if (isRead('assets')) writes.push(() => savePartnerBook(storeId, partnerId, bookId));
  const profile = profileChange(was, is, rules.isOutletOwner);
  if (Object.keys(profile).length > 0) writes.push(() => saveStoreProfile(storeId, profile));

  const delivery = changesSince(was, is, ['deliveryMode', 'deliveryFlatFee', 'freeDeliveryThreshold']);
  if (hasChanges(delivery) && isRead('delivery')) {
    // Both sides are turned into cents before they are compared, so only the parts of the policy
    // that differ as amounts are sent. `deliveryPolicyOf` throws on a missing amount, here while
    // nothing is saved yet.
    const policy = changesSince(storedDeliveryOf(was), deliveryPolicyOf(is));
    writes.push(() => saveDeliveryPolicy(storeId, policy));
  }
  if (was.maxDiscountPercent !== is.maxDiscountPercent && isRead('discount')) {
    // Worked out here and not inside the function below, so that a bad percentage stops the save
    // before the first call.
    const percent = discountCapOf(is.maxDiscountPercent);
    writes.push(() => saveDiscountCap(storeId, percent));
  }
  if (was.blockPartnerMinimumOrder !== is.blockPartnerMinimumOrder && isRead('partnerMinimum'))
    writes.push(() => savePartnerMinimum(storeId, is.blockPartnerMinimumOrder));

  const credit = resolveCreditPolicySave({
    limitText: is.defaultCreditLimit,
    initialLimitText: was.defaultCreditLimit,
    block: is.blockBusinessCreditLimit,
    initialBlock: was.blockBusinessCreditLimit,
    fromServer: was.creditPolicyFromServer,
  });
  if (credit.action === 'error') refuse(credit.message);
  if (credit.action === 'save') {
    const { defaultCents } = credit;
    // The block is sent only when it was switched. A save of the limit alone then can't put back a
    // block that somebody else has changed.
    const isBlockTouched = was.blockBusinessCreditLimit !== is.blockBusinessCreditLimit;
    writes.push(() => saveCreditPolicy(storeId, { defaultCents, ...(isBlockTouched && { block: credit.block }) }));
  }

  const online = switches(before.payments, after.payments);
  if (Object.keys(online).length > 0 && isRead('checkout')) {
    // Looks at all options after the edit, not just at the switched ones: turning one off is fine
    // as long as another stays on.
    if (!after.payments.some(({ enabled }) => enabled)) refuse('Online orders need at least one way to pay.');
    writes.push(() => switchCheckoutMethods(storeId, online));
  }
  const tenders = {
    methods: switches(before.posPayments, after.posPayments),
    ledger_enabled: switches([before.ledgerCheque, before.ledgerMomo], [after.ledgerCheque, after.ledgerMomo]),
  };
  if (Object.keys({ ...tenders.methods, ...tenders.ledger_enabled }).length > 0 && isRead('tenders')) {
    // Cheque and mobile money on the ledger don't count here; one of the till's own methods has to
    // stay on.
    if (!after.posPayments.some(({ enabled }) => enabled)) refuse('A till needs at least one way to take money.');
    writes.push(() => switchTillMethods(storeId, tenders));
  }
  return writes;
}

async function savePartnerBook(storeId: string, partnerId: string, bookId: string | null): Promise<void> {
  await setPartnerOutletBook(storeId, partnerId, bookId);
  // The partners on the screen were read before.
  localDataEvents.emit({ source: 'local-write', reason: 'partner-book-saved', tables: ['partner_outlets'] });
}

/**
 * A field missing here would be edited on the form but not noticed as a tax change, and the fresh
 * read would then put the server's value in its place.
 */
const TAX_FIELDS = [
  'taxIncluded',
  'fiscalMode',
  'fiscalKey',
  'fiscalTin',
  'fiscalBranch',
  'fiscalLegalName',
  'fiscalServerTarget',
  'fiscalBaseUrl',
] as const;

const CHANGED_UNREAD =
  'You have changed settings that couldn’t be read from the server. Nothing is saved yet: press “Try again” there first.';

/**
 * Null or an empty message lets the save go on, so a validator's result can be handed in directly.
 */
function refuse(message: string | null): void {
  if (message) throw new Error(message);
}

const assetsOf = ({ form, warehouseIds, supplierIds, priceBookIds }: OutletConfiguration) => ({
  // None is what an outlet begins with, and never what somebody chooses.
  ...(form.catalogId && { catalog_id: form.catalogId }),
  warehouse_ids: warehouseIds,
  supplier_ids: supplierIds,
  price_book_ids: priceBookIds,
});

const payoutBaselineOf = (form: OutletForm) => ({
  accountName: form.payoutAccountName,
  network: form.payoutNetwork,
  masked: form.payoutMasked,
});
const payoutEditOf = (form: OutletForm) => ({
  accountNumber: form.payoutAccountNumber,
  accountName: form.payoutAccountName,
  network: form.payoutNetwork,
  token: form.payoutToken,
});

/**
 * Form field and the column it is saved under. Only texts that may be emptied belong here, since
 * an empty one is sent as null.
 */
const TEXTS = [
  ['phone', 'phone'],
  ['email', 'email'],
  ['address', 'address_line1'],
  ['town', 'city'],
  ['logoUrl', 'logo_url'],
  ['bannerUrl', 'banner_image_url'],
  ['placeholderUrl', 'placeholder_image_url'],
] as const;

/**
 * Gives an empty object when nothing in the profile changed, and the caller then plans no call.
 * Each column is set only beside its own comparison, so one left out keeps what the server has.
 */
function profileChange(was: OutletForm, is: OutletForm, isOutletOwner: boolean): StoreProfileChange {
  const change: StoreProfileChange = {};
  if (was.displayName !== is.displayName) {
    const named = normalizeOutletDisplayName(is.displayName);
    if (!named.ok) throw new Error(named.error);
    change.name = named.name;
  }
  // Without one the outlet counts as not set up, and its tills let nobody in.
  if (was.phone.trim() && !is.phone.trim()) refuse('Enter a contact phone number for this outlet.');
  for (const [field, column] of TEXTS) if (was[field] !== is[field]) change[column] = is[field].trim() || null;
  // Type and market go together even when only one changed, because they depend on each other:
  // leaving `open_market` clears the market, whatever the form still holds.
  if (was.storeTypeScope !== is.storeTypeScope || was.openMarketId !== is.openMarketId) {
    if (is.storeTypeScope === 'open_market' && !is.openMarketId) refuse('Select an open market for this outlet.');
    change.store_type_scope = is.storeTypeScope || null;
    change.open_market_id = is.storeTypeScope === 'open_market' ? is.openMarketId : null;
  }
  // The switch is also among `TAX_FIELDS`. For a Ghana outlet it therefore goes out twice, with
  // the fiscal credentials first and here afterwards.
  if (was.taxIncluded !== is.taxIncluded) change.tax_included = is.taxIncluded;
  if (is.fulfillFromWarehouse !== was.fulfillFromWarehouse || onlineStockSourceChanged(was, is)) {
    change.fulfill_from_warehouse = is.fulfillFromWarehouse;
    // Without a name the server takes the warehouse from before, or the next best.
    if (is.fulfillFromWarehouse && is.fulfillmentWarehouseId)
      change.fulfillment_warehouse_location_id = is.fulfillmentWarehouseId;
  }
  // For anybody but the owner a changed visibility is left out without an error.
  if (isOutletOwner && was.marketplaceVisibility !== is.marketplaceVisibility)
    change.marketplace_visibility = is.marketplaceVisibility;
  return change;
}

/**
 * The loaded side of the comparison. Unlike `deliveryPolicyOf` it doesn't throw, so an outlet
 * whose stored amounts are empty can still be edited.
 */
const storedDeliveryOf = (form: OutletForm) => ({
  mode: form.deliveryMode,
  flat_fee_cents: typedCents(form.deliveryFlatFee),
  free_delivery_threshold_cents: typedCents(form.freeDeliveryThreshold),
});

function deliveryPolicyOf(form: OutletForm): DeliveryPricingPolicy {
  const { deliveryMode: mode } = form;
  // The form asks for no fee then, whatever had been typed there.
  const fee = typedCents(form.deliveryFlatFee) ?? (mode === 'manual' ? 0 : null);
  if (fee === null) throw new Error('Enter the flat delivery fee as an amount, such as 15.00.');
  // A threshold typed earlier is dropped when another mode is chosen, so it can't come back with a
  // later change of mode.
  if (mode !== 'free_over_threshold') return { mode, flat_fee_cents: fee, free_delivery_threshold_cents: null };
  const threshold = typedCents(form.freeDeliveryThreshold);
  // Refuses 0 as well as an empty field.
  if (!threshold) throw new Error('Enter a free-delivery threshold amount.');
  return { mode, flat_fee_cents: fee, free_delivery_threshold_cents: threshold };
}

/** A whole percentage from 1 to 100; null for no limit. */
function discountCapOf(text: string): number | null {
  // An empty field lifts the limit, while a typed number is rounded and held within the range:
  // "12.6%" gives 13, "0" gives 1 and "250" gives 100. Only text that is no number, or a negative
  // one, is refused.
  if (!text.trim()) return null;
  const percent = Number(text.trim().replace(/%$/, ''));
  if (!Number.isFinite(percent) || percent < 0) throw new Error('Enter the largest discount as a percentage.');
  return Math.min(100, Math.max(1, Math.round(percent)));
}
