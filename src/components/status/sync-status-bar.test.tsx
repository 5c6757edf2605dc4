// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { HeaderSyncButton } from './SyncStatusBar';

// Being offline is enough to make the data stale whatever the store holds, so the test needs to
// set up no sync times.
vi.mock('./use-network-status', () => ({ useNetworkStatus: () => ({ isOnline: false }) }));

it('calls no data fresh that is shown without a network', () => {
  renderOnDevice(<HeaderSyncButton />);
  expect(screen.getByRole('button').getAttribute('aria-label')).toBe('Sync. Sync needed — data may be stale.');
});
