import { expect, it } from 'vitest';
import { buildQuitConfirmReasons } from '@/lib/session/quit-confirm';
import { useElectronQuitConfirmStore } from './electron-quit-confirm-store';

const dialog = () => useElectronQuitConfirmStore.getState();
const reasons = buildQuitConfirmReasons({ salePending: true });

it('gives everybody who asked the one answer, then hides', async () => {
  const answers = [dialog().open({ reasons, loading: true }), dialog().open({ reasons: [] })];
  dialog().updateReasons(reasons);
  expect(dialog()).toMatchObject({ visible: true, reasons, loading: false });
  dialog().resolve(true);
  expect(await Promise.all(answers)).toEqual([true, true]);

  dialog().updateReasons(reasons);
  expect(dialog()).toMatchObject({ visible: false, reasons: [], loading: false, resolver: null });
});
