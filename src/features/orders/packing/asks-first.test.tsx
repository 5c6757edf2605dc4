// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { answerSheet, registerActionSheet } from '@/components/overlays/alerts';
import { renderOnDevice, untilRead } from '@/components/testing';
import { changeOrderStage } from '@/services/orders/stages';
import { cocoaFor, readSale, sell, withOpenTill } from '@/services/sales/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../server/testing';
import { PackingDetailBody } from './PackingDetailBody';
import { usePackingQueue } from './use-packing-queue';

vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { replace() {}, push() {}, canGoBack: () => false } },
}));

withOpenTill();
const { storeId } = TINY;

/**
 * Plays the part of the screen: it feeds the hook's first page to the detail, and draws nothing
 * until the read has brought one.
 */
function FirstParcel() {
  const queue = usePackingQueue();
  const [page] = queue.pages;
  return page ? <PackingDetailBody page={page} queue={queue} onCompleted={() => {}} /> : null;
}

it.each([
  ['saved by itself', [/^Can't supply some/], 'packing'],
  ['packed with it', [/^Complete packing/, /^Mark 1 order packed/], 'packed'],
])('asks before it is decided for good what an order comes short of: %s', async (_, presses, stage) => {
  const asked = vi.fn();
  // What registering returns is run when the test ends, so one case's listener does not stay for
  // the next.
  onTestFinished(registerActionSheet((request) => request && asked(request)));
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
  const saleId = await sell(cocoaFor(4000, 'on_account', 4000, { fulfillmentMode: 'deliver_later' }));
  await changeOrderStage({ storeId, saleId, stage: 'packing', isPos: true });
  renderOnDevice(<FirstParcel />);
  // Decrease comes first, because the short-pick button is disabled until some line falls below
  // its ordered quantity.
  for (const name of [/^Decrease/, ...presses]) {
    await screen.findByRole('button', { name });
    await untilRead();
    fireEvent.click(screen.getByRole('button', { name }));
  }
  await waitFor(() => expect(asked).toHaveBeenCalled());
  const [question] = asked.mock.lastCall ?? [];
  expect(question.message).toMatch(/: 1 of 2\. This can't be changed later\.$/);
  const standing = async () => {
    const sale = await readSale(saleId);
    return [sale?.short_supply_goods_cents, sale?.fulfillment_status];
  };
  await untilRead();
  // Nothing may be written while the question is still open.
  expect(await standing()).toEqual([0, 'packing']);
  // Goes ahead with the second button; one of the two units is missing, so 2000 of the 4000 ends
  // up short.
  answerSheet(question, question.buttons[1]);
  await waitFor(async () => expect(await standing()).toEqual([2000, stage]));
});
