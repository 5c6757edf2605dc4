/*
 * Sends a number of addresses on to the screens that now answer for them. Most are fixed and
 * redirect as soon as they render. The price update carries its product ids along, and the one for
 * a new product must first ask where to go, showing a spinner meanwhile.
 */
import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useMerchantPageHeader } from '@/components/organisation/shell/context';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { productPriceBookHref } from '@/lib/catalog/product-routes';
import { PRICE_BOOKS_SETUP_HREF } from '@/lib/navigation/route-tables';
import { FROM_MENU, resolveAddProductMasterHref } from '@/services/catalog/catalog-routes';
import { useThemeColor } from '@/theme/theme-store';

const MANAGE_OUTLETS = '/merchant/merchant-hub/outlets';

// Each takes the place of its address, so that a step back never comes upon it again.

export const MerchantHubIndex = () => <Redirect href={MANAGE_OUTLETS} />;
export const DemoHubIndex = () => <Redirect href={MANAGE_OUTLETS} />;
export const DemoHubOutletsRedirect = () => <Redirect href={MANAGE_OUTLETS} />;
export const DemoHubAssetsRedirect = () => <Redirect href="/merchant/merchant-hub/assets" />;
export const MerchantFieldStockRedirect = () => <Redirect href="/store/field-stock" />;
export const MerchantLowStockRedirect = () => <Redirect href="/merchant/reports/low_stock" />;
export const MerchantSalesSummaryRedirect = () => <Redirect href="/merchant/reports/daily_summary" />;

export const PriceBooksIndex = () => <Redirect href={PRICE_BOOKS_SETUP_HREF} />;

/** The price update's former address. */
export function PriceBookRedirect() {
  // The parameter may be missing, one string or a list, and wrapping then flattening treats them
  // alike: ['a', 'b'] becomes 'a,b' and 'a' stays 'a'. With no ids there is nothing to preselect,
  // so the plain price update opens.
  const ids = [useLocalSearchParams().product_ids ?? []].flat().join(',');
  return <Redirect href={ids ? productPriceBookHref(ids) : '/merchant/price-update'} />;
}

export const OrganizationsRedirect = () => <Redirect href="/merchant/institutions" />;
export const RolesTabRedirect = () => <Redirect href="/merchant/roles" />;

/**
 * Kept outside the component so that the header hook gets the same object on each render.
 */
const HEADER = { title: 'Create Product' };

/** To the form for a new product of the organisation's main catalog. */
export function MerchantAddProductRedirect() {
  const colors = useThemeColor();
  const router = useRouter();
  const { merchantId, loading } = useActiveMerchantId();
  useMerchantPageHeader(HEADER);
  useEffect(() => {
    // Until loading ends merchantId may not be settled, and a lookup made now could lead to the
    // wrong catalog.
    if (loading) return;
    let isCurrent = true;
    // The catch stands before the then, so a failed lookup turns into the catalogs address and
    // takes the same way out as a found one.
    resolveAddProductMasterHref(merchantId)
      .catch(() => '/merchant/catalogs' as const)
      .then((href) => {
        if (!isCurrent) return;
        // A plain string has no params to extend; an object keeps its own and gains the mark of
        // where it came from.
        router.replace(typeof href === 'string' ? href : { ...href, params: { ...href.params, from: FROM_MENU } });
      });
    return () => {
      isCurrent = false;
    };
  }, [merchantId, loading, router]);
  return (
    <View style={[styles.waiting, { backgroundColor: colors.backgroundSoft }]}>
      <ActivityIndicator size="large" color={colors.primary} accessibilityLabel="Loading" />
    </View>
  );
}

const styles = StyleSheet.create({ waiting: { flex: 1, alignItems: 'center', justifyContent: 'center' } });
