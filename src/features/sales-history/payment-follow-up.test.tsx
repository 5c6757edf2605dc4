// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice, untilRead } from '@/components/testing';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { undo } from '../../../test/undo';
import { PaymentFollowUpScreen } from './PaymentFollowUpScreen';

const files = vi.hoisted((): { content: string }[] => []);
vi.mock('@/platform/files/export-file', () => ({
  exportTextFile: async (file: (typeof files)[number]) => void files.push(file),
}));
withOpenTill();

it('exports what is still owed of a sale of which a part came back', async () => {
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(TINY.storeId) });
  const saleId = await sell(cocoaFor(2000, 'on_account'));
  await undo('return_some', saleId, null, 1);
  renderOnDevice(<PaymentFollowUpScreen />);
  await screen.findAllByText(/10\.00/);
  await untilRead();
  fireEvent.click(screen.getByRole('button', { name: 'More actions' }));
  await untilRead();
  fireEvent.click(await screen.findByText('Export CSV'));
  await waitFor(() => expect(files[0]?.content).toContain(saleId.slice(0, 8)));
});
