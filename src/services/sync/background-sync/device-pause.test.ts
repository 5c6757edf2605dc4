/*
 * Checks the pause and quarantine flags, which live in the module and so outlast a test; the first
 * test therefore ends with its pause cleared.
 */
import { expect, it } from 'vitest';
import {
  clearDeviceSyncPause,
  deviceSyncPauseReason,
  isPushQuarantined,
  noteDeviceSyncDenial,
  notePushQuarantine,
  shouldSkipAutomaticSync,
} from './device-pause';

it('keeps automatic sync of a refused device away until somebody acts', () => {
  expect(shouldSkipAutomaticSync('background')).toBe(false);
  noteDeviceSyncDenial('');
  expect(deviceSyncPauseReason()).toBe('device_unknown');
  expect(shouldSkipAutomaticSync('background')).toBe(true);
  expect(shouldSkipAutomaticSync('desktop-wake')).toBe(false);
  clearDeviceSyncPause();
  expect(shouldSkipAutomaticSync('background')).toBe(false);
});

it('takes the server’s last word on the quarantine', () => {
  notePushQuarantine(true);
  expect(isPushQuarantined()).toBe(true);
  // Only the boolean true means quarantine, so the text 'true' lifts it.
  notePushQuarantine('true');
  expect(isPushQuarantined()).toBe(false);
});
