/*
 * Reads the sale and store ids from the route and hands them to the timeline screen, with the
 * selected outlet supplying whatever the route leaves out.
 */
import { useLocalSearchParams } from 'expo-router';
import { deviceDateTime } from '@/lib/dates/device-locale';
import { useAuthStore } from '@/stores/auth-store';
import { OrderTimelineScreen } from './OrderTimelineScreen';

/**
 * A parameter may be a string, an array or absent. Wrapping and flattening evens these out, and
 * the first value is trimmed, or becomes an empty string if there is none.
 */
const firstOf = (parameter: string | string[] | undefined) => [parameter].flat()[0]?.trim() ?? '';

/**
 * Renders nothing until both ids are known. The screen is keyed by saleId, so moving to another
 * sale mounts it afresh instead of carrying over an open sheet or a highlight.
 */
export function OrderTimelineRoute() {
  const parameters = useLocalSearchParams();
  const outlet = useAuthStore((state) => state.selectedStore);
  // The || lets a blank storeId fall back to the selected outlet, which ?? would not do.
  const [saleId, storeId] = [firstOf(parameters.saleId), firstOf(parameters.storeId) || outlet?.id];
  if (!saleId || !storeId) return null;
  const currencyCode = outlet?.currency_code || 'GHS';
  return (
    <OrderTimelineScreen
      key={saleId}
      storeId={storeId}
      saleId={saleId}
      currencyCode={currencyCode}
      formatDate={deviceDateTime}
    />
  );
}
