import { useLocalSearchParams } from 'expo-router';
import { useAuthStore } from '@/stores/auth-store';
import { OrderTimelineScreen } from './OrderTimelineScreen';

const DATE_AND_TIME = new Intl.DateTimeFormat(undefined, {
  year: 'numeric',
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

function formatDate(instant: string): string {
  const time = Date.parse(instant);
  return Number.isNaN(time) ? instant.slice(0, 16) : DATE_AND_TIME.format(time);
}

const firstOf = (parameter: string | string[] | undefined) => [parameter].flat()[0]?.trim() ?? '';

export function OrderTimelineRoute() {
  const parameters = useLocalSearchParams();
  const outlet = useAuthStore((state) => state.selectedStore);
  const [saleId, storeId] = [firstOf(parameters.saleId), firstOf(parameters.storeId) || outlet?.id];
  if (!saleId || !storeId) return null;
  const currencyCode = outlet?.currency_code || 'GHS';
  return (
    <OrderTimelineScreen
      key={saleId}
      storeId={storeId}
      saleId={saleId}
      currencyCode={currencyCode}
      formatDate={formatDate}
    />
  );
}
