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
  ['Bottle', 'Carton', 'Bottles inside', 24],
  ['Carton', 'Bottle', 'Bottles in one Carton', 1 / 24],
  ['Carton', 'Palette', 'Cartons inside', 24],
])('what is priced by the %s also sells by the %s', (baseName, name, label, factor) => {
  const { result } = renderHook(() => useTyped(baseName, name));
  expect(result.current.field.label).toBe(label);
  act(() => result.current.field.onChangeText('24'));
  expect([Number(result.current.qty), result.current.field.value]).toEqual([factor, '24']);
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
