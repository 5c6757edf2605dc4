/*
 * Lists the waiting uploads and carries out what a row's buttons ask for. A retry starts at once
 * and is followed by a sync, while dropping and discarding need a confirmation and end without
 * one. `busyId` is shared by the rows, so one action in progress disables the buttons of them all.
 */
import { Hint } from '@/components/kit/Words';
import { confirm } from '@/components/overlays/alerts';
import { type OutboundStatusItem, type OwnerSyncStatusSnapshot, syncService } from '@/services/sync/outbox';
import { discardUploadConfirmBody } from '@/services/sync/outbox/wording/upload-copy';
import { SectionCard } from '../SectionCard';
import { useRowAction } from '../use-row-action';
import { FewAtFirst } from './FewAtFirst';
import { OutboundRow, type UploadAction } from './rows';

export function OutboundCard({ status, canManageQueue }: { status: OwnerSyncStatusSnapshot; canManageQueue: boolean }) {
  const { busyId, act } = useRowAction();

  async function run(action: UploadAction, item: OutboundStatusItem) {
    const { id } = item;
    if (action === 'retry') return act(id, () => syncService.retryOutboundUpload(id), { thenSync: true });
    // Picks the words and the service call together, so that the question matches what will be
    // done: "Drop" gives "Drop this upload?". `giveUp` is only referenced here and runs after the
    // confirmation.
    const [verb, body, giveUp] =
      action === 'drop'
        ? [
            'Drop',
            'This phone stops trying to remove the customer. They stay online.',
            syncService.dropLocalCustomerRemoval,
          ]
        : ['Discard', discardUploadConfirmBody(item), syncService.discardOutboundUpload];
    if (await confirm(`${verb} this upload?`, body, { confirmText: verb, destructive: true })) {
      await act(id, () => giveUp(id));
    }
  }

  // Stays below the hook, which has to run on every render.
  if (status.outbound.length === 0) return null;
  return (
    <SectionCard title="Waiting uploads">
      <FewAtFirst
        rows={status.outbound}
        renderRow={(item) => (
          <OutboundRow
            key={item.id}
            item={item}
            canManageQueue={canManageQueue}
            isBusy={busyId !== null}
            onAction={run}
          />
        )}
      />
      {status.outboundTruncated ? <Hint>There are more. They show here once these have gone.</Hint> : null}
    </SectionCard>
  );
}
