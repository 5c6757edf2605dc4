// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { type ComponentType, useState } from 'react';
import { afterEach, expect, it } from 'vitest';
import { DemoInput } from '@/components/organisation/form';
import { FigureInput } from '@/features/stock/workspace/entry/FigureInput';
import { TextField, type TextFieldProps } from './TextField';

type Amount = Pick<TextFieldProps, 'accessibilityLabel' | 'currency' | 'value' | 'onChangeText'>;

afterEach(cleanup);

it.each<[string, ComponentType<Amount>]>([
  ['a form', TextField],
  ['an outlet’s settings', DemoInput],
  ['a delivery', FigureInput],
])('500 francs with a nought behind them are 5,000 in %s, and not 500,000', (_, Input) => {
  let kept = '';
  function Fee() {
    const [value, setValue] = useState('500.00');
    // Set at each render, so after the change event it holds what the input handed to its parent,
    // not what the field shows.
    kept = value;
    return <Input accessibilityLabel="Fee" currency="XOF" value={value} onChangeText={setValue} />;
  }
  render(<Fee />);
  const field = screen.getByLabelText<HTMLInputElement>('Fee');
  // Types behind whatever the field shows. The state starts as "500.00", so only a field that
  // shows "500" ends at "5000"; with the hundredths in sight the text would become "500.000",
  // which reads as thousands.
  fireEvent.change(field, { target: { value: `${field.value}0` } });
  expect(kept).toBe('5000');
});
