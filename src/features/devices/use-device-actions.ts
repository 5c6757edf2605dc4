/*
 * Gives a device list its actions: block or unblock, pause or release uploads, and hand out a
 * code. Each action asks for confirmation and ends there if refused; otherwise it goes through
 * run, which marks the device as busy, calls the service, and then either reloads the list or
 * shows an error.
 */
import { useState } from 'react';
import { confirm, showError, showInfo } from '@/components/overlays/alerts';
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
export function useDeviceActions(storeId: string, outletName: string, reload: () => void) {
  // Holds one device id at a time, for the list to show which row is at work.
  const [busyId, setBusyId] = useState<string | null>(null);

  // reload runs only when the action succeeds. The error handler is the second argument of then,
  // so it catches a failure of the action but not one thrown by reload. An ApiError shows its own
  // message, anything else a general one.
  async function run(deviceId: string, action: () => Promise<unknown>): Promise<void> {
    setBusyId(deviceId);
    await action().then(reload, (error) =>
      showError('Action failed', error instanceof ApiError ? error.message : 'Unable to update this device.'),
    );
    setBusyId(null);
  }

  async function toggleBlocked(device: DeviceRecord): Promise<void> {
    const { deviceId } = device;
    // Whatever is not 'blocked' counts as open to blocking. From 'active' the word is Block, the
    // question is marked destructive and 'blocked' is sent; from 'blocked' it is Unblock and
    // 'active' is sent.
    const blocks = device.status !== 'blocked';
    const word = blocks ? 'Block' : 'Unblock';
    const message = blocks
      ? `Once it is online it can no longer sell or sync at ${outletName}. Sales that it has not sent yet stay on it until you unblock it. Other outlets block it for themselves.`
      : `It can sell and sync at ${outletName} again. Sales that it has not sent yet come in then.`;
    if (
      !(await confirm(`${word} ${merchantDeviceTitle(device)}?`, message, { confirmText: word, destructive: blocks }))
    )
      return;
    await run(deviceId, () => deviceService.updateStatus(storeId, deviceId, blocks ? 'blocked' : 'active'));
  }

  async function toggleUploads({ deviceId, pushQuarantinedAt }: DeviceRecord): Promise<void> {
    // A set pushQuarantinedAt means that uploads are paused already, so the same press then asks
    // to release them and sends false.
    const pauses = !pushQuarantinedAt;
    const { title, message, confirmText } = QUESTIONS[pauses ? 'pause' : 'release'];
    if (!(await confirm(title, message, { confirmText }))) return;
    await run(deviceId, () => deviceService.setUploadsPaused(storeId, deviceId, pauses));
  }

  /** For a device that was cleared or replaced, and counts as a new one since. */
  async function giveCode(device: DeviceRecord): Promise<void> {
    const title = merchantDeviceTitle(device);
    if (
      !(await confirm(
        `Was ${title} cleared or replaced?`,
        'With a code, another device takes its place and brings back the sales that it had not sent. Do not use one for a device that still works.',
        { confirmText: 'Get a code' },
      ))
    )
      return;
    // Fetching and showing the code are one action, so a failed request ends in run's error
    // message and no code is shown.
    await run(device.deviceId, async () => {
      const code = await deviceService.generateReclaimCode(storeId, device.deviceId);
      showInfo(code, 'Type it on the other device: Sync, “Enter a device code”. It works once, within 24 hours.');
    });
  }

  return { busyId, toggleBlocked, toggleUploads, giveCode };
}
