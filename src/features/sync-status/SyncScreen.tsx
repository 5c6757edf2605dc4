/*
 * Puts the sync screen together from its cards: uploads first, then help, the device's data and
 * the session. The row for the detailed status and the one for a device code are passed into the
 * help card as children, so they follow its own rows.
 */
import { router } from 'expo-router';
import { FORM_SCREEN_DEFAULT_MAX_WIDTH } from '@/components/kit';
import { LinkItem } from '@/components/kit/Links';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { useAuthStore } from '@/stores/auth-store';
import { DeviceCodeItem } from './DeviceCodeItem';
import { DeviceDataCard } from './DeviceDataCard';
import { HelpCard } from './HelpCard';
import { SessionCard } from './SessionCard';
import { UploadsCard } from './UploadsCard';

export function SyncScreen() {
  // Undefined while no store is selected. The help and device cards are then left out, and the
  // uploads and session cards remain.
  const storeId = useAuthStore((state) => state.selectedStore?.id);
  const goBack = useSafeBackHandler();
  return (
    <ReportScreenLayout
      title="Sync"
      onBack={goBack}
      columnWidth={FORM_SCREEN_DEFAULT_MAX_WIDTH}
      bodyStyle={{ gap: 16 }}
    >
      <UploadsCard />
      {storeId ? (
        <HelpCard>
          <LinkItem
            icon="list-outline"
            title="Sync status"
            subtitle="Each waiting upload, recent activity and backups"
            onPress={() => router.push('/settings/sync-status')}
          />
          <DeviceCodeItem storeId={storeId} />
        </HelpCard>
      ) : null}
      {storeId ? <DeviceDataCard storeId={storeId} /> : null}
      <SessionCard />
    </ReportScreenLayout>
  );
}
