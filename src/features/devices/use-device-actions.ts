import { useState } from 'react';
import { confirm, showError } from '@/components/overlays/alerts';
import { ApiError } from '@/lib/api/api-error';
import type { DeviceRecord } from '@/lib/devices/device-record';
import { merchantDeviceTitle } from '@/lib/devices/device-texts';
import { deviceService } from '@/services/access/devices';

const QUESTIONS = {
  pause: {
    title: 'Pause uploads?',
    message: 'This device can still sell and download, but its changes wait on the device until you release it.',
    confirmText: 'Pause uploads',
  },
  release: {
    title: 'Release uploads?',
    message: 'This device will send its waiting changes. Only release it if you have checked them.',
    confirmText: 'Release uploads',
  },
};

/** Each asks first, and has the list read again afterwards. */
export function useDeviceActions(storeId: string, reload: () => void) {
  const [busyId, setBusyId] = useState<string | null>(null);

  async function run(deviceId: string, action: () => Promise<unknown>): Promise<void> {
    setBusyId(deviceId);
    await action().then(reload, (error) =>
      showError('Action failed', error instanceof ApiError ? error.message : 'Unable to update this device.'),
    );
    setBusyId(null);
  }

  async function toggleBlocked(device: DeviceRecord): Promise<void> {
    const { deviceId } = device;
    const blocks = device.status !== 'blocked';
    const word = blocks ? 'Block' : 'Unblock';
    const message = blocks
      ? 'Once it is online it can no longer sell or sync. Sales that it has not sent yet stay on it until you unblock it.'
      : 'It can sell and sync again.';
    if (
      !(await confirm(`${word} ${merchantDeviceTitle(device)}?`, message, { confirmText: word, destructive: blocks }))
    )
      return;
    await run(deviceId, () => deviceService.updateStatus(storeId, deviceId, blocks ? 'blocked' : 'active'));
  }

  async function toggleUploads({ deviceId, pushQuarantinedAt }: DeviceRecord): Promise<void> {
    const pauses = !pushQuarantinedAt;
    const { title, message, confirmText } = QUESTIONS[pauses ? 'pause' : 'release'];
    if (!(await confirm(title, message, { confirmText }))) return;
    await run(deviceId, () => deviceService.setUploadsPaused(storeId, deviceId, pauses));
  }

  return { busyId, toggleBlocked, toggleUploads };
}
