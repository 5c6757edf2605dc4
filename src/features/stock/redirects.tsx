/*
 * Each component here shows nothing itself and only forwards to another stock route; the reports
 * one takes a productId along, so that the movements open for that product.
 */
import { Redirect } from 'expo-router';
import { useRouteText } from '@/components/stock/use-route-text';
import { forProduct, MOVEMENTS_ROUTE, RECEIVE_ROUTE, STOCK_ROUTE } from '@/lib/stock/inventory-paths';

export const StockloomPlacesIndex = () => <Redirect href={STOCK_ROUTE} />;

export const ReceiveAliasScreen = () => <Redirect href={RECEIVE_ROUTE} />;

export function LegacyInventoryReportsRedirect() {
  const productId = useRouteText('productId');
  return <Redirect href={productId ? forProduct(MOVEMENTS_ROUTE, productId) : MOVEMENTS_ROUTE} />;
}
