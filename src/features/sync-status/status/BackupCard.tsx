/*
 * Offers to save pending uploads to a file and to bring them back from one. A press asks the
 * action's question, marks the action as running and then calls its `run`, which tells the outcome
 * in an alert. Restoring also syncs before it reports success.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { syncNow } from '@/services/sync/background-sync/sync-now';
import {
  exportAndShareRescuePack,
  NO_FILE_SELECTED,
  pickAndImportRescuePack,
} from '@/services/sync/emergency-rescue-service/pack-file';
import { SectionCard } from '../SectionCard';

/**
 * The title is the button's key and the mark of the running action as well as its text, so it must
 * be unique. `backUp` and `restore` can be named here because function declarations are hoisted.
 */
const ACTIONS = [
  {
    title: 'Backup pending uploads',
    question:
      'Creates a backup of uploads that have not reached the cloud yet (waiting, sending, or failed). Keep the file somewhere safe before uninstalling. This is not a full database backup.',
    confirmText: 'Backup',
    run: backUp,
  },
  {
    title: 'Restore backup',
    question:
      'Brings back pending uploads from a backup file into this same store, then Sync now runs. Does not replace your whole database.',
    confirmText: 'Choose file',
    run: restore,
  },
];

export function BackupCard() {
  // Title of the running action, or null. While it is set, both buttons are disabled.
  const [running, setRunning] = useState<string | null>(null);
  async function start({ title, question, confirmText, run }: (typeof ACTIONS)[number]) {
    if (!(await confirm(`${title}?`, question, { confirmText }))) return;
    setRunning(title);
    // Cleared on failure as well, or both buttons would stay disabled.
    await run().finally(() => setRunning(null));
  }
  return (
    <SectionCard title="Backup file">
      <Hint>Takes what has not been uploaded to another device, or through a reinstall.</Hint>
      <View style={styles.actions}>
        {ACTIONS.map((action) => (
          <Button
            key={action.title}
            title={action.title}
            variant="secondary"
            loading={running === action.title}
            disabled={running !== null}
            onPress={() => void start(action)}
            style={styles.action}
          />
        ))}
      </View>
    </SectionCard>
  );
}

async function backUp(): Promise<void> {
  const result = await exportAndShareRescuePack();
  if (!result.ok) return showAlert('Could not back up', result.error);
  if (result.empty) {
    return showAlert('Nothing to back up', 'There are no waiting, sending, or failed uploads on this device.');
  }
  const count = result.pack.counts.queue;
  showAlert('Backup ready', `Backed up ${count} upload(s). Keep the file until Sync succeeds on the new install.`);
}

async function restore(): Promise<void> {
  const { ok, error, queueInserted, queueSkipped } = await pickAndImportRescuePack();
  // Comes before the `ok` check so that choosing no file ends quietly instead of as a failed
  // restore.
  if (error === NO_FILE_SELECTED) return;
  if (!ok) return showAlert('Restore failed', error ?? 'Could not restore backup.');
  await syncNow();
  // With 5 inserted and 2 skipped the alert reads "Inserted 5 upload(s), skipped 2 already
  // present."; with none skipped that part is left out.
  const skipped = queueSkipped > 0 ? `, skipped ${queueSkipped} already present` : '';
  showAlert('Backup restored', `Inserted ${queueInserted} upload(s)${skipped}. Sync has been started.`);
}

const styles = StyleSheet.create({
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  action: { flexGrow: 1 },
});
