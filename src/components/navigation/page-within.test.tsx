// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { answerSheet, registerActionSheet, type SheetRequest } from '../overlays/alerts';
import { PageWithin } from './PageWithin';
import { leavePage, useSafeBackHandler } from './safe-back';
import { useLeaveQuestion } from './use-leave-question';

/**
 * Questions received and not yet answered. `answer` takes them off again, so the length tells how
 * many are open.
 */
const asked: SheetRequest[] = [];
/**
 * Answers the newest question with the button of that text, and does nothing when none is open.
 */
const answer = (text: string) => {
  const request = asked.pop();
  const pressed = request?.buttons.find((button) => button.text === text);
  if (request) answerSheet(request, pressed);
};

const [close, dropInner, dropOuter, go] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()];

/**
 * Typed work on the inner page. Its hold carries the path that `PageWithin` gives, so closing that
 * page can pick it out from the outer ones.
 */
function Inner() {
  useLeaveQuestion({ isAsked: true, message: 'A name.', drop: dropInner });
  return <button type="button" aria-label="Back" onClick={useSafeBackHandler()} />;
}

function Outer() {
  useLeaveQuestion({ isAsked: true, message: 'A price.', drop: dropOuter });
  // A second question on the same page: both holds share one path, so they are asked together as
  // "A price. A unit."
  useLeaveQuestion({ isAsked: true, message: 'A unit.' });
  return (
    <PageWithin onClose={close}>
      <Inner />
    </PageWithin>
  );
}

beforeEach(() => {
  history.pushState({ id: 'page' }, '', '/team');
  registerActionSheet((request) => request && asked.push(request));
  render(<Outer />);
});
afterEach(() => {
  cleanup();
  asked.length = 0;
  vi.clearAllMocks();
});

it.each([
  ['its arrow', () => fireEvent.click(screen.getByLabelText('Back'))],
  ['the browser’s Back', () => history.back()],
])('%s asks once for what was typed on the inner page, and closes only that', async (_, press) => {
  press();
  await waitFor(() => expect(asked).toMatchObject([{ message: 'A name.' }]));
  answer('Stay');
  await waitFor(() => expect(history.state).toHaveProperty('modal'));
  expect(close).not.toHaveBeenCalled();

  await new Promise((resolve) => setTimeout(resolve, 200));
  press();
  // The first question was taken off when answered, so one entry here means that the second press
  // asked anew.
  await waitFor(() => expect(asked).toHaveLength(1));
  answer('Drop changes');
  await waitFor(() => expect(close).toHaveBeenCalledOnce());
  expect([dropInner, dropOuter].map((drop) => drop.mock.calls.length)).toEqual([1, 0]);
});

it('a menu asks once a page for all that was typed, and drops nothing when somebody stays', async () => {
  // Without a `within` both pages are asked, the deeper first. Drops run only once every page has
  // agreed, so the first "Drop changes" alone must not call `dropInner`.
  leavePage(go);
  await waitFor(() => expect(asked).toMatchObject([{ message: 'A name.' }]));
  answer('Drop changes');
  await waitFor(() => expect(asked).toMatchObject([{ message: 'A price. A unit.' }]));
  answer('Stay');
  // Gives a wrong late call time to happen before its absence is checked.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect([go, dropInner, dropOuter].every((made) => made.mock.calls.length === 0)).toBe(true);
});
