// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { useState } from 'react';
import { expect, it } from 'vitest';
import { useSizeField } from './use-size-field';

const useTyped = (baseName: string, name: string, stored = '') => {
  const [qty, onChange] = useState(stored);
  return { qty, ...useSizeField({ name, baseName, qty, onChange }) };
};

it.each([
  ['Bottle', 'Carton', '24', 'Bottles inside', 24],
  ['Carton', 'Bottle', '24', 'Bottles in one Carton', 1 / 24],
  ['Carton', 'Palette', '24', 'Cartons inside', 24],
  ['Kilogram', 'Bag', '12.5', 'Kilograms inside', 12.5],
  ['Bag', 'Kilogram', '12.5', 'Kilograms in one Bag', 1 / 12.5],
  ['Bag', 'Kilogram', '12,50', 'Kilograms in one Bag', 1 / 12.5],
  ['Bag', 'Kilogram', '7.5', 'Kilograms in one Bag', 1 / 7.5],
  ['Bag', 'Kilogram', '0.5', 'Kilograms in one Bag', 2],
  ['Bag', 'Kilogram', '0.3333', 'Kilograms in one Bag', 1 / 0.3333],
  ['Kilogram', 'Bag', '0.5', 'Kilograms inside', 0.5],
  ['Litre', 'Bottle', '0.5', 'Litres inside', 0.5],
])(
  'what is priced by the %s also sells by the %s: %s, typed and opened again',
  (baseName, name, text, label, factor) => {
    const { result } = renderHook(() => useTyped(baseName, name));
    expect(result.current.field.label).toBe(label);
    for (const sign of text) act(() => result.current.field.onChangeText(result.current.field.value + sign));
    expect([Number(result.current.qty), result.current.field.value]).toEqual([factor, text]);
    const { field } = renderHook(() => useTyped(baseName, name, result.current.qty)).result.current;
    expect([field.label, Number(field.value)]).toEqual([label, Number(text.replace(',', '.'))]);
  },
);

it.each([
  ['Carton', 'Bottle', '0.0417', 'Bottles in one Carton', '24'],
  ['Roll', 'Metre', '0.08', 'Metres in one Roll', '12.5'],
  ['Box', 'Packet', '0.1', 'Packets in one Box', '10'],
  ['Litre', 'Bottle', '0.75', 'Litres inside', '0.75'],
  ['Litre', 'Bottle', String(1 / 3), 'Bottles in one Litre', '3'],
  ['Box', 'Barrel', '20', 'Boxes inside', '20'],
])('of what is stored by the %s, a %s of %s opens as “%s”: %s', (baseName, name, stored, label, value) => {
  const { field, qty } = renderHook(() => useTyped(baseName, name, stored)).result.current;
  expect([field.label, field.value, qty]).toEqual([label, value, stored]);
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
