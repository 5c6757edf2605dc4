// @vitest-environment jsdom
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { TextInput } from './TextInput';

it('leaves a “1” that was typed over a “1” where it is, for the next digit to follow', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  render(<TextInput selectTextOnFocus value="1" />);
  const field = screen.getByRole<HTMLInputElement>('textbox');
  const selected = () => [field.selectionStart, field.selectionEnd];
  field.focus();
  expect(selected()).toEqual([0, 1]);
  // The caret now stands behind the digit. The field's own `input` event must clear the waiting
  // `select()`, or the timers would bring back [0, 1] and the next digit would replace the first.
  field.setSelectionRange(1, 1);
  fireEvent.input(field);
  vi.runAllTimers();
  expect(selected()).toEqual([1, 1]);
});

it('keeps a passcode from the browser’s password manager, and no password', () => {
  const wordFor = (autoComplete: 'off' | 'current-password') =>
    render(<TextInput secureTextEntry autoComplete={autoComplete} />).container.querySelector('input')?.autocomplete;
  // A hidden field with "off" gets another word; "current-password" goes through as it was given.
  expect(wordFor('off')).toBe('one-time-code');
  expect(wordFor('current-password')).toBe('current-password');
});
