// @vitest-environment jsdom
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { answerSheet, registerActionSheet, type SheetRequest } from '@/components/overlays/alerts';
import { isOnline, subscribeToNetworkStatus } from '@/lib/network';
import { OFFLINE_BOOKING_EDIT_NOTE } from '@/lib/orders/booking-edit';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../../server/testing';
import { renderOnDevice } from '../../testing';
import { RepBookingEditModal } from './RepBookingEditModal';

const server = withOpenTill();

// Follows one change through its whole course: raised, Back answered with Stay, lowered again, and
// Back once more.
it('asks before Back drops the lines that were changed', async () => {
  const id = await sell(cocoaFor(2000, 'cod', 2000, { fulfillmentMode: 'deliver_later' }));
  await runSyncCycle('manual');
  const asked = vi.fn<(request: SheetRequest | null) => void>();
  // Takes the place of the sheet that would show the question, so the test can read the request
  // and answer it.
  registerActionSheet(asked);
  const onClose = vi.fn();
  renderOnDevice(<RepBookingEditModal visible order={{ id }} storeId={TINY.storeId} onClose={onClose} />);
  const back = () => fireEvent.keyDown(document.body, { key: 'Escape' });

  // Waits for the button, as the order has to be loaded before its lines are drawn.
  fireEvent.click(await screen.findByRole('button', { name: 'Increase Cocoa' }));
  back();
  await waitFor(() => expect(asked.mock.lastCall?.[0]).toMatchObject({ message: 'The order isn’t changed yet.' }));
  const question = asked.mock.lastCall?.[0];
  if (question)
    answerSheet(
      question,
      question.buttons.find(({ text }) => text === 'Stay'),
    );
  // Brings the line back to the ordered amount. Nothing is left to lose, so the next Back closes
  // without a question.
  fireEvent.click(screen.getByRole('button', { name: 'Decrease Cocoa' }));
  // Stay must have kept the editor open up to here.
  expect(onClose).not.toHaveBeenCalled();
  back();
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
});

it('lets an order that was opened offline be edited once the line is back', async () => {
  const id = await sell(cocoaFor(2000, 'cod', 2000, { fulfillmentMode: 'deliver_later' }));
  await runSyncCycle('manual');
  // As the application always does; else a lost request is looked into only after a long while.
  onTestFinished(subscribeToNetworkStatus(() => {}));
  // Being offline is shown in two ways, by the browser's flag and by a server that gives no
  // answer. The forced probe then settles the status before the editor opens.
  const line = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  server().faults.always(/./, { kind: 'no-answer' });
  await isOnline({ forceProbe: true });
  renderOnDevice(<RepBookingEditModal visible order={{ id }} storeId={TINY.storeId} onClose={vi.fn()} />);
  await screen.findByText(OFFLINE_BOOKING_EDIT_NOTE);
  line.mockRestore();
  server().faults.clear();
  // Each try probes again, and `getByRole` throws until the button is there, which makes `waitFor`
  // go on. `act` lets React take in the change of status before the look.
  await vi.waitFor(async () => {
    await act(() => isOnline({ forceProbe: true }));
    screen.getByRole('button', { name: 'Save changes' });
  });
  expect(screen.queryByText(OFFLINE_BOOKING_EDIT_NOTE)).toBeNull();
});

// Guards against rounding a weighed amount to whole units.
it('leaves a line of 375 g as it was ordered', async () => {
  const id = await sell(cocoaFor(1500, 'cod', 1500, { fulfillmentMode: 'deliver_later' }));
  await runSyncCycle('manual');
  // The line can be looked up on the server only after the sync above has sent the sale there.
  const [line] = server().store.having('sale_items', 'sale_id', id);
  // 0.375 of 4000 cents is 1500, the same total as the sale had. A quantity rounded up to 1 would
  // give 40.00 instead.
  const weighed = { selected_uom_id: 'kg', quantity: 0.375, selected_quantity: 0.375, unit_price_cents: 4000 };
  server().store.change({}, (write) => write.put('sale_items', { id: line?.id, ...weighed }));
  renderOnDevice(<RepBookingEditModal visible order={{ id }} storeId={TINY.storeId} onClose={vi.fn()} />);
  // The old total and the new one must both read 15.00, though nobody touched the line. In the
  // second pattern no digit may come before the 15, so 115.00 would not pass.
  await screen.findByText(/^New total \(was .*15.00\)$/);
  screen.getByText(/^\D*15.00$/);
});
