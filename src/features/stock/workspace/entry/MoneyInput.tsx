/*
 * Edits an amount of money as text while the caller holds it as a number. Each keystroke is
 * formatted, kept as a draft and reported as the number parsed from it. On blur the draft is
 * dropped, and the field shows the caller's value again in its resting form.
 */
import { useState } from 'react';
import { Text } from '@/components/base/Text';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import {
  dollarsToCents,
  formatMoneyInput,
  getCurrencySymbol,
  groupedFieldAmount,
  parseMoneyToNumber,
} from '@/lib/money';
import { Field } from '../Field';
import { useStockloomStyles } from '../styles';
import { FigureInput } from './FigureInput';

interface Props {
  /** In whole units of the outlet's currency. */
  value: number;
  onChange(value: number): void;
  accessibilityLabel: string;
  blankWhenZero?: boolean;
  infieldLabel?: string;
}

export function MoneyInput({ value, onChange, accessibilityLabel, blankWhenZero, infieldLabel }: Props) {
  const shared = useStockloomStyles();
  const { currencyCode } = useOutletMoney();
  // Null means that nobody is typing and the resting text is shown.
  const [draft, setDraft] = useState<string | null>(null);
  // A value that is not finite is shown like zero: blank if the caller asked for that, otherwise
  // "0.00".
  const resting =
    Number.isFinite(value) && value !== 0
      ? groupedFieldAmount(dollarsToCents(value), currencyCode)
      : blankWhenZero
        ? ''
        : '0.00';
  const edit = (text: string) => {
    // The formatter also gets the text shown until now, which is the resting text at the first
    // keystroke.
    const shown = formatMoneyInput(text, false, draft ?? resting);
    setDraft(shown);
    onChange(parseMoneyToNumber(shown));
  };
  return (
    <Field label={infieldLabel}>
      <FigureInput
        accessibilityLabel={accessibilityLabel}
        inputMode="decimal"
        placeholder="0.00"
        align="right"
        leading={<Text style={shared.meta}>{getCurrencySymbol(currencyCode)}</Text>}
        currency={currencyCode}
        value={draft ?? resting}
        onChangeText={edit}
        onBlur={() => setDraft(null)}
      />
    </Field>
  );
}
