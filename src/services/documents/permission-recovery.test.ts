/*
 * Tests when a permission is asked for and when the person is pointed to the settings instead. The
 * outcome is read from the returned boolean, the number of requests made and the notices left in
 * the shared store.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { PermissionStatus } from '@/platform/camera/image-picker';
import { useNoticeStore } from '@/stores/notices';
import {
  ensurePermissionWithRecovery,
  PERMISSION_COPY,
  showAndroidPermissionRecoveryIfBlocked,
} from './permission-recovery';

const asks = { granted: false, status: 'denied', canAskAgain: true };
const blocked = { ...asks, canAskAgain: false };
/**
 * Partial access has granted false, yet the cases below expect it to count as given.
 */
const limited = { ...asks, status: 'limited' };
const notices = () => useNoticeStore.getState().notices;

// The store is shared by the tests, so notices left by one would spoil the count in the next.
beforeEach(() => useNoticeStore.setState({ notices: [] }));

describe('asking for a permission', () => {
  // Each case gives the status before asking, the answer if asked, and what should follow. In the
  // first two the answer contradicts the expected result, so a needless request would show.
  it.each<[string, PermissionStatus, PermissionStatus, { granted: boolean; asked: number; prompts: number }]>([
    ['held in part', limited, blocked, { granted: true, asked: 0, prompts: 0 }],
    ['blocked for good', blocked, limited, { granted: false, asked: 0, prompts: 1 }],
    ['refused now', asks, asks, { granted: false, asked: 1, prompts: 0 }],
    ['refused for good now', asks, blocked, { granted: false, asked: 1, prompts: 1 }],
    ['given now', asks, limited, { granted: true, asked: 1, prompts: 0 }],
  ])('%s', async (_case, before, answer, { granted, asked, prompts }) => {
    const request = vi.fn(async () => answer);
    expect(await ensurePermissionWithRecovery(async () => before, request, PERMISSION_COPY.camera)).toBe(granted);
    expect(request).toHaveBeenCalledTimes(asked);
    expect(notices()).toHaveLength(prompts);
  });
});

it('explains a blocked Android permission, and can be closed without a choice', () => {
  const { bluetooth } = PERMISSION_COPY;
  // A plain refusal can be asked about again, so it must leave no notice; the single notice
  // expected below comes from the second call.
  expect(showAndroidPermissionRecoveryIfBlocked({ scan: 'denied', connect: 'granted' }, bluetooth)).toBe(false);
  // One permission blocked for good is enough, even with the other granted.
  expect(showAndroidPermissionRecoveryIfBlocked({ scan: 'never_ask_again', connect: 'granted' }, bluetooth)).toBe(true);
  expect(notices()).toMatchObject([
    { title: bluetooth.title, buttons: [{ text: 'Not now' }, { text: 'Open Settings' }] },
  ]);
  expect(notices()[0]?.message).toBe(`${bluetooth.message}\n\n${bluetooth.settingsHint}`);
  expect(notices()[0]?.onDismiss).toBeDefined();
});
