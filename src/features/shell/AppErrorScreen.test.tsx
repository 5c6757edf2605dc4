// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { goOffline } from '../../../test/offline';
import { AppErrorScreen } from './AppErrorScreen';

// The stubbed globals must not reach a later test.
afterEach(() => void vi.unstubAllGlobals());

it('starts the desktop shell anew without a network too: its files are on the computer', async () => {
  const reload = vi.fn();
  vi.stubGlobal('electronAPI', { isElectron: true });
  // The copy carries a spy, as jsdom's own reload can't be replaced in place.
  vi.stubGlobal('location', { ...location, reload });
  goOffline();
  renderOnDevice(<AppErrorScreen error={new Error('A screen that fails to draw')} retry={async () => {}} />);
  fireEvent.click(screen.getByRole('button', { name: 'Start again' }));
  // The press starts an async handler, so the test polls for the call. The retry given above does
  // nothing and can't pass for a reload.
  await vi.waitFor(() => expect(reload).toHaveBeenCalled());
});
