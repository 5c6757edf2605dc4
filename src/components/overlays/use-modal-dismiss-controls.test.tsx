// @vitest-environment jsdom
import { fireEvent, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { answerSheet, registerActionSheet, showInfo } from './alerts';
import { type ModalDismissOptions, useModalDismissControls } from './use-modal-dismiss-controls';

/**
 * The state of the page's own history entry. Seeing exactly this again, without a `modal` key, is
 * how the tests know that a modal's entry has been left.
 */
const PAGE = { id: 'page' };

/**
 * Mounts the hook as one open modal. `onDismiss` is a bare mock that closes nothing, so a test
 * that needs a real closing lets it call `unmount`, or does so itself.
 */
function open(options: Partial<ModalDismissOptions> = {}) {
  const onDismiss = vi.fn();
  const initialProps: ModalDismissOptions = { visible: true, onDismiss, ...options };
  return { onDismiss, ...renderHook((props: ModalDismissOptions) => useModalDismissControls(props), { initialProps }) };
}

const pressEscape = () => fireEvent.keyDown(document.body, { key: 'Escape' });

// The history isn't emptied between tests, so each one starts from a fresh entry of its own on top
// of what earlier ones left.
beforeEach(() => history.pushState(PAGE, '', '/orders'));

describe('Escape', () => {
  it('closes the modal on top, and none that is busy', () => {
    const below = open();
    const above = open({ disabled: true });
    pressEscape();
    expect(above.onDismiss).not.toHaveBeenCalled();
    above.unmount();
    pressEscape();
    // Once after two presses: the first stopped at the busy modal and didn't fall through to this
    // one.
    expect(below.onDismiss).toHaveBeenCalledOnce();
    below.unmount();
  });
});

describe("the browser's Back", () => {
  it('closes the modal and stays on the page', async () => {
    const { onDismiss, unmount } = open();
    onDismiss.mockImplementation(unmount);
    // The modal's entry keeps the page's state and adds its id to it: eight base-36 characters
    // after the prefix.
    expect(history.state).toEqual({ ...PAGE, modal: expect.stringMatching(/^modal-[a-z0-9]{8}$/) });
    history.back();
    await waitFor(() => expect(onDismiss).toHaveBeenCalledOnce());
    expect(history.state).toEqual(PAGE);
  });

  it('closes a sheet before it asks about what was typed in the page since the sheet was opened', async () => {
    const sheet = open();
    // Mounted after the sheet, yet it counts as lying under it. Going by the order of mounting
    // alone, Back would reach the page first.
    const page = open({ isPage: true, closeOnEscape: false });
    sheet.onDismiss.mockImplementation(sheet.unmount);
    history.back();
    await waitFor(() => expect(sheet.onDismiss).toHaveBeenCalledOnce());
    expect(page.onDismiss).not.toHaveBeenCalled();
    history.back();
    await waitFor(() => expect(page.onDismiss).toHaveBeenCalledOnce());
    page.unmount();
  });

  it('stays on the page that it was asked about, however often somebody stays', async () => {
    const page = open({ isPage: true });
    const held = history.state;
    // The second round shows that the entry used up by the first Back was put back. Without it the
    // next Back would leave the page unasked.
    for (const times of [1, 2]) {
      history.back();
      await waitFor(() => expect(page.onDismiss).toHaveBeenCalledTimes(times));
      // Stands for the question whether to leave, itself a modal with an entry of its own. Closing
      // it must lead to the page's held entry and no further.
      const question = open();
      // A person reads it first.
      await new Promise((read) => setTimeout(read, 100));
      question.unmount();
      await waitFor(() => expect(history.state).toEqual(held));
    }
    page.unmount();
    await waitFor(() => expect(history.state).toEqual(PAGE));
  });

  it('isn’t what Forward is, to a sheet that was closed', async () => {
    const page = open({ isPage: true });
    const held = history.state;
    const sheet = open();
    sheet.onDismiss.mockImplementation(sheet.unmount);
    history.back();
    await waitFor(() => expect(sheet.onDismiss).toHaveBeenCalledOnce());
    // Steps onto the entry that the closed sheet left ahead. The hook has to return from there,
    // without taking that return for a Back meant for the page.
    history.forward();
    // A fixed wait, since there is no event to wait for when nothing should happen. The state is
    // `held` before the step too, so an immediate check could pass too early.
    await new Promise((stepped) => setTimeout(stepped, 100));
    expect([history.state, page.onDismiss.mock.calls]).toEqual([held, []]);
    page.unmount();
    await waitFor(() => expect(history.state).toEqual(PAGE));
  });

  it.each(['the lower first', 'the upper first'])('finds nothing of two that closed at once, %s', async (order) => {
    const both = [open(), open()];
    for (const modal of order === 'the lower first' ? both : both.reverse()) modal.unmount();
    await waitFor(() => expect(history.state).toEqual(PAGE));
  });

  it('is the next step after a modal that was closed by its own button', async () => {
    const router = vi.fn();
    // Plays the part of a router. The step that removes the modal's entry is the hook's own
    // affair, and a router that heard of it could take it for navigation.
    addEventListener('popstate', router);
    open().unmount();
    await waitFor(() => expect(history.state).toEqual(PAGE));
    expect(router).not.toHaveBeenCalled();
    removeEventListener('popstate', router);
  });

  it('passes over a modal that led to another page', async () => {
    open().unmount();
    // Pushed before the closed modal's step back has taken place, so its entry may now lie between
    // the two pages. One Back from the next page must still arrive at PAGE.
    history.pushState({ id: 'next' }, '', '/orders/1');
    const inNext = open();
    inNext.unmount();
    await waitFor(() => expect(history.state).toEqual({ id: 'next' }));
    history.back();
    await waitFor(() => expect(history.state).toEqual(PAGE));
  });

  it('finds no entry of the menu from whose page the router came back', async () => {
    open().unmount();
    history.pushState({ id: 'next' }, '', '/orders/1');
    history.go(-1);
    await waitFor(() => expect(history.state).toEqual(PAGE));
  });

  it('leaves the page at once when it is pressed just after the modal has closed', async () => {
    history.pushState({ id: 'next' }, '', '/orders/1');
    open().unmount();
    // Called while the closing modal's own step may still be pending. The two together have to
    // lead to the page before, not just off the modal's entry.
    history.back();
    await waitFor(() => expect(location.pathname).toBe('/orders'));
    expect(history.state).toEqual(PAGE);
  });

  it('leads to the page before, however much was typed in several forms of this one', async () => {
    history.pushState({ id: 'next' }, '', '/orders/1');
    const forms = [open({ isPage: true }), open({ isPage: true })];
    // The router asks for a single step, while two forms hold the page. Their unmounting has to
    // end at PAGE, neither short of it nor beyond it.
    history.go(-1);
    for (const { unmount } of forms) unmount();
    await waitFor(() => expect(history.state).toEqual(PAGE));
  });

  it.each(['before', 'after'])('isn’t what the router does %s the next page opens a modal', async (when) => {
    history.pushState({ id: 'next' }, '', '/orders/1');
    open().unmount();
    if (when === 'after') history.go(-1);
    const inPage = open();
    if (when === 'before') history.go(-1);
    // The new modal has to end up on an entry over PAGE, and the router's step must not count as a
    // Back that dismisses it.
    await waitFor(() => expect(history.state).toEqual({ ...PAGE, modal: expect.any(String) }));
    expect(inPage.onDismiss).not.toHaveBeenCalled();
    inPage.unmount();
  });

  it('is over before an alert’s button navigates, however long the browser takes', async () => {
    // The real method is bound before the spy takes its place, so that the delayed step can still
    // be made. The 200 ms imitate a slow browser.
    const back = history.back.bind(history);
    vi.spyOn(history, 'back').mockImplementationOnce(() => void setTimeout(back, 200));
    const sheet = open();
    // A request is answered with its first button in a microtask. When the callback gets no
    // request, the sheet is to close, which is where its step back begins.
    const unregister = registerActionSheet((request) =>
      request ? queueMicrotask(() => answerSheet(request, request.buttons[0])) : sheet.unmount(),
    );
    // Resolves with the state at the very moment the button's action runs. The modal's id in it
    // would mean that the action came before the step back was over.
    const entryAtAction = await new Promise((resolve) => showInfo('Saved', '', () => resolve(history.state)));
    unregister();
    expect(entryAtAction).toEqual(PAGE);
  });

  it.each([
    ['before', 0],
    ['after', 1],
    ['long after', 2],
  ])('keeps a choice that was written into the address %s the modal closed', async (_when, step) => {
    // Replaces the current entry, so the modal's id goes from the state and the filter enters the
    // address. Step 0 does so before `unmount`, step 1 right after it, and step 2 inside `back`,
    // just ahead of the real step.
    const choose = () => history.replaceState(PAGE, '', '/orders?filter=own');
    const back = history.back.bind(history);
    vi.spyOn(history, 'back').mockImplementationOnce(() => {
      if (step === 2) choose();
      back();
    });
    const { unmount } = open();
    if (step === 0) choose();
    unmount();
    if (step === 1) choose();
    await waitFor(() => expect(history.state).toEqual(PAGE));
    expect(location.search).toBe('?filter=own');
  });

  it.each([
    ['', () => null],
    [', also one in which a payment waits for its answer', () => open({ closeOnBrowserBack: false })],
  ])('finds a busy modal again%s', async (_which, wait) => {
    const { onDismiss, unmount } = open({ disabled: true });
    const payment = wait();
    const held = history.state;
    history.back();
    // Has to come before the next wait: Back takes effect later, and until then the state still
    // equals `held`, so waiting for `held` alone would pass at once.
    await waitFor(() => expect(history.state).toEqual(PAGE));
    await waitFor(() => expect(history.state).toEqual(held));
    expect(onDismiss).not.toHaveBeenCalled();
    payment?.unmount();
    unmount();
  });
});
