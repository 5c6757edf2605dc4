/*
 * Builds the configuration that the outlet screens edit from several server answers. The outlet's
 * own record comes first, because its country decides whether fiscal credentials are asked for;
 * the other sections are then read side by side. Each answer is laid into one form, with defaults
 * where it is missing, and the payment options get their on and locked states from it. A second,
 * smaller path reads only the record and the fiscal credentials, for a save that needs the taxes
 * afresh.
 */
import type { FiscalCredentials } from '@/lib/fiscal/credentials';
import { normalizeFiscalMode } from '@/lib/fiscal/mode';
import { STORE_TYPE_SCOPE_OPTIONS } from '@/lib/onboarding/store-type-scope';
import {
  CHECKOUT_PAYMENT_OPTIONS,
  centsText,
  EMPTY_OUTLET_FORM,
  LEDGER_CHEQUE_OPTION,
  LEDGER_MOMO_OPTION,
  type OutletConfiguration,
  type OutletForm,
  type OutletPaymentOption,
  type OutletSection,
  POS_PAYMENT_OPTIONS,
} from '@/lib/organisation/outlet-form';
import { NO_PAYOUT_NUMBER, payoutNumberOnFile } from '@/lib/organisation/payout-number';
import { isGhanaOutletForm } from '@/lib/tax';
import { bareRatePercent } from '@/lib/tax/components';
import { ghanaEvatStatusFromCredentials } from '@/lib/tax/evat-settings';
import { filledText, readRecord, type ServerRow } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { getOutletAssets } from '@/services/catalog/business-api-service';
import { getFiscalCredentials } from '@/services/printing/fiscal';
import {
  checkoutMethodsOf,
  getStorePayoutProfile,
  loadCheckoutMethods,
  loadCreditPolicy,
  loadDeliveryPolicy,
  loadDiscountCap,
  loadPartnerMinimum,
  loadTillMethods,
  type TillMethods,
} from './policies';

/**
 * An outlet as the server has it now. Only its own record is needed; whatever else doesn't arrive is named in `unread`,
 * so that nobody takes a default for what holds, or saves it.
 */
export async function hydrateOutlet(merchantId: string, storeId: string): Promise<OutletConfiguration> {
  // Not wrapped in `read`: if this fails, the whole load fails, as there is nothing to lay the
  // other answers over.
  const own = await readOwnForm(storeId);

  const unread: OutletSection[] = [];
  // Turns a failure into null and a name in `unread`, so that one rejected request can't reject
  // the `Promise.all` below and lose the answers of the others.
  async function read<T>(section: OutletSection, request: Promise<T>): Promise<T | null> {
    try {
      return await request;
    } catch (error) {
      console.warn(`[outlet] Could not read ${section}`, error);
      unread.push(section);
      return null;
    }
  }
  // The credit policy goes without `read` because it falls back to the local copy by itself;
  // `creditPolicyFromServer` tells which of the two it was. So a failed credit request leaves
  // nothing in `unread`.
  const [assets, fiscal, delivery, discount, partner, credit, payout, checkout, tenders] = await Promise.all([
    read('assets', getOutletAssets(merchantId, storeId)),
    isGhanaOutletForm(own) ? read('fiscal', getFiscalCredentials(storeId)) : null,
    read('delivery', loadDeliveryPolicy(storeId)),
    read('discount', loadDiscountCap(storeId)),
    read('partnerMinimum', loadPartnerMinimum(storeId)),
    loadCreditPolicy(storeId),
    read('payout', getStorePayoutProfile(storeId)),
    read('checkout', loadCheckoutMethods(storeId)),
    read('tenders', loadTillMethods(storeId)),
  ]);

  // Null stands for two things here: a section that failed and one the outlet doesn't have. An
  // outlet without a payout profile and a failed payout read both get `NO_PAYOUT_NUMBER`, and only
  // `unread` tells them apart. A stored free-delivery threshold of 0 is shown as an empty field,
  // like none at all.
  const form: OutletForm = {
    ...withFiscalSetUp(own, fiscal),
    catalogId: assets?.catalog_id ?? '',
    catalogListingMode: assets?.catalog_listing_mode ?? 'auto_all',
    ...(delivery && {
      deliveryMode: delivery.mode,
      deliveryFlatFee: centsText(delivery.flat_fee_cents),
      freeDeliveryThreshold: delivery.free_delivery_threshold_cents
        ? centsText(delivery.free_delivery_threshold_cents)
        : '',
    }),
    maxDiscountPercent: String(discount?.max_product_discount_percent ?? ''),
    blockPartnerMinimumOrder: partner?.block_partner_minimum_order === true,
    defaultCreditLimit: credit.limitText,
    blockBusinessCreditLimit: credit.block,
    creditPolicyFromServer: credit.fromServer,
    payoutNetwork: payout?.mobile_network || EMPTY_OUTLET_FORM.payoutNetwork,
    payoutAccountName: payout?.account_name ?? '',
    payoutMasked: payoutNumberOnFile(payout),
    payoutStatus: payout?.verification_status ?? null,
    payoutToken: payout ? (payout.snapshot_token ?? null) : NO_PAYOUT_NUMBER,
  };

  // A failed read arrives here as null too, and the offer then comes from the default list.
  const { offered, online } = checkoutMethodsOf(checkout);
  return {
    storeId,
    form,
    payments: CHECKOUT_PAYMENT_OPTIONS.map((option) => ({
      ...option,
      enabled: online.includes(option.id),
      locked: !offered.includes(option.id),
    })),
    posPayments: POS_PAYMENT_OPTIONS.map((option) => tillOption(option, tenders)),
    ledgerCheque: ledgerOption(LEDGER_CHEQUE_OPTION, tenders),
    ledgerMomo: ledgerOption(LEDGER_MOMO_OPTION, tenders),
    warehouseIds: assets?.warehouse_ids ?? [],
    supplierIds: assets?.supplier_ids ?? [],
    priceBookIds: assets?.price_book_ids ?? [],
    partnerBooks: {},
    unread,
  };
}

