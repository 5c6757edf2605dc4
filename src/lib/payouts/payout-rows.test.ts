/*
 * Checks how the sale channel and the two statuses of a row decide its hold line, its eligibility
 * for a payout and its need for attention, then which keys a mixed list yields.
 */
import { expect, it } from 'vitest';
import {
  canPayOutPosEscrowRow,
  escrowPayoutHoldLine,
  isEscrowNeedsAttention,
  selectEligiblePayoutRows,
} from './payout-rows';

// A failed release is eligible again once the payout itself says "failed"; with "unknown" it is
// not, though it still needs attention.
it.each([
  ['pos', 'held_in_escrow', 'held', 'Held · ready to transfer', true, false],
  ['marketplace_b2b', 'held_in_escrow', 'held', 'Held · paid via marketplace', false, false],
  ['pos', 'held_in_escrow', 'queued', 'Transfer in progress', false, false],
  ['pos', 'release_failed', 'failed', 'Transfer failed — retry needed', true, true],
  ['pos', 'release_failed', 'unknown', 'Transfer failed — retry needed', false, true],
  ['pos', 'held_manual', 'held', 'Held back — needs review', false, true],
  ['pos', 'disputed', 'failed', 'Disputed — needs review', false, true],
])('a %s sale that is %s with its payout %s: %s', (saleChannel, escrowStatus, payoutStatus, ...expected) => {
  const row = { id: 'sale', saleChannel, escrowStatus, payoutStatus };
  expect([escrowPayoutHoldLine(row), canPayOutPosEscrowRow(row), isEscrowNeedsAttention(row)]).toEqual(expected);
});

it('tells a collection from a sale in what is to be paid out', () => {
  // Both held rows carry the reference "ref", but it makes a collection only of the row whose id
  // equals it.
  const held = { escrowStatus: 'held_in_escrow', metadata: { payment_ref: 'ref' } };
  const rows = [
    { ...held, id: 'sale' },
    { ...held, id: 'ref' },
    { id: 'paid', escrowStatus: 'released' },
  ];
  expect([...selectEligiblePayoutRows(rows)]).toEqual(['goods:sale', 'collect:ref']);
});
