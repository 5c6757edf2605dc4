import { FormScreenLayout } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useAuthStore } from '@/stores/auth-store';
import { DeviceDataCard } from './DeviceDataCard';
import { SessionCard } from './SessionCard';
import { UploadsCard } from './UploadsCard';

export function SyncScreen() {
  const storeId = useAuthStore((state) => state.selectedStore?.id);
  const goBack = useSafeBackHandler();
  return (
    <FormScreenLayout title="Sync" onBack={goBack} contentStyle={{ gap: 16 }}>
      <UploadsCard />
      {storeId ? <DeviceDataCard storeId={storeId} /> : null}
      <SessionCard />
    </FormScreenLayout>
  );
}
