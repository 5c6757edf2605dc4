// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import { View } from 'react-native';
import { expect, it, vi } from 'vitest';
import { Pressable } from '@/components/base/Pressable';
import { AnchoredMenu, Button, Sheet, TextField } from '@/components/kit';
import type { AnchoredMenuProps } from '@/components/kit/AnchoredMenu';
import { renderOnDevice } from '@/components/testing';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { ActionSheetProvider } from './ActionSheet';
import { confirm } from './alerts';
import { Overlay } from './Overlay';

/**
 * Goes to whatever holds the focus, as a real keyboard's keys do. `fireEvent` only dispatches the
 * event, and jsdom moves no focus on Tab, so a focus that has moved after this was moved by the
 * code under test.
 */
const press = (key: string, options = {}) => fireEvent.keyDown(document.activeElement ?? document, { key, ...options });
/** Nobody presses what they haven't read. */
const read = () => new Promise((resolve) => setTimeout(resolve, 400));
const focused = () => document.activeElement?.getAttribute('aria-label');

function NoteSheet() {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Button title="Add a note" onPress={() => setIsOpen(true)} />
      <Sheet visible={isOpen} onClose={() => setIsOpen(false)} title="Note">
        <TextField label="Text" />
        <Button title="Save" />
      </Sheet>
    </>
  );
}

it('takes the focus into a sheet, keeps it there, and gives it back', async () => {
  renderOnDevice(<NoteSheet />);
  const opener = screen.getByRole('button', { name: 'Add a note' });
  // Focused by hand, because `fireEvent.click` doesn't move the focus as a real click would.
  // Without it the sheet would have nothing to give the focus back to.
  opener.focus();
  fireEvent.click(opener);
  const sheet = await screen.findByRole('dialog', { name: 'Note' });
  expect(sheet.contains(document.activeElement)).toBe(true);

  press('Tab');
  expect(focused()).toBe('Text');
  // Going backwards from the text field has to wrap round to Save, the sheet's last button,
  // instead of reaching the opener behind it.
  press('Tab', { shiftKey: true });
  expect(focused()).toBe('Save');

  // Sent to the body and not to the focused field, so closing can't depend on a key handler inside
  // the sheet.
  fireEvent.keyDown(document.body, { key: 'Escape' });
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(document.activeElement).toBe(opener);
});

it('goes on by Tab from a text that scrolls, which takes the focus and is no control', async () => {
  renderOnDevice(
    <Sheet visible onClose={() => {}} title="Return">
      <Button title="Back" />
      <View tabIndex={-1} aria-label="Articles" />
      <Button title="Confirm" />
    </Sheet>,
  );
  await screen.findByRole('dialog');
  // `tabIndex={-1}` takes the focus from a script but is no stop for Tab. Looked up in a list of
  // the stops it would have index -1, and one step on from there would lead to 0, "Back", where
  // "Confirm" is wanted. Hence both directions are tried from the middle.
  for (const [shiftKey, next] of [
    [false, 'Confirm'],
    [true, 'Back'],
  ] as const) {
    screen.getByLabelText('Articles').focus();
    press('Tab', { shiftKey });
    expect(document.activeElement?.textContent).toBe(next);
  }
});

it('starts on the way out of a question that destroys something', async () => {
  renderOnDevice(<ActionSheetProvider>{null}</ActionSheetProvider>);
  // Not awaited here: the promise settles only when the question is answered, which the Escape
  // below does. Awaiting it at once would hang the test.
  const answer = confirm('Void this sale?', 'The goods go back on the shelf.', { destructive: true });
  const question = await screen.findByRole('alertdialog', { name: 'Void this sale?' });
  expect(question).toHaveProperty('textContent', expect.stringContaining('back on the shelf'));
  await waitFor(() => expect(document.activeElement?.textContent).toBe('Cancel'));
  fireEvent.keyDown(document.body, { key: 'Escape' });
  await expect(answer).resolves.toBe(false);
});

it("stays open at an Escape that closed the browser's own calendar", async () => {
  const onClose = vi.fn();
  renderOnDevice(<Sheet visible onClose={onClose} title="Dates" />);
  await screen.findByRole('dialog');
  // Just the key-up, with no key-down before it. A sheet that listened for key-ups would close
  // here, so the dismissal has to hang on the key-down.
  fireEvent.keyUp(document.body, { key: 'Escape' });
  expect(onClose).not.toHaveBeenCalled();
});

