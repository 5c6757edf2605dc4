// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { EndVisitModal } from './EndVisitModal';

/**
 * No amounts, no counts and no cheque: for such a breakdown the sheet asks for a reason.
 */
const NOTHING = {
  ...{ vanSaleCents: 0, bookedCents: 0, collectedCents: 0, fulfilledCount: 0, saleCount: 0, activityCount: 0 },
  chequeRecorded: false,
};

it('asks why there was no sale, and throws a blank visit away only when asked twice', () => {
  const onConfirm = vi.fn();
  const visit = { visible: true, durationLabel: '4m 7s', ending: false, onCancel: () => {}, onConfirm };
  const { rerender } = renderOnDevice(<EndVisitModal {...visit} breakdown={NOTHING} />);
  // No reason is picked yet, so this press must only bring up the alert.
  fireEvent.click(screen.getByRole('button', { name: 'End visit' }));
  expect(screen.getByRole('alert').textContent).toBe('Pick a no-sale reason to end this visit.');
  fireEvent.click(screen.getByText('Owner absent'));
  fireEvent.click(screen.getByRole('button', { name: 'End visit' }));
  expect(onConfirm).toHaveBeenLastCalledWith({ unproductiveReason: 'owner_absent', notes: null, discard: false });

  fireEvent.click(screen.getByRole('button', { name: 'End without saving' }));
  // Still the one call from the confirm with a reason: neither the refused press nor the opening
  // of the discard question has called it.
  expect(onConfirm).toHaveBeenCalledTimes(1);
  fireEvent.click(screen.getByRole('button', { name: 'Don’t save' }));
  expect(onConfirm).toHaveBeenLastCalledWith({ unproductiveReason: null, notes: null, discard: true });

  // Hiding unmounts the sheet, so the discard question is gone when it is shown again.
  rerender(<EndVisitModal {...visit} visible={false} breakdown={null} />);
  // Van sales of 6000 cents alone are enough to make the question about the reason go away.
  rerender(<EndVisitModal {...visit} breakdown={{ ...NOTHING, vanSaleCents: 6000 }} currencyCode="GHS" />);
  expect(screen.queryByText('Why was there no sale?')).toBeNull();
});
