import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { answerSheet, confirm, hideActionSheet, registerActionSheet, type SheetRequest, showAlert } from './alerts';

let shown: SheetRequest | null = null;
let unregister = () => {};

function current(): SheetRequest {
  if (!shown) throw new Error('no sheet is open');
  return shown;
}

beforeEach(() => {
  vi.useFakeTimers();
  unregister = registerActionSheet((request) => {
    shown = request;
  });
});

afterEach(() => {
  // Must come before unregistering: the handler has to be there still to set shown back to null
  // for the next test.
  hideActionSheet();
  unregister();
  vi.useRealTimers();
});

describe('the one alert sheet', () => {
  it('answers a confirmation after the sheet has closed', async () => {
    const answer = confirm('Bounce this cheque?', undefined, { confirmText: 'Bounce cheque' });
    // confirm puts its cancel button first, so index 1 is the confirming one.
    answerSheet(current(), current().buttons[1]);
    expect(shown).toBeNull();
    vi.advanceTimersByTime(100);
    await expect(answer).resolves.toBe(true);
  });

  it('takes the first cancel button when it is tapped away', () => {
    const wait = vi.fn();
    const other = vi.fn();
    showAlert('Busy', '', [
      { text: 'Continue Anyway', style: 'destructive', onPress: other },
      { text: 'Wait', style: 'cancel', onPress: wait },
      { text: 'Later', style: 'cancel', onPress: other },
    ]);
    // With no button given, the first one of the cancel style stands in: 'Wait', not 'Later'.
    answerSheet(current());
    vi.advanceTimersByTime(100);
    expect(wait).toHaveBeenCalledOnce();
    expect(other).not.toHaveBeenCalled();
  });

  it('leaves no confirmation waiting when another request replaces it', async () => {
    const first = confirm('First?');
    showAlert('Second');
    // No timer is advanced here, since a replaced request is answered at once.
    await expect(first).resolves.toBe(false);
    expect(current().title).toBe('Second');
  });

  it('answers at once while no sheet is mounted', async () => {
    unregister();
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    await expect(confirm('Anybody there?')).resolves.toBe(false);
    expect(warn).toHaveBeenCalledOnce();
    warn.mockRestore();
  });

  it('lets an action open the next sheet', () => {
    showAlert('One', '', [{ text: 'Next', onPress: () => showAlert('Two') }]);
    answerSheet(current(), current().buttons[0]);
    vi.advanceTimersByTime(100);
    expect(current().title).toBe('Two');
  });
});
