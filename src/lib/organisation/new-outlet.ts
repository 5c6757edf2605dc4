/*
 * Holds the answers to a stepped form for a new outlet, says what blocks each step, and turns the
 * finished answers into a request body. The answers start in emptyNewOutlet, are judged by
 * outletNameFault and newOutletFault without being changed, and end in newOutletRequest, which
 * doesn't check them again. Answers that a later choice sets aside stay in the state, so it is
 * newOutletRequest that leaves them out, with copiedOutletId deciding whether there is an outlet
 * to copy from.
 */
import { emptyPhoneIn, isE164, type PhoneValue, toE164 } from '@/lib/countries/phone';
import { isStoreTypeScopeComplete, type StoreTypeScope } from '@/lib/onboarding/store-type-scope';
import { bareRatePercent, formatStoreTaxRatePercent } from '@/lib/tax/components';

export const NEW_OUTLET_STEPS = ['This shop', 'Products', 'Warehouses', 'Review'] as const;
/**
 * Steps are known by their index: four labels make the review step 3. newOutletFault tests 0, 1
 * and 2 as plain numbers, so a new order of labels needs a change there too.
 */
export const REVIEW_STEP = NEW_OUTLET_STEPS.length - 1;

/** What the steps ask for. What a later choice leaves out of account is kept, for a change of mind. */
export interface NewOutlet {
  name: string;
  phone: PhoneValue;
  storeTypeScope: StoreTypeScope | null;
  openMarketId: string | null;
  catalogStrategy: 'share_pick' | 'new_catalog';
  listings: 'copy' | 'none';
  sourceId: string | null;
  catalogName: string;
  warehouses: 'link' | 'create' | 'none';
  warehouseIds: readonly string[];
  warehouseName: string;
}

/**
 * Copying is chosen without a source, so step 1 stays blocked until an outlet is picked or another
 * choice is made. Step 2 passes at once, as no warehouse is a valid answer.
 */
export const emptyNewOutlet = (countryCode: string | null): NewOutlet => ({
  name: '',
  phone: emptyPhoneIn(countryCode),
  storeTypeScope: null,
  openMarketId: null,
  catalogStrategy: 'share_pick',
  listings: 'copy',
  sourceId: null,
  catalogName: '',
  warehouses: 'none',
  warehouseIds: [],
  warehouseName: '',
});

/** An outlet whose phone, listings or channel the new one can take over. */
export interface CopySource {
  id: string;
  name: string;
  phone: string | null;
  platformChannelId: string | null;
  currencyCode: string | null;
}

const isShort = (text: string, letters: number) => text.trim().length < letters;

export const outletNameFault = ({ name }: NewOutlet): string | null =>
  isShort(name, 3) ? 'Outlet name must be at least 3 characters' : null;

/** What keeps a step from being done. The name has its own words, beside its field. */
export function newOutletFault(step: number, outlet: NewOutlet): string | null {
  // Null for step 0 says nothing about the name: whoever lets a person go on has to ask
  // outletNameFault as well.
  if (step === 0) {
    if (!isE164(toE164(outlet.phone))) return 'Enter a contact phone number for this outlet';
    if (isStoreTypeScopeComplete(outlet.storeTypeScope, outlet.openMarketId)) return null;
    return `Select an ${outlet.storeTypeScope ? 'open market' : 'operating environment'} for this outlet`;
  }
  if (step === 1) {
    if (outlet.catalogStrategy === 'new_catalog')
      return isShort(outlet.catalogName, 2) ? 'Enter a name for this shop’s product catalog' : null;
    // A missing source matters only for a shared catalog, since 'new_catalog' has returned by now.
    return outlet.listings === 'copy' && !outlet.sourceId
      ? 'Pick an outlet to copy products from, or start with none listed'
      : null;
  }
  if (step === 2) {
    if (outlet.warehouses === 'link' && outlet.warehouseIds.length === 0)
      return 'Select at least one warehouse, or choose None yet';
    if (outlet.warehouses === 'create' && isShort(outlet.warehouseName, 2))
      return 'Enter a warehouse name, or choose None yet';
  }
  return null;
}

/** What the new outlet has in common with those that are there. */
export interface OutletDefaults {
  id?: string;
  country_code?: string | null;
  currency_code?: string | null;
  tax_rate?: number | null;
  platform_channel_id?: string | null;
  platform_category_id?: string | null;
}

/** The outlet whose listings and prices the new one begins with. */
export const copiedOutletId = ({ catalogStrategy, listings, sourceId }: NewOutlet): string | null =>
  catalogStrategy === 'share_pick' && listings === 'copy' ? sourceId : null;

export function newOutletRequest(
  outlet: NewOutlet,
  { merchantId, sibling, sources }: { merchantId: string | null; sibling: OutletDefaults; sources: CopySource[] },
) {
  const isShared = outlet.catalogStrategy === 'share_pick';
  // An id that isn't among the sources finds nothing. The copy id below is taken from the outlet
  // found and not from the answer, so a stale choice sends null.
  const source = sources.find(({ id }) => id === copiedOutletId(outlet));
  // Details nobody is asked for come from the sibling. The rate falls back by ??, which keeps a
  // rate of 0, while country and currency fall back by ||. A choice that no longer holds sends
  // nothing: warehouse ids picked before changing to 'create' go out as an empty list.
  return {
    storeName: outlet.name.trim(),
    storePhone: toE164(outlet.phone),
    ...(merchantId && { merchant_id: merchantId }),
    countryCode: sibling.country_code || 'GH',
    currencyCode: sibling.currency_code || 'GHS',
    taxRate: sibling.tax_rate ?? 0,
    target: ['b2c'],
    platform_channel_id:
      source?.platformChannelId ||
      sibling.platform_channel_id ||
      sibling.platform_category_id ||
      sources.find(({ platformChannelId }) => platformChannelId)?.platformChannelId ||
      null,
    inherit_channel_from_store_id: source?.id ?? sibling.id ?? sources[0]?.id ?? null,
    catalog_strategy: outlet.catalogStrategy,
    new_catalog_name: isShared ? '' : outlet.catalogName.trim(),
    copy_listings_from_store_id: source?.id ?? null,
    store_type_scope: outlet.storeTypeScope,
    open_market_id: outlet.storeTypeScope === 'open_market' ? outlet.openMarketId : null,
    warehouse_ids: outlet.warehouses === 'link' ? outlet.warehouseIds : [],
    new_warehouse_name: outlet.warehouses === 'create' ? outlet.warehouseName.trim() : '',
  };
}

/** Outlets have their rate as a fraction or in percent. */
export const createOutletReviewTaxRateLabel = (
  defaultsRate: number | null | undefined,
  openOutletRate?: number | null,
): string => formatStoreTaxRatePercent(bareRatePercent(defaultsRate ?? openOutletRate ?? 0) / 100);