/**
 * Off and locked are separate: an option is locked when the policy above the outlet doesn't enable
 * it, whether or not the outlet has it on. Without an answer it is off and locked, so nobody can
 * switch what wasn't read.
 */
const tillOption = (option: OutletPaymentOption, tenders: TillMethods | null): OutletPaymentOption => ({
  ...option,
  enabled: tenders?.allowed_methods.includes(option.id) ?? false,
  locked: tenders ? !tenders.pos_payment_policy.global_enabled.includes(option.id) : true,
});

/**
 * Same rule as `tillOption`, but against the ledger lists. The two lists are kept apart in the
 * answer, so an id found in one says nothing about the other.
 */
const ledgerOption = (option: OutletPaymentOption, tenders: TillMethods | null): OutletPaymentOption => ({
  ...option,
  enabled: tenders?.ledger_enabled.includes(option.id) ?? false,
  locked: tenders ? !tenders.pos_payment_policy.ledger_enabled.includes(option.id) : true,
});

/**
 * Takes the record either under `store` or as the answer itself. An answer that is no record
 * becomes an empty one, which gives a form of defaults and not an error.
 */
async function readOwnForm(storeId: string): Promise<OutletForm> {
  const answer = await apiClient.get(`/stores/${encodeURIComponent(storeId)}`);
  const record = readRecord(answer) ?? {};
  return formOfRecord(readRecord(record.store) ?? record);
}

/**
 * Null leaves the form as the outlet's own record made it. Taxes count as on when either the
 * record or the credentials say so: a record with `tax_included` 0 and enabled credentials gives
 * `taxIncluded` true.
 */
const withFiscalSetUp = (own: OutletForm, fiscal: FiscalCredentials | null): OutletForm => ({
  ...own,
  ...(fiscal && {
    taxIncluded: own.taxIncluded || fiscal.enabled,
    fiscalMode: normalizeFiscalMode(fiscal.mode) ?? 'simulator',
    fiscalTin: fiscal.tin ?? '',
    fiscalBranch: fiscal.branch ?? '',
    fiscalHasKey: fiscal.has_key,
    fiscalLegalName: fiscal.legal_name ?? '',
    fiscalServerTarget: fiscal.server_target ?? 'cloud',
    fiscalBaseUrl: fiscal.base_url ?? '',
    fiscalStatus: ghanaEvatStatusFromCredentials(fiscal),
  }),
});

/** The outlet's taxes as they are now. */
export const readTaxForm = async (storeId: string): Promise<OutletForm> =>
  withFiscalSetUp(await readOwnForm(storeId), await getFiscalCredentials(storeId));

/**
 * Flags may come as a boolean or as 1; anything else, the text "1" included, counts as off.
 */
const isOn = (value: unknown) => value === true || value === 1;

/**
 * Starts from the empty form, so fields without a column here keep their defaults. An unknown
 * store type becomes empty, and any visibility but `hidden` becomes `public`. The tax rate is kept
 * as a fraction: 15 percent is held as 0.15.
 */
function formOfRecord(row: ServerRow): OutletForm {
  const text = (column: string) => filledText(row[column]) ?? '';
  return {
    ...EMPTY_OUTLET_FORM,
    displayName: text('name'),
    code: text('store_code'),
    phone: text('phone'),
    email: text('email'),
    // Town and region have columns of their own: put in here, each save would add them once more.
    address: text('address_line1'),
    town: text('city'),
    storeTypeScope: STORE_TYPE_SCOPE_OPTIONS.find(({ value }) => value === row.store_type_scope)?.value ?? '',
    openMarketId: text('open_market_id') || null,
    countryCode: text('country_code'),
    currencyCode: text('currency_code') || EMPTY_OUTLET_FORM.currencyCode,
    fulfillFromWarehouse: isOn(row.fulfill_from_warehouse),
    fulfillmentWarehouseId: text('fulfillment_warehouse_location_id') || null,
    taxIncluded: isOn(row.tax_included),
    taxRate: bareRatePercent(row.tax_rate) / 100,
    storefrontUrl: text('storefront_url'),
    logoUrl: text('logo_url'),
    bannerUrl: text('banner_image_url'),
    placeholderUrl: text('placeholder_image_url'),
    marketplaceVisibility: row.marketplace_visibility === 'hidden' ? 'hidden' : 'public',
  };
}
