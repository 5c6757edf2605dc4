/*
 * Builds a settings page for the device in hand out of two groups of rows. The fixed tables hold
 * only an icon, words and an address; the screen drops the places whose address useScreenExists
 * does not confirm, turns the rest into SupportRow props that push that address, and hands them to
 * Group. Sync now is the one row that runs work here instead of opening a page, so it alone
 * carries a busy state.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import type { IconName } from '@/components/base/Icon';
import { Card, FORM_SCREEN_SETTINGS_MAX_WIDTH } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { showSyncAnswer } from '@/components/status/show-sync-answer';
import { APP_VERSION } from '@/constants/version';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { isNative } from '@/platform/app/runtime';
import { syncNow } from '@/services/sync/background-sync/sync-now';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { SupportRow, type SupportRowProps } from './SupportRow';

/**
 * Read by position: the address must stay fourth, because the filter in rowsOf skips the first
 * three entries.
 */
type Place = [icon: IconName, title: string, description: string, href: string];

// biome-ignore format: a table
const DATA: readonly Place[] = [
  ['cloud-upload-outline', 'Sync status', 'What waits to be uploaded, and why', '/settings/sync-status'],
  ['git-compare-outline', 'Needs review', 'Changes that the server did not take', '/settings/sync-review'],
  ['flag-outline', 'Review', 'Everything that needs you at this outlet', '/settings/attention'],
  ['cellular-outline', 'Data usage', 'How much this device has sent and received', '/settings/data-usage'],
  ['pulse-outline', 'Simple diagnostics', 'A snapshot of this device, and its logs for support', '/settings/diagnostics'],
  ['cloud-download-outline', 'Restore from server', 'Load this device’s data anew', '/settings/restore-device'],
];

// biome-ignore format: a table
const EQUIPMENT: readonly Place[] = [
  ['print-outline', 'Printers', 'Connect and test a receipt printer', '/printer-settings'],
  ['phone-portrait-outline', 'Devices', 'Block a lost phone, or pause its uploads', '/merchant/devices'],
  ['id-card-outline', 'Photo ID', 'The document that shows who you are', '/settings/identity'],
];
/**
 * Kept apart from EQUIPMENT because it joins that group only where isNative() is false.
 */
const KEYBOARD: Place = [
  'keypad-outline',
  'Keyboard Shortcuts',
  'Sell without the mouse',
  '/settings/keyboard-shortcuts',
];

/** The Control Centre's settings of the device in hand. */
export function DeviceSupportScreen() {
  const screenExists = useScreenExists();
  // Without an open outlet the id is null and the sync row is left out, while the rows of DATA
  // stay.
  const hasOutlet = useAuthStore(openStoreIdOf) !== null;
  const [isSyncing, setIsSyncing] = useState(false);

  // Keeps the order of the table. Of six places with one unconfirmed address, five rows come out
  // and no gap is left.
  const rowsOf = (places: readonly Place[]): SupportRowProps[] =>
    places
      .filter(([, , , href]) => screenExists(href))
      .map(([icon, title, description, href]) => ({ icon, title, description, onPress: () => router.push(href) }));
  const syncRow: SupportRowProps = {
    icon: 'sync-outline',
    title: 'Sync now',
    description: 'Upload what waits and fetch what is new',
    busy: isSyncing,
    onPress: async () => {
      // Set before the wait, so that SupportRow disables itself and shows its spinner while
      // syncNow runs; a second press cannot start another run from this row.
      setIsSyncing(true);
      showSyncAnswer(await syncNow());
      setIsSyncing(false);
    },
  };

  return (
    <ReportScreenLayout
      title="Settings"
      subtitle={`This device · version ${APP_VERSION}`}
      onBack={useSafeBackHandler(CONTROL_CENTRE_HOME_HREF)}
      columnWidth={FORM_SCREEN_SETTINGS_MAX_WIDTH}
      bodyStyle={styles.groups}
    >
      <Group title="Data on this device" rows={[...(hasOutlet ? [syncRow] : []), ...rowsOf(DATA)]} />
      <Group title="Equipment and account" rows={rowsOf(isNative() ? EQUIPMENT : [...EQUIPMENT, KEYBOARD])} />
    </ReportScreenLayout>
  );
}

/**
 * The title is also the React key, so two rows of one group must not share it. Of three rows, the
 * one at index 2 gets last and draws no line.
 */
function Group({ title, rows }: { title: string; rows: readonly SupportRowProps[] }) {
  return (
    <View style={styles.group}>
      <SectionHeading>{title}</SectionHeading>
      <Card padded={false} style={styles.card}>
        {rows.map((row, index) => (
          <SupportRow key={row.title} {...row} last={index === rows.length - 1} />
        ))}
      </Card>
    </View>
  );
}

/**
 * The card clips its rows, so a pressed row's highlight cannot paint past the card's edge.
 */
const styles = StyleSheet.create({
  groups: { gap: 24 },
  group: { gap: 8 },
  card: { overflow: 'hidden' },
});
