// @vitest-environment jsdom
import { cleanup, createEvent, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import type { TextInputProps } from 'react-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PasscodeEntry } from '@/components/account/PasscodeEntry';
import { bindScan } from '@/platform/screen/shortcut-keys.native';
import { TextInput } from './TextInput.native';

// What a phone's build has in their place.
vi.mock('./TextInput', () => import('./TextInput.native'));
vi.mock('@/platform/screen/shortcut-keys', () => import('@/platform/screen/shortcut-keys.native'));

const CODE = '16031000000114';
const SCANNER_MS = 15;
const FINGER_MS = 200;

const taken: string[] = [];
const submitted: string[] = [];
let now = 1000;
let endScan = () => {};

beforeEach(() => {
  for (const list of [taken, submitted]) list.length = 0;
  endScan = bindScan({
    take: (code) => taken.push(code),
    isListening: () => true,
    overDialogs: false,
    fromEmptyFields: false,
    isFallback: false,
  });
});
afterEach(() => {
  endScan();
  cleanup();
});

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

function Lock({ onWhole }: { onWhole: (passcode: string) => void }) {
  const [digits, setDigits] = useState('');
  const change = (next: string) => {
    setDigits(next);
    if (next.length === 6) onWhole(next);
  };
  return <PasscodeEntry takesFocus digits={digits} isBusy={false} onChange={change} />;
}

function open(start: string, input: TextInputProps): HTMLInputElement {
  render(<Field start={start} {...input} />);
  const field = screen.getByLabelText<HTMLInputElement>('Field');
  field.focus();
  return field;
}

/** `stood` is what the phone still has in the field. */
async function type(
  field: HTMLInputElement,
  text: string,
  gapMs: number,
  stood = field.value,
  end = 'Enter',
): Promise<void> {
  const fire = async (event: Event) => {
    now += gapMs;
    fireEvent(field, Object.defineProperty(event, 'timeStamp', { value: now }));
    await null;
  };
  now += 1000;
  const room = field.maxLength < 0 ? text.length : field.maxLength - stood.length;
  for (let typed = 1; typed <= text.length; typed += 1) {
    if (typed > room) now += gapMs;
    else await fire(createEvent.input(field, { target: { value: stood + text.slice(0, typed) } }));
  }
  await fire(createEvent.keyDown(field, { key: end }));
}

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
  await vi.waitFor(() => expect(taken).toEqual([CODE]));
  expect(field.value).toBe('1');
});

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
  for (const code of [CODE, '6031000000183', 'RICE-1']) {
    await type(field, code, SCANNER_MS, '');
    expect(field.value).toBe('');
  }
  // By a scanner that ends its codes without Enter.
  await type(field, '5449000000996', SCANNER_MS, '', 'Shift');
  await vi.waitFor(() => expect(field.value).toBe(''));
  await type(field, '246801', FINGER_MS);
  await vi.waitFor(() => expect(tried).toEqual(['246801']));
});
