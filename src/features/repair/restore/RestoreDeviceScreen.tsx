import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { Banner, Button, Card, EmptyState, FilterChip, Sheet } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { Hint, Label } from '@/components/kit/Words';
import { SettingsPage } from '@/components/settings/SettingsPage';
import { useSyncQueueIndicator } from '@/components/status/use-sync-queue-indicator';
import { type Outlet, outletName } from '@/services/device/replace-data';
import { listServerResetOutlets } from '@/services/device/restore-from-server';
import { useAuthStore } from '@/stores/auth-store';
import { openQuickFixAssistant } from '@/stores/quick-fix-store';
import { ProgressLine } from '../ProgressLine';
import { useRestore } from './use-restore';

export function RestoreDeviceScreen() {
  const userId = useAuthStore((state) => state.user?.id);
  const outlets = useServerData(`restorable:${userId}`, listServerResetOutlets);
  return (
    <SettingsPage title="Restore from server">
      <Loaded from={outlets} what="your outlets">
        {(list) =>
          list.length > 0 ? (
            <RestoreForm outlets={list} />
          ) : (
            <EmptyState icon="lock-closed-outline" title="Ask an owner or manager to restore this device." />
          )
        }
      </Loaded>
    </SettingsPage>
  );
}

function RestoreForm({ outlets }: { outlets: readonly Outlet[] }) {
  const openId = useAuthStore((state) => state.currentStoreId);
  const [storeId, setStoreId] = useState(outlets.find(({ id }) => id === openId)?.id ?? null);
  const [isAgreed, setIsAgreed] = useState(false);
  const [allowsUnreadable, setAllowsUnreadable] = useState(false);
  const { step, error, isUnreadable, start } = useRestore();
  const { pending, processing, failed } = useSyncQueueIndicator().summary;
  const unsent = pending + processing + failed;
  return (
    <>
      <Card style={styles.card}>
        <Label role="heading" aria-level={2} variant="lg">
          Start this device afresh
        </Label>
        <Hint variant="md">
          For a device whose data can no longer be trusted. Everything saved on it is replaced with the server’s copy,
          and open and parked sales are removed. Nothing is cleared before the server has a copy of the unsent work.
        </Hint>
        <Label>What to download</Label>
        <View style={styles.chips}>
          {outlets.map((outlet) => (
            <FilterChip
              key={outlet.id}
              label={outletName(outlet)}
              selected={storeId === outlet.id}
              onPress={() => setStoreId(outlet.id)}
            />
          ))}
          <FilterChip label="All my outlets" selected={storeId === null} onPress={() => setStoreId(null)} />
        </View>
      </Card>
      {unsent > 0 ? (
        <>
          <Banner tone="warning" title={`${unsent} ${unsent === 1 ? 'change has' : 'changes have'} not been uploaded`}>
            What cannot be sent now is saved for support, and does not come back to this device. A repair keeps it.
          </Banner>
          {openId ? (
            <Button title="Repair instead" variant="secondary" onPress={() => openQuickFixAssistant('repair_device')} />
          ) : null}
        </>
      ) : null}
      {error ? <Banner tone="danger">{error}</Banner> : null}
      {isUnreadable ? (
        <CheckRow
          label="Go on with the last backup only"
          hint="Sales made since that backup and not uploaded are lost."
          checked={allowsUnreadable}
          onChange={setAllowsUnreadable}
        />
      ) : null}
      <CheckRow label="I understand that this device’s data is replaced" checked={isAgreed} onChange={setIsAgreed} />
      <Button
        title="Restore from server"
        variant="danger"
        disabled={!isAgreed}
        loading={step !== null}
        onPress={() => void start(storeId, allowsUnreadable)}
      />
      <Sheet visible={step !== null} title="Restoring this device" onClose={() => {}}>
        <ProgressLine text={step ?? ''} />
        <Hint>Keep the app open until this is done.</Hint>
      </Sheet>
    </>
  );
}

const styles = StyleSheet.create({ card: { gap: 12 }, chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } });
