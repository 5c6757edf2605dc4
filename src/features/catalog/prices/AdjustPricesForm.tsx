/*
 * Edits one rule for changing many prices: its kind, its direction, its figure and, for a price
 * book, the price to start from. The rule is held by the parent, and each control hands back a
 * whole new one through onChangeOp. The one thing kept here is the text in the value field,
 * because the rule holds a number and half-typed text would be lost on the way through it.
 */
import { use, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Card, TextField } from '@/components/kit';
import { OptionRow } from '@/components/kit/OptionRow';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { opMessage, opNumber, readOpText, withOpNumber, writeOpNumber } from '@/lib/pricing/session/op-value';
import type { PriceOp } from '@/lib/pricing/session/review';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { PriceCurrency, usePriceSign } from './parts';
import { EMPTY_OPS } from './price-session';

/**
 * A function, since the labels carry the currency sign. Each kind here also has to exist in
 * EMPTY_OPS, which supplies the new rule when it is picked.
 */
const kindsIn = (sign: string) =>
  [
    { kind: 'percent', label: 'Percentage change', hint: 'Increase or decrease by %' },
    { kind: 'amount', label: `Fixed amount (${sign})`, hint: `Add or subtract ${sign}` },
    { kind: 'exact', label: 'Set exact price', hint: `Set one ${sign} price` },
  ] as const;

const STARTS = [
  { value: 'current', label: 'Current book price', hint: 'Blank cells fall back to the public catalog price.' },
  { value: 'public', label: 'Public catalog price', hint: 'Calculate from each unit’s public catalog price.' },
] as const;

interface AdjustPricesFormProps {
  op: PriceOp;
  onChangeOp(op: PriceOp): void;
  /**
   * Shown as the checked row under "Start from". That card is drawn when onChangeStartValue is
   * given, so without the handler this value has no effect.
   */
  startValue?: 'current' | 'public';
  /** Only a price book has a choice of where to start from. */
  onChangeStartValue?: (startValue: 'current' | 'public') => void;
  loading: boolean;
  /**
   * Asked when the value is submitted from the keyboard. The form draws no button for it.
   */
  canPreview: boolean;
  onSubmit(): void;
  /** Beside the value: which units it is for. */
  children?: React.ReactNode;
}

/** One rule for the prices of many units. */
export function AdjustPricesForm({ op, onChangeOp, startValue, onChangeStartValue, ...form }: AdjustPricesFormProps) {
  const { isMobile } = useResponsive();
  const sign = usePriceSign();
  // Pressing the kind that is already chosen does nothing, so the figure isn't wiped. Another kind
  // replaces the rule with its empty one, and the key on the value field remounts it, so text
  // typed as a percentage can't turn up as an amount of money.
  return (
    <View style={[styles.cards, !isMobile && styles.beside]}>
      <Card style={[styles.card, !isMobile && styles.share]}>
        <SectionHeading inCard>How to change prices</SectionHeading>
        <RadioRows label="How to change prices">
          {kindsIn(sign).map(({ kind, label, hint }) => (
            <RadioRow
              key={kind}
              label={label}
              hint={hint}
              checked={op.kind === kind}
              disabled={form.loading}
              onPress={() => op.kind !== kind && onChangeOp(EMPTY_OPS[kind])}
            />
          ))}
        </RadioRows>
      </Card>
      <Card style={[styles.card, !isMobile && styles.share]}>
        <SectionHeading inCard>By how much</SectionHeading>
        <Direction op={op} disabled={form.loading} onChange={onChangeOp} />
        <OpValueInput
          key={op.kind}
          op={op}
          disabled={form.loading}
          canPreview={form.canPreview}
          onChangeOp={onChangeOp}
          onSubmit={form.onSubmit}
        />
        {form.children}
      </Card>
      {onChangeStartValue ? (
        <Card style={[styles.card, !isMobile && styles.share]}>
          <SectionHeading inCard>Start from</SectionHeading>
          <RadioRows label="Start from">
            {STARTS.map(({ value, label, hint }) => (
              <RadioRow
                key={value}
                label={label}
                hint={hint}
                checked={startValue === value}
                disabled={form.loading}
                onPress={() => onChangeStartValue(value)}
              />
            ))}
          </RadioRows>
        </Card>
      ) : null}
    </View>
  );
}

/**
 * An exact price has no direction, so nothing is drawn for it. The other kinds keep their figure
 * when the direction changes, because the rest of the rule is spread into the new one.
 */
function Direction({ op, disabled, onChange }: { op: PriceOp; disabled: boolean; onChange(op: PriceOp): void }) {
  if (op.kind === 'exact') return null;
  if (op.kind === 'amount') {
    return (
      <OptionRow
        label="Direction"
        disabled={disabled}
        options={[
          { value: 'add', label: 'Add' },
          { value: 'subtract', label: 'Subtract' },
        ]}
        value={op.direction}
        onChange={(direction) => onChange({ ...op, direction })}
      />
    );
  }
  // Percentage is what remains here. It has its own pair of direction values, so the row can't be
  // shared with the fixed amount.
  return (
    <OptionRow
      label="Direction"
      disabled={disabled}
      options={[
        { value: 'increase', label: 'Increase' },
        { value: 'decrease', label: 'Decrease' },
      ]}
      value={op.direction}
      onChange={(direction) => onChange({ ...op, direction })}
    />
  );
}

/**
 * Keyed by the rule's kind, so a new kind needs an entry here too.
 */
const fieldsIn = (sign: string) => ({
  percent: { label: 'Percentage', spoken: 'Percentage', placeholder: 'e.g. 10' },
  amount: { label: `Amount (${sign})`, spoken: `Fixed amount in ${sign}`, placeholder: '0.00' },
  exact: { label: `New price (${sign})`, spoken: `Exact price in ${sign}`, placeholder: '0.00' },
});

interface OpValueInputProps {
  op: PriceOp;
  disabled: boolean;
  canPreview: boolean;
  onChangeOp(op: PriceOp): void;
  onSubmit(): void;
}

/** Keeps what is typed as long as the rule's figure is the one that it reads as. */
export function OpValueInput({ op, disabled, canPreview, onChangeOp, onSubmit }: OpValueInputProps) {
  const colors = useThemeColor();
  const currency = use(PriceCurrency);
  const sign = usePriceSign();
  // Remembers the raw text, the number that it was read as and the rule's number just before. Null
  // until something is typed.
  const [typed, setTyped] = useState<{ text: string; parsed: number; before: number } | null>(null);
  const value = opNumber(op);
  // Typing 12 over 10 keeps the text while the rule is at 12, or still at 10 because the parent
  // hasn't taken the change yet. If the rule is set to 25 from elsewhere, neither number matches
  // and the field shows 25. Object.is is used because it also matches NaN with NaN, which ===
  // doesn't.
  const isTyped = typed !== null && (Object.is(value, typed.parsed) || Object.is(value, typed.before));
  const text = isTyped ? typed.text : writeOpNumber(op);
  const { label, spoken, placeholder } = fieldsIn(sign)[op.kind];
  // Judged with the text on show and not the number alone. An error goes to the field itself, and
  // any other message stands below it.
  const { tone, message } = opMessage(op, text, currency);
  return (
    <View style={styles.value}>
      <TextField
        label={label}
        accessibilityLabel={spoken}
        placeholder={placeholder}
        inputMode="decimal"
        returnKeyType="done"
        editable={!disabled}
        currency={op.kind === 'percent' ? null : currency}
        value={text}
        error={tone === 'error' ? message : undefined}
        leading={op.kind === 'percent' ? undefined : <Hint style={styles.currency}>{sign}</Hint>}
        trailing={op.kind === 'percent' ? <Hint>%</Hint> : undefined}
        onChangeText={(written) => {
          const parsed = readOpText(op.kind, written);
          // The number from this render is stored as the one before, so that the text survives
          // until the parent passes the new rule down.
          setTyped({ text: written, parsed, before: value });
          onChangeOp(withOpNumber(op, parsed));
        }}
        onSubmitEditing={() => canPreview && onSubmit()}
      />
      {tone === 'error' ? null : <Hint style={tone === 'warning' && { color: colors.warningStrong }}>{message}</Hint>}
    </View>
  );
}

const styles = StyleSheet.create({
  cards: { gap: 12, paddingBottom: 12 },
  beside: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start' },
  card: { gap: 12 },
  share: { flexGrow: 1, flexShrink: 1, flexBasis: 300 },
  value: { gap: 6 },
  currency: { marginRight: 8 },
});
