// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { InFrontContext } from '@/components/data/in-front';
import { renderOnDevice } from '@/components/testing';
import { upsertLocalFiscalEvent } from '@/services/printing/fiscal/local-events';
import { withSignedInCashier } from '@/services/session/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { TillFiscalOutletBanner } from './TillFiscalOutletBanner';

const { storeId } = TINY;
withSignedInCashier();

// Plays leaving the register and coming back while `mayMove` is false, the case where a changed
// count may be taken over only after an absence.
it('names no slip above the tiles that was printed on another page meanwhile', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  // Both writes below spread this one object, so they concern the same slip and differ just in
  // `reprint_needed`.
  const slip = { id: 'event', store_id: storeId, sale_id: 'sale', doc_type: 'sale', status: 'stamped' };
  await upsertLocalFiscalEvent({ ...slip, reprint_needed: true });
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Corner shop', is_active: true } });
  const register = (isInFront: boolean) => (
    <InFrontContext value={isInFront}>
      <TillFiscalOutletBanner mayMove={false} />
    </InFrontContext>
  );
  const { rerender } = renderOnDevice(register(true));
  // Proves that the count was on screen first. Without it the last check would also pass on a
  // banner that had drawn nothing yet.
  await screen.findByText(/1 reprint/);
  rerender(register(false));
  // Written while the banner is behind another page, so the wait below has to see the old count
  // go.
  await upsertLocalFiscalEvent({ ...slip, reprint_needed: false });
  rerender(register(true));
  await vi.waitFor(() => expect(screen.queryByText(/1 reprint/)).toBeNull());
});
