/*
 * Checks the rule that picks a mode, then the store that keeps it per user and outlet. The store's
 * actions write through to one shared record on the device, so each case ends by resetting the
 * memory and removing that record.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { resolveOutletWorkspaceMode, type WorkspaceMode } from '@/lib/session/workspace-mode';
import { keyValueStore } from '@/platform/storage/key-value';
import { readWorkspaceMode, resetWorkspaceMode, useWorkspaceModeStore } from './workspace-mode-store';

const KEY = 'pos-workspace-mode-v1';
const { hydrate, enterField, leaveField } = useWorkspaceModeStore.getState();

afterEach(async () => {
  resetWorkspaceMode();
  await keyValueStore.removeItem(KEY);
  vi.restoreAllMocks();
});

it.each<[string | null, WorkspaceMode, boolean | null, WorkspaceMode]>([
  ['agent', 'till', null, 'field'],
  ['agent', 'field', false, 'till'],
  ['cashier', 'field', true, 'till'],
  [' ', 'field', null, 'till'],
  [null, 'field', null, 'field'],
  [null, 'till', true, 'till'],
])(
  'puts role "%s" with mode %s, field entry %s, to the %s',
  (memberRole, workspaceMode, canEnterFieldWorkspace, mode) => {
    expect(resolveOutletWorkspaceMode({ memberRole, workspaceMode, canEnterFieldWorkspace })).toBe(mode);
  },
);

it('remembers who works on the road at which outlet, and keeps nothing of those at the till', async () => {
  // Both calls rewrite the same map at once; unless they took turns, one outlet's entry would be
  // lost.
  await Promise.all([enterField('rep', 'makola'), enterField('rep', 'osu')]);
  resetWorkspaceMode();
  expect(await hydrate('rep', 'makola')).toBe('field');
  expect(await readWorkspaceMode('cashier', 'makola')).toBe('till');

  // Without ids it leaves the current pair, which the hydrate above set to makola, so osu stays in
  // the field.
  await leaveField();
  expect(await readWorkspaceMode('rep', 'osu')).toBe('field');
  await leaveField('rep', 'osu');
  // Leaving the last outlet empties the map, and then the key itself is removed.
  expect(await keyValueStore.getItem(KEY)).toBeNull();
});

it('gives the next user nothing of a mode that was still being read', async () => {
  await enterField('rep', 'osu');
  const reading = hydrate('rep', 'osu');
  // The reset raises the session count while the read is under way, so its result is returned but
  // not put into the store.
  resetWorkspaceMode();
  await reading;
  expect(useWorkspaceModeStore.getState()).toMatchObject({ mode: 'till', userId: null, hydrated: false });
});

it('works on when the device can neither read nor write', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // This parses, but holds no entry for this user and outlet, so the mode falls back to the till.
  await keyValueStore.setItem(KEY, '["field"]');
  expect(await hydrate('rep', 'osu')).toBe('till');
  // The failed write is caught and logged, and the chosen mode still reaches the store.
  vi.spyOn(keyValueStore, 'setItem').mockRejectedValue(new Error('full'));
  await enterField('rep', 'osu');
  expect(useWorkspaceModeStore.getState().isFieldWorkspace()).toBe(true);
  expect(warn).toHaveBeenCalledWith('[workspace-mode] persist failed', expect.anything());
});
