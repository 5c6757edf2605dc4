import { parseOptionalCreditLimitInput } from '@/lib/customers/credit-limit';
import type { FiscalServerTarget } from '@/lib/fiscal/credentials';
import type { FiscalMode } from '@/lib/fiscal/mode';
import type { StoreTypeScope } from '@/lib/onboarding/store-type-scope';
import { SWITCHED_TENDERS } from '@/lib/sales/payment-policy';
import { TENDERS, type TenderId } from '@/lib/sales/tenders';
import type { GhanaEvatStatus } from '@/lib/tax/evat-settings';
import type { DeliveryPricingMode } from './delivery-policy';
import { MARKETPLACE_CHECKOUT_METHODS } from './online-methods';

export type MarketplaceVisibility = 'public' | 'hidden';

/** An outlet's configuration as a person edits it. Amounts are texts in the outlet's own currency. */
export interface OutletForm {
  displayName: string;
  code: string;
  phone: string;
  email: string;
  address: string;
  town: string;
  storeTypeScope: StoreTypeScope | '';
  /** Only with "open_market". */
  openMarketId: string | null;
  countryCode: string;
  currencyCode: string;
  /** Online orders take their stock from a warehouse and not from the shop floor. */
  fulfillFromWarehouse: boolean;
  fulfillmentWarehouseId: string | null;
  /** Empty for none. */
  catalogId: string;
  catalogListingMode: 'auto_all' | 'manual';
  /** In Ghana it also switches e-VAT stamping on. */
  taxIncluded: boolean;
  /** A fraction. */
  taxRate: number;
  fiscalMode: FiscalMode;
  /** A newly typed key; empty keeps the stored one. */
  fiscalKey: string;
  fiscalTin: string;
  fiscalBranch: string;
  fiscalHasKey: boolean;
  fiscalLegalName: string;
  fiscalServerTarget: FiscalServerTarget;
  fiscalBaseUrl: string;
  fiscalStatus: GhanaEvatStatus | null;
  deliveryMode: DeliveryPricingMode;
  deliveryFlatFee: string;
  freeDeliveryThreshold: string;
  /** Empty for no limit. */
  maxDiscountPercent: string;
  blockPartnerMinimumOrder: boolean;
  /** Empty for unlimited. */
  defaultCreditLimit: string;
  blockBusinessCreditLimit: boolean;
  /** Else it is this device's copy. */
  creditPolicyFromServer: boolean;
  storefrontUrl: string;
  logoUrl: string;
  bannerUrl: string;
  placeholderUrl: string;
  marketplaceVisibility: MarketplaceVisibility;
  payoutNetwork: string;
  /** A newly typed number; empty keeps the one on file. */
  payoutAccountNumber: string;
  payoutAccountName: string;
  /** The number on file as the server shows it. */
  payoutMasked: string | null;
  payoutStatus: string | null;
  /** Stands for number, network and name as they were read. */
  payoutToken: string | null;
}

export const EMPTY_OUTLET_FORM: OutletForm = {
  displayName: '',
  code: '',
  phone: '',
  email: '',
  address: '',
  town: '',
  storeTypeScope: '',
  openMarketId: null,
  countryCode: '',
  currencyCode: 'GHS',
  fulfillFromWarehouse: false,
  fulfillmentWarehouseId: null,
  catalogId: '',
  catalogListingMode: 'auto_all',
  taxIncluded: false,
  taxRate: 0,
  fiscalMode: 'simulator',
  fiscalKey: '',
  fiscalTin: '',
  fiscalBranch: '',
  fiscalHasKey: false,
  fiscalLegalName: '',
  fiscalServerTarget: 'cloud',
  fiscalBaseUrl: '',
  fiscalStatus: null,
  deliveryMode: 'manual',
  deliveryFlatFee: '0.00',
  freeDeliveryThreshold: '',
  maxDiscountPercent: '',
  blockPartnerMinimumOrder: false,
  defaultCreditLimit: '',
  blockBusinessCreditLimit: false,
  creditPolicyFromServer: false,
  storefrontUrl: '',
  logoUrl: '',
  bannerUrl: '',
  placeholderUrl: '',
  marketplaceVisibility: 'public',
  payoutNetwork: 'mtn-gh',
  payoutAccountNumber: '',
  payoutAccountName: '',
  payoutMasked: null,
  payoutStatus: null,
  payoutToken: null,
};

/** A way to pay that an outlet switches; a locked one is the platform's to switch. */
export interface OutletPaymentOption {
  id: string;
  label: string;
  enabled: boolean;
  locked?: boolean;
}

const switchOf = (id: TenderId, enabled: boolean) => ({ id, label: TENDERS[id].tillSwitch ?? id, enabled });

export const CHECKOUT_PAYMENT_OPTIONS = MARKETPLACE_CHECKOUT_METHODS.map((id) => switchOf(id, true));

export const POS_PAYMENT_OPTIONS = SWITCHED_TENDERS.map((id) => switchOf(id, id === 'cash'));