it('stands above what was open before it, and waits for a locked session', async () => {
  // "Refused" comes first in the JSX but opens last. Its place on the screen has to follow the
  // order of opening, not that of rendering.
  const refusal = (visible: boolean) => (
    <>
      <Overlay visible={visible} onDismiss={() => {}} label="Refused" />
      <Overlay onDismiss={() => {}} label="Receipt" />
    </>
  );
  const { rerender } = renderOnDevice(refusal(false));
  useSessionLockStore.setState({ isLocked: true });
  rerender(refusal(true));
  expect(screen.queryByLabelText('Refused')).toBeNull();
  // The overlay became visible while the session was locked, and has to appear now without another
  // render from its parent. The store is shared by the whole module, so this also leaves it
  // unlocked for the tests below.
  useSessionLockStore.setState({ isLocked: false });
  const refused = await screen.findByLabelText('Refused');
  const order = screen.getByLabelText('Receipt').compareDocumentPosition(refused);
  // The exact value matters: FOLLOWING is 4, while an overlay nested inside the receipt would give
  // 4 + 16 = 20. So they must be siblings or lie in separate branches.
  expect(order).toBe(Node.DOCUMENT_POSITION_FOLLOWING);
});

it.each(['link', 'checkbox', 'button', undefined] as const)('presses a %s by Enter and by Space', async (role) => {
  const onPress = vi.fn();
  renderOnDevice(<Pressable role={role} accessibilityLabel="Sales" onPress={onPress} />);
  const control = screen.getByLabelText('Sales');
  await read();
  // Its key went down on another control.
  fireEvent.keyUp(control, { key: 'Enter' });
  expect(onPress).not.toHaveBeenCalled();
  for (const key of ['Enter', ' ']) {
    // False when a handler called `preventDefault`. jsdom makes no click out of a key, so the
    // click that a browser would add to a real button is sent by hand, unless the handler has
    // cancelled it.
    const goesOn = fireEvent.keyDown(control, { key });
    fireEvent.keyUp(control, { key });
    // The browser's own part.
    if (control instanceof HTMLButtonElement && goesOn) fireEvent.click(control);
  }
  // One press for each key. A control that acted on the key and let the browser click as well
  // would count four.
  expect(onPress).toHaveBeenCalledTimes(2);
});

/**
 * `props` is spread after `items`, so a test can bring its own entries. The returned mock hears
 * only from the default ones.
 */
function menu(props: Partial<AnchoredMenuProps> = {}) {
  const chosen = vi.fn();
  const items = [
    { key: 'csv', label: 'Download CSV', onPress: () => chosen('csv') },
    { key: 'rule', label: '', type: 'separator' as const },
    { key: 'pdf', label: 'Download PDF', onPress: () => chosen('pdf'), disabled: true },
    { key: 'print', label: 'Print (A4)', onPress: () => chosen('print') },
  ];
  renderOnDevice(
    <AnchoredMenu items={items} {...props}>
      {({ triggerRef, open, onPress }) => (
        <Button ref={triggerRef} title={open ? 'Close' : 'Export'} onPress={onPress} />
      )}
    </AnchoredMenu>,
  );
  fireEvent.click(screen.getByRole('button', { name: 'Export' }));
  return chosen;
}

it('walks through a menu by arrow keys, past what is switched off', async () => {
  const chosen = menu();
  await screen.findByRole('menu');
  await waitFor(() => expect(focused()).toBe('Download CSV'));
  // Goes from the first entry to the fourth, over the separator and the disabled one.
  press('ArrowDown');
  expect(focused()).toBe('Print (A4)');
  // The event is dispatched even to a disabled entry, so it's the menu that has to ignore it, and
  // to stay open for the next click.
  fireEvent.click(screen.getByRole('menuitem', { name: 'Download PDF' }));
  expect(chosen).not.toHaveBeenCalled();
  fireEvent.click(screen.getByRole('menuitem', { name: 'Print (A4)' }));
  expect(chosen).toHaveBeenCalledWith('print');
  await waitFor(() => expect(screen.queryByRole('menu')).toBeNull());
});

it('starts on what is chosen, and chooses by the space bar', async () => {
  const onPress = vi.fn();
  menu({
    items: [
      { key: 'all', label: 'All' },
      { key: 'low', label: 'Low stock', icon: 'checkmark', onPress },
    ],
  });
  // The checkmark icon is what marks an entry as chosen here, so the focus starts on the second
  // entry and not on the first.
  await waitFor(() => expect(focused()).toBe('Low stock'));
  await read();
  press(' ');
  // The key goes up on the entry where it went down. A key-up alone counts for nothing, as the
  // test of Pressable above shows.
  fireEvent.keyUp(screen.getByRole('menuitem', { name: 'Low stock' }), { key: ' ' });
  expect(onPress).toHaveBeenCalledOnce();
});

it('runs a single entry at once, unless the menu is to open for it too', () => {
  const onPress = vi.fn();
  const items = [{ key: 'csv', label: 'Download CSV', onPress }];
  menu({ items });
  // Checked without waiting: the click on the trigger inside `menu` must already have run the
  // entry.
  expect(onPress).toHaveBeenCalledOnce();
});
