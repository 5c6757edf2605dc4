// @vitest-environment jsdom
import { act, cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import type { TextInputProps } from 'react-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PasscodeEntry } from '@/components/account/PasscodeEntry';
import { bindScan, type ScanBinding } from '@/platform/screen/shortcut-keys.native';
import { TextInput } from './TextInput.native';

// What a phone's build has in their place.
vi.mock('./TextInput', () => import('./TextInput.native'));
vi.mock('@/platform/screen/shortcut-keys', () => import('@/platform/screen/shortcut-keys.native'));

const CODE = '16031000000114';
/**
 * The gap between keys is what sets a scanner apart from a hand here: all 14 digits of `CODE` take
 * 14 × 15 = 210 ms, about as long as a finger needs for one.
 */
const SCANNER_MS = 15;
const FINGER_MS = 200;

const taken: string[] = [];
const submitted: string[] = [];
/**
 * The clock that stamps the events. It only moves forward and isn't reset between tests.
 */
let now = 1000;
const taker: ScanBinding = {
  take: (code) => taken.push(code),
  isListening: () => true,
  overDialogs: false,
  fromEmptyFields: false,
  isFallback: false,
};
let endScan = () => {};

// The lists are emptied in place, because `taker` and `Field` go on writing to these same arrays.
beforeEach(() => {
  for (const list of [taken, submitted]) list.length = 0;
  endScan = bindScan(taker);
});
afterEach(() => {
  endScan();
  cleanup();
});

/**
 * Holds its value in state as a screen would, so what a test reads from the field is what the
 * input let through to `onChangeText`.
 */
function Field({ start, ...input }: TextInputProps & { start: string }) {
  const [value, setValue] = useState(start);
  return (
    <TextInput
      {...input}
      accessibilityLabel="Field"
      value={value}
      onChangeText={setValue}
      onSubmitEditing={({ nativeEvent }) => submitted.push(nativeEvent.text)}
    />
  );
}

/**
 * Empties itself at the sixth digit and hands the passcode on. Any six characters that get through
 * therefore count as a try.
 */
function Lock({ onWhole }: { onWhole: (passcode: string) => void }) {
  const [digits, setDigits] = useState('');
  const change = (next: string) => {
    setDigits(next.length === 6 ? '' : next);
    if (next.length === 6) onWhole(next);
  };
  return <PasscodeEntry takesFocus digits={digits} isBusy={false} onChange={change} />;
}

function open(start: string, input: TextInputProps): HTMLInputElement {
  render(<Field start={start} {...input} />);
  const field = screen.getByLabelText<HTMLInputElement>('Field');
  field.focus();
  now += 1000;
  return field;
}

/**
 * An event's own `timeStamp` can't be assigned, so a property is defined over it. Awaiting null
 * lets pending promise callbacks run before the next key.
 */
async function tell(field: HTMLInputElement, event: Event, afterMs: number): Promise<void> {
  now += afterMs;
  fireEvent(field, Object.defineProperty(event, 'timeStamp', { value: now }));
  await null;
}

const change = (field: HTMLInputElement, value: string, afterMs = FINGER_MS) =>
  tell(field, createEvent.input(field, { target: { value } }), afterMs);

/** `stood` is what the phone still has in the field. */
async function type(
  field: HTMLInputElement,
  text: string,
  gapMs: number,
  stood = field.value,
  end = 'Enter',
): Promise<void> {
  // The pause keeps this burst apart from the keys before it.
  now += 1000;
  // Without a limit `maxLength` is -1. With a limit of 9 and "5" in the field there is room for 8:
  // the first 8 digits of `CODE` change the text, and the other 6 only let time pass.
  const room = field.maxLength < 0 ? text.length : field.maxLength - stood.length;
  for (let typed = 1; typed <= text.length; typed += 1) {
    if (typed > room) now += gapMs;
    else await change(field, stood + text.slice(0, typed), gapMs);
  }
  await tell(field, createEvent.keyDown(field, { key: end }), gapMs);
}

// The scan runs into the field's limit, so the text there never holds the whole code, yet the
// taker must get all 14 digits. The "1250" that follows at a finger's pace starts from an empty
// text, as if typed over the "5", and has to be submitted as usual.
it('a quantity keeps what was typed there when the next article is scanned, and submits nothing', async () => {
  const field = open('5', { inputMode: 'numeric', maxLength: 9 });
  await type(field, CODE, SCANNER_MS);
  await vi.waitFor(() => expect(taken).toEqual([CODE]));
  expect([field.value, submitted]).toEqual(['5', []]);

  await type(field, '1250', FINGER_MS, '');
  expect([field.value, submitted, taken]).toEqual(['1250', ['1250'], [CODE]]);
});

it('a code that replaces a quantity of the same first digit is whole', async () => {
  const field = open('1', { inputMode: 'numeric', selectTextOnFocus: true });
  // The phone tells nobody of a "1" over a "1".
  await type(field, CODE.slice(1), SCANNER_MS, '1');
  // Only 13 digits were reported, from "16" onwards. The expected code has 14, so the "1" that
  // stood there must be counted as its first.
  await vi.waitFor(() => expect(taken).toEqual([CODE]));
  expect(field.value).toBe('1');
});

// The taker doesn't ask for codes from empty fields, so the first one stays and is submitted. The
// second arrives behind it, and goes to the taker instead of making a text of 27 digits.
it('a search keeps a code that stands there alone, and no other is typed on to it', async () => {
  const field = open('', { inputMode: 'search' });
  await type(field, CODE, SCANNER_MS);
  expect([submitted, taken]).toEqual([[CODE], []]);
  await type(field, '6031000000183', SCANNER_MS, CODE);
  await vi.waitFor(() => expect(taken).toEqual(['6031000000183']));
  expect(submitted).toEqual([CODE]);
});

it('three articles that are scanned at a locked till are no wrong passcodes', async () => {
  const tried: string[] = [];
  render(<Lock onWhole={(passcode) => tried.push(passcode)} />);
  const field = screen.getByLabelText<HTMLInputElement>('Passcode');
  // The first six characters of each would fill a passcode: "160310", "603100" and the whole of
  // "RICE-1".
  for (const code of [CODE, '6031000000183', 'RICE-1']) {
    await type(field, code, SCANNER_MS, '');
    expect(field.value).toBe('');
  }
  const byKeys = () => type(field, '246801', FINGER_MS);
  const onThePad = async () => {
    for (const digit of '135790') fireEvent.click(screen.getByLabelText(digit));
  };
  for (const person of [byKeys, onThePad]) {
    // By a scanner that ends its codes without Enter.
    await type(field, '5449000000996', SCANNER_MS, '', 'Shift');
    // The person may start only when the scanned digits are gone, or they would be mixed with the
    // new ones.
    await screen.findByLabelText('0 of 6 digits entered');
    // In a browser a button gets its new handler a moment after it was drawn.
    await act(async () => {});
    await person();
  }
  // Exactly two tries, one by keys and one on the pad: none of the five scans added another.
  await vi.waitFor(() => expect(tried).toEqual(['246801', '135790']));
});

it('a name that the soft keyboard mends when it is submitted is no code', async () => {
  // This second binding also wants codes from empty fields, so a name mistaken for a code would
  // show up in `taken`.
  const endNamedScan = bindScan({ ...taker, fromEmptyFields: true });
  const field = open('Jasmin rcie', {});
  await change(field, 'Jasmin rice');
  // Enter follows the mended text after 1 ms, faster than the scanner's 15, and must still submit
  // the name.
  await tell(field, createEvent.keyDown(field, { key: 'Enter' }), 1);
  // Ended before the check, so that a failing one doesn't leave the binding to later tests.
  endNamedScan();
  expect([field.value, submitted, taken]).toEqual(['Jasmin rice', ['Jasmin rice'], []]);
});

it('a digit too many changes none of the others', async () => {
  const field = open('12345', { inputMode: 'numeric', maxLength: 5 });
  // The 9 lands in the middle of a full field. Cutting "129345" to five would give "12934" and
  // lose the 5, so the old text has to stay.
  await change(field, '129345');
  expect(field.value).toBe('12345');
});
