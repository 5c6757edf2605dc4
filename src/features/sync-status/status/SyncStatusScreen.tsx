/*
 * Builds the sync status page around one snapshot of the outbox. `useOutboxData` gets the reader,
 * `Loaded` hands the snapshot to the cards, and the same object is what "Share with support" turns
 * into text, so support gets the snapshot on screen and not a newer reading. Without `canView` the
 * page holds only a request to select an outlet. The backup card depends on `canManageStorage`,
 * and `canManageQueue` is passed down to the upload rows.
 */
import { Loaded } from '@/components/data';
import { useOutboxData } from '@/components/data/use-outbox-data';
import { EmptyState } from '@/components/kit';
import { LinkItem } from '@/components/kit/Links';
import { Hint } from '@/components/kit/Words';
import { showErrorToast } from '@/components/overlays/toast';
import { SettingsPage } from '@/components/settings/SettingsPage';
import { collectSupportEnvironment, formatSupportEnvironmentLines } from '@/lib/diagnostics/support-environment';
import { shareText } from '@/platform/files/share-text';
import { type OwnerSyncStatusSnapshot, syncService } from '@/services/sync/outbox';
import { useAuthStore } from '@/stores/auth-store';
import { getPendingPullUserMessage, useSyncAttentionStore } from '@/stores/sync-attention-store';
import { HelpCard } from '../HelpCard';
import { SectionCard } from '../SectionCard';
import { UploadsCard } from '../UploadsCard';
import { useSyncAccess } from '../use-sync-access';
import { BackupCard } from './BackupCard';
import { DownloadsCard } from './DownloadsCard';
import { FewAtFirst } from './FewAtFirst';
import { OutboundCard } from './OutboundCard';
import { ActivityRow } from './rows';

/** Every waiting upload and every recent cycle, for whoever has to find out what is wrong. */
export function SyncStatusScreen() {
  const { canView, canManageQueue, canManageStorage, storeId } = useSyncAccess();
  // The store id is part of the key, so a change of outlet asks for a different entry; without
  // access the key is null.
  const status = useOutboxData(canView ? `sync-status:${storeId}` : null, readStatus);
  return (
    <SettingsPage title="Sync status" showsSync>
      {canView ? (
        <>
          <UploadsCard listsChanges={false} />
          <Loaded from={status} what="the sync status">
            {(data) => (
              <>
                <OutboundCard status={data} canManageQueue={canManageQueue} />
                <DownloadsCard pull={data.pull} />
                <HelpCard>
                  <LinkItem
                    icon="share-outline"
                    title="Share with support"
                    subtitle="Sends what this screen shows, as text"
                    onPress={() => share(data).catch(() => showErrorToast('Could not share the sync status.'))}
                  />
                </HelpCard>
                {canManageStorage ? <BackupCard /> : null}
                <SectionCard title="Recent activity">
                  {data.activity.length > 0 ? (
                    <FewAtFirst rows={data.activity} renderRow={(item) => <ActivityRow key={item.id} item={item} />} />
                  ) : (
                    <Hint>No sync has run on this device yet.</Hint>
                  )}
                </SectionCard>
              </>
            )}
          </Loaded>
        </>
      ) : (
        <EmptyState icon="storefront-outline" title="Select an outlet first." />
      )}
    </SettingsPage>
  );
}

function readStatus(): Promise<OwnerSyncStatusSnapshot> {
  // Read with `getState()` because this runs outside rendering, where hooks can't be called. The
  // values are those at the moment of the read; a later change in the store doesn't reach a
  // snapshot already asked for.
  const { hasPendingPull, reason, upgradeMessage } = useSyncAttentionStore.getState();
  return syncService.getOwnerSyncStatusSnapshot({
    hasPendingPullSignal: hasPendingPull,
    pendingPullReason: reason,
    pendingPullMessage: getPendingPullUserMessage(reason, upgradeMessage),
  });
}

async function share(status: OwnerSyncStatusSnapshot): Promise<void> {
  // May be missing, hence the optional chaining: id and name are then undefined, and the text is
  // still built.
  const outlet = useAuthStore.getState().selectedStore;
  // A failure here or in sharing rejects the promise, and the caller's `catch` turns it into a
  // toast.
  const environmentLines = formatSupportEnvironmentLines(await collectSupportEnvironment());
  const context = { storeId: outlet?.id, storeName: outlet?.name, environmentLines };
  await shareText({ title: 'Vesk POS sync status', text: syncService.buildOwnerSyncShareText(status, context) });
}
