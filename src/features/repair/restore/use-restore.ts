import { useState } from 'react';
import { showAlert } from '@/components/overlays/alerts';
import { messageOr } from '@/lib/values/error-message';
import {
  DeviceDataUnreadableError,
  type RestoreOutcome,
  restoreDeviceFromServer,
  restoreThisDeviceFromServer,
} from '@/services/device/restore-from-server';
import { replaceRoute } from '@/stores/navigation';

export function useRestore() {
  const [step, setStep] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [isUnreadable, setIsUnreadable] = useState(false);

  /** Without an outlet, the whole device. */
  async function start(storeId: string | null, allowUnreadableData: boolean): Promise<void> {
    if (step) return;
    setError(null);
    setStep('Checking your access…');
    const options = { allowUnreadableData };
    const restoring = storeId
      ? restoreDeviceFromServer(storeId, setStep, options)
      : restoreThisDeviceFromServer(setStep, options);
    try {
      const outcome = await restoring;
      // The screens behind this one still show the old data, or an outlet that is no longer open.
      replaceRoute('/');
      showAlert('Device restored', describe(outcome));
    } catch (failure) {
      if (failure instanceof DeviceDataUnreadableError) setIsUnreadable(true);
      setError(messageOr(failure, 'Restore did not finish. Try again.'));
    }
    setStep(null);
  }

  return { step, error, isUnreadable, start };
}

function describe({ archives, incompleteBackup }: RestoreOutcome): string {
  const unsent = Math.max(0, ...archives.map(({ unsentChanges }) => unsentChanges));
  const lines = ['This device now has the server’s data.'];
  if (incompleteBackup) lines.push('Its own records could not be read, so only the last backup was saved for support.');
  else if (unsent === 0) lines.push('Nothing was waiting to upload.');
  else
    lines.push(`${unsent} unsent change(s) were saved for support, and are not in your books until support adds them.`);
  if (incompleteBackup || unsent > 0)
    lines.push(`Give support this reference: ${archives.map((one) => one.archiveId).join(', ')}`);
  return lines.join('\n\n');
}
