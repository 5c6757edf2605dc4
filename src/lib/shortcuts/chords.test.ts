/*
 * Checks that key events and typed texts end in one spelling of a chord, and that the label and
 * bindability follow from it.
 */
import { expect, it } from 'vitest';
import { chordFromKeyboardEvent, formatChordLabel, isBindableChord, normalizeChord } from './chords';

// Shift is dropped from a bare letter but kept beside Ctrl or on Slash. An event that names no key
// gives an empty chord.
it.each([
  [{ code: 'KeyC', shiftKey: true }, 'KeyC'],
  [{ code: 'KeyS', metaKey: true, shiftKey: true }, 'Ctrl+Shift+KeyS'],
  [{ code: 'Slash', shiftKey: true }, 'Shift+Slash'],
  [{ code: 'NumpadDivide', key: '/' }, 'Slash'],
  [{ code: 'Numpad4' }, 'Digit4'],
  [{ code: 'NumpadEnter', key: 'Enter' }, 'NumpadEnter'],
  [{ key: 'p', shiftKey: true }, 'KeyP'],
  [{ ctrlKey: true }, ''],
])('%j is the chord %j', (event, chord) => expect(chordFromKeyboardEvent(event)).toBe(chord));

it.each([
  ['shift+ctrl+esc', 'Ctrl+Shift+Escape', 'Ctrl+Shift+Esc', true],
  ['Cmd+Option+1', 'Ctrl+Alt+Digit1', 'Ctrl+Alt+1', true],
  ['ctrl+/', 'Ctrl+Slash', 'Ctrl+/', true],
  ['a+b', 'KeyB', 'B', true],
  ['Ctrl+ControlLeft', 'Ctrl+ControlLeft', 'Ctrl+ControlLeft', false],
  ['Ctrl+', '', '—', false],
])('%s is read as %j, shown as %s, bindable: %s', (text, ...expected) => {
  expect([normalizeChord(text), formatChordLabel(text), isBindableChord(text)]).toEqual(expected);
});