export const LEDGER_CHEQUE_OPTION: OutletPaymentOption = { id: 'cheque', label: 'Cheque', enabled: false };
export const LEDGER_MOMO_OPTION: OutletPaymentOption = { id: 'mobile_money', label: 'MoMo', enabled: false };

/** Read by calls of their own, so each may be missing by itself. What is missing is neither shown nor saved. */
const OUTLET_SECTIONS = [
  'assets',
  'fiscal',
  'delivery',
  'discount',
  'partnerMinimum',
  'payout',
  'checkout',
  'tenders',
] as const;
export type OutletSection = (typeof OUTLET_SECTIONS)[number];

/** All that the configuration edits of one outlet. */
export interface OutletConfiguration {
  storeId: string;
  form: OutletForm;
  /** At the online checkout. */
  payments: readonly OutletPaymentOption[];
  /** At the till. */
  posPayments: readonly OutletPaymentOption[];
  ledgerCheque: OutletPaymentOption;
  ledgerMomo: OutletPaymentOption;
  warehouseIds: readonly string[];
  supplierIds: readonly string[];
  priceBookIds: readonly string[];
  /** By which book a partner's members are to buy here, or by none: only what was chosen and isn't saved yet. */
  partnerBooks: Readonly<Record<string, string | null>>;
  unread: readonly OutletSection[];
}

export const OUTLET_DISPLAY_NAME_MIN = 3;
export const OUTLET_DISPLAY_NAME_MAX = 255;
export const OUTLET_DISPLAY_NAME_TOO_SHORT = `Store name must be at least ${OUTLET_DISPLAY_NAME_MIN} characters`;
export const OUTLET_DISPLAY_NAME_TOO_LONG = `Store name must be ${OUTLET_DISPLAY_NAME_MAX} characters or fewer`;

export function normalizeOutletDisplayName(
  raw: string | null | undefined,
): { ok: true; name: string } | { ok: false; error: string } {
  const name = (raw ?? '').trim();
  if (name.length < OUTLET_DISPLAY_NAME_MIN) return { ok: false, error: OUTLET_DISPLAY_NAME_TOO_SHORT };
  if (name.length > OUTLET_DISPLAY_NAME_MAX) return { ok: false, error: OUTLET_DISPLAY_NAME_TOO_LONG };
  return { ok: true, name };
}

/** "Main Street - Branch 2" is "Main Street" where there is little room. */
export const outletShortName = (name: string): string => name.split(/[-–|]/, 1)[0]?.trim() || name;

export const CREDIT_POLICY_INVALID_MESSAGE = 'Enter a credit limit of 0 or more, or leave it blank for unlimited.';
export const CREDIT_POLICY_NOT_LOADED_MESSAGE =
  "Couldn't load the current credit limit from the server, so it wasn't changed. Reload and try again.";

export type CreditPolicySave =
  | { action: 'skip' }
  | { action: 'error'; message: string }
  /** Without `defaultCents` the limit stays; null is unlimited. */
  | { action: 'save'; block: 0 | 1; defaultCents?: number | null };

export function resolveCreditPolicySave(input: {
  limitText: string;
  initialLimitText: string;
  block: boolean;
  initialBlock: boolean;
  fromServer: boolean;
}): CreditPolicySave {
  const block = input.block ? 1 : 0;
  if (input.limitText === input.initialLimitText) {
    return input.block === input.initialBlock ? { action: 'skip' } : { action: 'save', block };
  }
  const defaultCents = parseOptionalCreditLimitInput(input.limitText);
  if (defaultCents === undefined) return { action: 'error', message: CREDIT_POLICY_INVALID_MESSAGE };
  if (!input.fromServer) return { action: 'error', message: CREDIT_POLICY_NOT_LOADED_MESSAGE };
  return { action: 'save', block, defaultCents };
}

export interface OnlineStockSource {
  fulfillFromWarehouse: boolean;
  fulfillmentWarehouseId: string | null;
}

/** A form that draws from a warehouse without naming one reads as the shop floor. */
export function onlineStockSourceOf(form: OnlineStockSource): OnlineStockSource {
  const fulfillmentWarehouseId = (form.fulfillFromWarehouse && form.fulfillmentWarehouseId) || null;
  return { fulfillFromWarehouse: fulfillmentWarehouseId !== null, fulfillmentWarehouseId };
}

export const onlineStockSourceChanged = (initial: OnlineStockSource | null, form: OnlineStockSource): boolean =>
  initial === null ||
  onlineStockSourceOf(initial).fulfillmentWarehouseId !== onlineStockSourceOf(form).fulfillmentWarehouseId;

/** The amount of a form in cents. Null for what can't be read, which is refused and never saved as 0. */
export function typedCents(text: string): number | null {
  return parseOptionalCreditLimitInput(text.trim()) ?? null;
}

export const centsText = (cents: number): string => (Math.max(0, cents) / 100).toFixed(2);
