// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { ActionSheetProvider } from '@/components/overlays/ActionSheet';
import { renderOnDevice } from '@/components/testing';
import { updateChequeStatus } from '@/services/receivables';
import { getChequeListRow } from '@/services/receivables/cheques/list';
import {
  CHEQUE,
  cocoaFor,
  expectServerToAgree,
  onSlowLine,
  readBalance,
  readSale,
  sell,
  withOpenTill,
} from '@/services/sales/testing';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { ChequeClearAllocationModal } from './ChequeClearAllocationModal';
import { useChequeRights } from './use-cheque-rights';

const server = withOpenTill();
const byCheque = (chequeNumber: string, cents: number) =>
  sell(cocoaFor(10_000, 'cheque', cents, { chequeDetails: { ...CHEQUE, chequeNumber, amountCents: cents } }));

function Dialog({ cheque }: { cheque: NonNullable<Awaited<ReturnType<typeof getChequeListRow>>> }) {
  return <ChequeClearAllocationModal cheque={cheque} rights={useChequeRights(cheque)} onClose={() => {}} />;
}

async function openClearance(saleId: string) {
  const { id } = (await readRow('credit_transactions', `type = 'cheque' AND transaction_id = '${saleId}'`)) ?? {};
  await updateChequeStatus(String(id), 'deposited', { userId: TINY.cashier.id });
  const cheque = await getChequeListRow(String(id));
  if (!cheque) throw new Error('The cheque is gone.');
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(TINY.storeId) });

  renderOnDevice(
    <ActionSheetProvider>
      <Dialog cheque={cheque} />
    </ActionSheetProvider>,
  );
  await waitFor(() => expect(screen.queryByText('Loading debts…')).toBeNull());
}

it.each([
  ['the whole sale', 10_000, async () => {}, 0],
  ['a part of it', 4000, async () => {}, 6000],
  [
    'a sale beside another cheque and an older debt',
    10_000,
    async () => {
      await sell(cocoaFor(3000, 'on_account'));
      await byCheque('000007', 10_000);
    },
    13_000,
  ],
])('clears a cheque from the checkout that pays %s', async (_, cents, before, owed) => {
  await before();
  const saleId = await byCheque('000123', cents);
  await openClearance(saleId);
  fireEvent.click(await screen.findByRole('button', { name: 'Confirm clearance' }));
  await waitFor(async () => expect(await readBalance()).toBe(owed));
  if (owed === 0) expect(await readSale(saleId)).toMatchObject({ buyer_payment_status: 'paid' });
  await expectServerToAgree(server());
});

it('says so when late news of another till changes what the cheque pays', async () => {
  const saleId = await byCheque('000123', 10_000);
  const connect = onSlowLine();
  await openClearance(saleId);
  await sell(cocoaFor(3000, 'on_account'));
  connect();
  await screen.findByText('Balance updated');
});
