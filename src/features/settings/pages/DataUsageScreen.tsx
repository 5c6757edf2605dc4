import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useLocalData } from '@/components/data';
import { Button, Card, FilterChip } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { Hint, Label } from '@/components/kit/Words';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast } from '@/components/overlays/toast';
import { SettingsPage } from '@/components/settings/SettingsPage';
import { APP_VERSION } from '@/constants/version';
import {
  clearNetworkUsageStats,
  formatNetworkUsageShareText,
  getNetworkUsageForRange,
  type NetworkUsageSummary,
  type NetworkUsageTotals,
} from '@/lib/network/network-usage';
import { shareText } from '@/platform/files/share-text';
import { formatBytes } from '@/services/device/device-storage/snapshot';
import { useAuthStore } from '@/stores/auth-store';
import { presetRange, USAGE_PRESETS } from './usage-range';

const bytesOf = (totals: NetworkUsageTotals, kind: 'http' | 'sync' | 'other') =>
  formatBytes(totals[`${kind}UploadBytes`] + totals[`${kind}DownloadBytes`]);

function share(usage: NetworkUsageSummary): void {
  const storeName = useAuthStore.getState().selectedStore?.name;
  const text = formatNetworkUsageShareText(usage, { storeName, appVersion: APP_VERSION });
  shareText({ title: 'Vesk POS data usage', text }).catch(() => showErrorToast('Could not share the figures.'));
}

export function DataUsageScreen() {
  const [preset, setPreset] = useState('7d');
  const { from, to } = presetRange(preset);
  const usage = useLocalData(`usage:${from}:${to}`, [], () => getNetworkUsageForRange(from, to));
  const clear = async () => {
    const options = { confirmText: 'Clear', destructive: true };
    if (!(await confirm('Clear the figures?', 'Counting starts again from nothing.', options))) return;
    await clearNetworkUsageStats();
    usage.retry();
  };
  return (
    <SettingsPage title="Data usage">
      <View style={styles.line}>
        {USAGE_PRESETS.map(({ id, label }) => (
          <FilterChip key={id} label={label} selected={id === preset} onPress={() => setPreset(id)} />
        ))}
      </View>
      <Loaded from={usage} what="the figures">
        {(summary) => (
          <>
            <Usage {...summary} />
            <View style={styles.line}>
              <Button title="Share" variant="secondary" onPress={() => share(summary)} />
              <Button title="Clear figures" variant="ghost" onPress={clear} />
            </View>
          </>
        )}
      </Loaded>
    </SettingsPage>
  );
}

function Usage({ totals, days }: NetworkUsageSummary) {
  return (
    <>
      <Card>
        <Label variant="xl" weight="bold">
          {bytesOf(totals, 'http')}
        </Label>
        <Hint>An estimate of what this device exchanged with the server, without pictures and updates.</Hint>
        <LinkRow icon="arrow-down" label="Received" figure={formatBytes(totals.httpDownloadBytes)} />
        <LinkRow icon="arrow-up" label="Sent" figure={formatBytes(totals.httpUploadBytes)} />
        <LinkRow icon="sync-outline" label="Of that, for sync" figure={bytesOf(totals, 'sync')} />
      </Card>
      {days.length > 1 ? (
        <Card>
          {days.map((day) => (
            <LinkRow key={day.day} label={day.day} figure={bytesOf(day, 'http')} />
          ))}
        </Card>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({ line: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } });
