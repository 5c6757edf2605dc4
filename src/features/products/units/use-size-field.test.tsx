// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { useState } from 'react';
import { expect, it } from 'vitest';
import { useSizeField } from './use-size-field';

const useTyped = (baseName: string, name: string) => {
  const [qty, onChange] = useState('');
  return { qty, ...useSizeField({ name, baseName, qty, onChange }) };
};

it.each([
  ['Bottle', 'Carton', '24', 'Bottles inside', 24],
  ['Carton', 'Bottle', '24', 'Bottles in one Carton', 1 / 24],
  ['Carton', 'Palette', '24', 'Cartons inside', 24],
  ['Kilogram', 'Bag', '12.5', 'Kilograms inside', 12.5],
  ['Bag', 'Kilogram', '12.5', 'Kilograms in one Bag', 1 / 12.5],
  ['Bag', 'Kilogram', '12,50', 'Kilograms in one Bag', 1 / 12.5],
  ['Bag', 'Kilogram', '0.5', 'Kilograms in one Bag', 2],
])('what is priced by the %s also sells by the %s: %s, typed sign by sign', (baseName, name, text, label, factor) => {
  const { result } = renderHook(() => useTyped(baseName, name));
  expect(result.current.field.label).toBe(label);
  for (const sign of text) act(() => result.current.field.onChangeText(result.current.field.value + sign));
  expect([Number(result.current.qty), result.current.field.value]).toEqual([factor, text]);
});

it('turns round what the names don’t tell, and keeps the count', () => {
  const { result } = renderHook(() => useTyped('Box', 'Packet'));
  act(() => result.current.field.onChangeText('10'));
  const turn = () => act(() => result.current.turn?.onPress());
  for (const [label, factor] of [
    ['Packets in one Box', 0.1],
    ['Boxes inside', 10],
  ]) {
    turn();
    expect([result.current.field.label, Number(result.current.qty), result.current.field.value]).toEqual([
      label,
      factor,
      '10',
    ]);
  }
});
