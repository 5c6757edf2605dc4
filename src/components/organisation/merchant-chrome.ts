/** How the Control Centre looks, by one name: its parts, its measures, and the way around it. */
export { MerchantFeaturedCard } from './chrome/MerchantFeaturedCard';
export { MerchantGradientButton } from './chrome/MerchantGradientButton';
export { MerchantOutletPickerChips } from './chrome/MerchantOutletPickerChips';
export { MerchantPageHeader } from './chrome/MerchantPageHeader';
export { type MerchantMetric, MerchantQuickOverview } from './chrome/MerchantQuickOverview';
export { MerchantStatusPill } from './chrome/MerchantStatusPill';
export { StoreCardMapThumbnail, StorefrontHeroIllustration } from './chrome/pictures';
export { isMerchantDark, MERCHANT_RADIUS, merchantGradientColors, merchantSoftShadow } from './chrome/tokens';
export {
  groupMerchantNavItems,
  MERCHANT_NAV_ALL_ITEMS,
  MERCHANT_NAV_ITEMS,
  MERCHANT_NAV_LEGACY_ITEMS,
  MERCHANT_NAV_SECTIONS,
  matchMerchantNavKey,
  TILL_NAV_FULFILMENT_LEGACY_ITEMS,
  TILL_NAV_LEGACY_ITEMS,
  titleForMerchantPath,
} from './navigation/places';
export { useMerchantPageHeader, useMerchantShell, useMerchantShellOptional } from './shell/context';
