/*
 * Pins how typed text becomes a detail's value: commas, a trailing point, blanks and plain text.
 */
import { expect, it } from 'vitest';
import { typedSpecValue } from './spec-form';

it.each([
  ['decimal', '2,5', 2.5],
  ['decimal', '2.', 2],
  ['integer', '1,250', 1250],
  ['integer', '', null],
  ['text', '2,5', '2,5'],
])('reads a category’s %s detail "%s"', (kind, text, value) => expect(typedSpecValue(kind, text)).toBe(value));
