/*
 * Checks which status wins when several facts compete. Each case lays a few facts over a calm
 * workspace, so that only those named can explain the result.
 */
import { expect, it } from 'vitest';
import { listSetupTasks } from './setup-tasks';
import { resolveWorkspaceStatus, type WorkspaceFacts } from './status';

const summary = { pending: 0, processing: 0, failed: 0, needsReview: 0 };
const CALM: WorkspaceFacts = {
  isOnline: true,
  isSyncing: false,
  summary,
  pendingPull: null,
  hiddenAnomaly: null,
  stockAlerts: 0,
  unreadMessages: 0,
  unreadNotifications: 0,
  primaryTask: null,
};
/**
 * Taken from the real list, so the link expected below is that of the verification task, its first
 * entry.
 */
const [primaryTask = null] = listSetupTasks({
  needsVerification: true,
  outlet: { logo_url: null, banner_image_url: null },
});
const pull = (reason: string, needsDeviceUpdate = false) => ({ reason, needsDeviceUpdate, message: 'Tap here.' });

// The first three cases fix the precedence: syncing beats offline, offline beats any issue, and an
// update beats the tasks. With several issues the link is that of the first, so stock alerts
// beside sync lead to the inventory.
it.each<[Partial<WorkspaceFacts>, kind: string, detail: string, href: string | null]>([
  [{ isSyncing: true, isOnline: false }, 'syncing', 'Syncing', null],
  [{ isOnline: false, primaryTask, stockAlerts: 1 }, 'offline', 'Cash sales still work', null],
  [{ pendingPull: pull('schema_drift', true), primaryTask }, 'update', 'Tap here.', null],
  [{ pendingPull: pull('offline') }, 'healthy', 'Connected', null],
  [{ summary: { ...summary, pending: 2, failed: 1 } }, 'sync', '1 change is still uploading Open Sync', '/sync'],
  [{ hiddenAnomaly: { hasUploadErrors: false } }, 'sync', 'still catching up', '/sync'],
  [{ stockAlerts: 3, unreadMessages: 1 }, 'alerts', 'stock alerts & messages need', '/(tabs)/notifications'],
  [{ primaryTask, pendingPull: pull('sync_failed') }, 'multiple', 'setup tasks, sync.', '/merchant/profile'],
  [{ stockAlerts: 1, pendingPull: pull('sync_failed') }, 'multiple', 'alerts, sync.', '/(tabs)/inventory'],
])('%j is "%s"', (facts, kind, detail, actionHref) => {
  // The label and the list of issues are not compared.
  expect(resolveWorkspaceStatus({ ...CALM, ...facts })).toMatchObject({
    kind,
    actionHref,
    detailMessage: expect.stringContaining(detail),
  });
});
