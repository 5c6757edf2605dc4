/*
 * Walks two actions through a swap and back, then rehydrates from hand-written storage. The
 * expected chords rest on the real defaults, where openCart is on KeyC and primaryContinue on
 * Enter.
 */
import { expect, it } from 'vitest';
import { keyValueStore } from '@/platform/storage/key-value';
import { useKeyboardShortcutsStore as store } from './keyboard-shortcuts-store';

it('gives a key to one action only, and keeps only what differs from the defaults', () => {
  const { setBinding } = store.getState();
  expect(setBinding('openCart', 'Ctrl+ControlLeft')).toEqual({ ok: false, reason: 'invalid' });
  expect(setBinding('openCart', 'enter')).toEqual({ ok: false, reason: 'conflict', conflictWith: 'primaryContinue' });
  setBinding('openCart', 'enter', { swap: true });
  expect(store.getState().bindings).toEqual({ openCart: 'Enter', primaryContinue: 'KeyC' });
  setBinding('openCart', 'KeyC', { swap: true });
  // Swapping back puts both actions on their defaults, so neither is kept as an override.
  expect(store.getState().bindings).toEqual({});
});

it('takes from an older release only the bindings that make sense', async () => {
  // Only pauseTill survives: the others are an unknown action, openCart's own default, a lone
  // modifier and a number.
  const bindings = { pauseTill: 'ctrl+j', gone: 'KeyX', openCart: 'c', forceSync: 'ShiftLeft', focusSearch: 7 };
  await keyValueStore.setItem('keyboard-shortcuts-storage', JSON.stringify({ version: 0, state: { bindings } }));
  await store.persist.rehydrate();
  expect(store.getState().bindings).toEqual({ pauseTill: 'Ctrl+KeyJ' });
});
