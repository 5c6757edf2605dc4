/*
 * Runs the start-up permission round against a fake device and checks three things: the summary,
 * which prompts appear and in what order, and that two callers at the same moment share one round.
 * The fake writes each prompt into `asked`, which is emptied after each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { AppPermissions, Rationale } from '@/platform/app/app-permissions';
import { requestEssentialAppPermissions } from './essential-permissions';

const asked: [name: string, rationale?: string][] = [];

beforeEach(() => {
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});
afterEach(() => {
  asked.length = 0;
  vi.restoreAllMocks();
});

/** A device that answers with the given words: what is held, then what somebody says to the prompt. */
function device(answers: Partial<Record<keyof AppPermissions, [held: string, said?: string]>>): AppPermissions {
  // A permission without an entry reads as 'granted', so a test names just those that differ.
  const permission = (name: keyof AppPermissions) => ({
    read: async () => answers[name]?.[0] ?? 'granted',
    request: async (rationale?: Rationale) => {
      asked.push(rationale ? [name, rationale.title] : [name]);
      const said = answers[name]?.[1];
      // An entry without a second word makes the prompt fail: `location` is 'undetermined', its
      // request throws, and the summary must still come back with false.
      if (!said) throw new Error('no prompt can be shown');
      return said;
    },
  });
  return {
    notifications: permission('notifications'),
    camera: permission('camera'),
    mediaLibrary: permission('mediaLibrary'),
    bluetooth: permission('bluetooth'),
    location: permission('location'),
    bluetoothNeedsLocation: true,
  };
}

it('asks only for what is not held, one after the other, whatever the answers', async () => {
  const phone = device({
    camera: ['denied', 'denied'],
    mediaLibrary: ['limited'],
    bluetooth: ['denied', 'granted'],
    location: ['undetermined'],
  });
  const [first, second] = await Promise.all([1, 2].map(() => requestEssentialAppPermissions(phone)));
  expect(first).toEqual({ notifications: true, camera: false, mediaLibrary: true, bluetooth: true, location: false });
  // The same object, not an equal one: the second call joined the first round.
  expect(second).toBe(first);
  expect(asked).toEqual([['camera'], ['bluetooth', 'Location for Bluetooth printers'], ['location']]);
});
