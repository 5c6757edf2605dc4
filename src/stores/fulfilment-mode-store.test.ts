// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { useFulfilmentModeStore } from './fulfilment-mode-store';

const KEY = 'fulfilment-mode-storage';

it('shows at once what another tab has chosen, and keeps it beside its own choice', async () => {
  const { getState } = useFulfilmentModeStore;
  localStorage.setItem(KEY, JSON.stringify({ state: { overridesByStoreId: { makola: 'assignment' } }, version: 0 }));
  dispatchEvent(new StorageEvent('storage', { key: KEY }));
  await vi.waitFor(() => expect(getState().overridesByStoreId).toEqual({ makola: 'assignment' }));
  getState().setOverride('osu', 'assignment');
  await vi.waitFor(() => expect(localStorage.getItem(KEY)).toMatch(/makola.*osu/));
});
