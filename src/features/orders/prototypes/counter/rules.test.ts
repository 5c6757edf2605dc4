/*
 * Walks each sample ticket through the counter rules, applying whatever step is offered until
 * `closed` comes back, and compares the ids with a fixed list. A ticket that starts delivered
 * gives an empty string.
 */
import { expect, it } from 'vitest';
import { applyCounterAction, resolveNextAction } from './rules';
import { type CounterTicket, SAMPLE_TICKETS } from './ticket';

function stepsToTheEnd(ticket: CounterTicket): string[] {
  const { id } = resolveNextAction(ticket);
  return id === 'closed' ? [] : [id, ...stepsToTheEnd(applyCounterAction(ticket, id))];
}

it('leads every sample ticket to its end, with the money before the handover', () => {
  expect(SAMPLE_TICKETS.map((ticket) => stepsToTheEnd(ticket).join(' '))).toEqual([
    'ready take_payment hand_over',
    'send_out mark_delivered',
    'take_payment mark_delivered',
    'resume ready take_payment hand_over',
    '',
  ]);
});
