/*
 * Shows how much of the outlet is stored on this device and how well that storage is protected,
 * and offers two ways to make room. One combined reading supplies the counts, the size, the
 * warnings and the protection text. Each clean-up asks for confirmation, does its work and returns
 * a sentence for a toast, after which the card asks for a new reading. Both buttons share one
 * runner, so they are disabled together while a job is under way.
 */
import { StyleSheet, View } from 'react-native';
import { useLocalData } from '@/components/data/use-local-data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Banner, Button } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { confirm } from '@/components/overlays/alerts';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { countOf } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import {
  clearSyncedQueueNow,
  describeStoragePersistence,
  formatBytes,
  freeUpDeviceSpace,
  getDeviceStorageSnapshot,
  getDeviceStorageWarnings,
  getStoragePersistenceSnapshot,
} from '@/services/device/device-storage';
import { countOutletRows } from '@/services/device/device-storage/outlet-rows';
import { FactList } from './FactList';
import { SectionCard } from './SectionCard';

const TABLES = ['products', 'customers', 'transactions'];

async function readDevice(storeId: string) {
  // The three readings run side by side. If one fails the whole reading fails, so the card never
  // mixes fresh figures with missing ones.
  const [rows, storage, { state }] = await Promise.all([
    countOutletRows(storeId),
    getDeviceStorageSnapshot(),
    getStoragePersistenceSnapshot(),
  ]);
  // `isAtRisk` decides how the protection text appears: as a warning banner for "denied" and
  // "unsupported", as a quiet hint for other states.
  return {
    rows,
    size: formatBytes(storage.dbBytesApprox),
    warnings: getDeviceStorageWarnings(storage),
    protection: describeStoragePersistence(state),
    isAtRisk: state === 'denied' || state === 'unsupported',
  };
}

/**
 * Returns null when the question is declined and a sentence for the toast otherwise, even if
 * nothing was found to clear. Nothing is cleared before the answer.
 */
async function clearSentUploads(): Promise<string | null> {
  const question =
    'The server has them. This device keeps them for a week, in case the server loses its newest data and needs them again.';
  if (!(await confirm('Clear sent uploads?', question, { confirmText: 'Clear' }))) return null;
  const cleared = await clearSyncedQueueNow();
  return cleared > 0 ? `${countOf(cleared, 'sent upload')} cleared.` : 'There was nothing to clear.';
}

/**
 * Follows the same contract as `clearSentUploads`. The 180 days appear only in the question and
 * are not passed to `freeUpDeviceSpace`, so the wording has to be kept in step with the limit used
 * there.
 */
async function removeOldSales(): Promise<string | null> {
  const question =
    'Sales older than 180 days leave this device. The server keeps them, and unpaid sales and open orders stay here.';
  if (!(await confirm('Free up space?', question, { confirmText: 'Free up space' }))) return null;
  const { trimmedTransactions } = await freeUpDeviceSpace();
  return trimmedTransactions > 0
    ? `${countOf(trimmedTransactions, 'old sale')} removed from this device.`
    : 'This device holds no sales that old.';
}

/** What this device holds of the outlet, with or without a network, and whether it is safe there. */
export function DeviceDataCard({ storeId }: { storeId: string }) {
  // `device` is undefined until a reading arrives, and the facts then show "…". A count of zero
  // still shows as a number, because `??` replaces only null and undefined.
  const { data: device, retry } = useLocalData(`device-data:${storeId}`, TABLES, () => readDevice(storeId));
  const [isBusy, run] = useOneAtATime();
  // Wraps a clean-up in a button, so that both treat success, refusal and failure alike.
  const button = (title: string, clean: () => Promise<string | null>) => (
    <Button
      title={title}
      variant="outline"
      disabled={isBusy}
      onPress={() =>
        run(async () => {
          try {
            // A null from a declined question shows no toast, though the reading is still
            // repeated. If the clean-up throws, `retry` is skipped and the error toast tells what
            // happened.
            const done = await clean();
            if (done) showSuccessToast(done);
            retry();
          } catch (error) {
            showErrorToast(messageOr(error, 'This device could not be cleaned up. Try again.'));
          }
        })
      }
    />
  );
  return (
    <SectionCard title="On this device">
      <FactList
        facts={[
          ['Products', device?.rows.products ?? '…'],
          ['Customers', device?.rows.customers ?? '…'],
          ['Sales', device?.rows.sales ?? '…'],
          ['Size', device?.size ?? '…'],
        ]}
      />
      {device?.isAtRisk ? <Banner tone="warning">{device.protection}</Banner> : null}
      {device && !device.isAtRisk ? <Hint>{device.protection}</Hint> : null}
      {device?.warnings.map((warning) => (
        <Hint key={warning}>{warning}</Hint>
      ))}
      <View style={styles.actions}>
        {button('Free up space', removeOldSales)}
        {button('Clear sent uploads', clearSentUploads)}
      </View>
    </SectionCard>
  );
}

const styles = StyleSheet.create({ actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } });
