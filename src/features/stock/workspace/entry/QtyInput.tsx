import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePlace } from '@/components/place';
import { quantityDraftChange } from '@/lib/cart/sell-quantity';
import { formatObservedQuantity } from '@/lib/quantities/base';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { FigureInput } from './FigureInput';
import { FractionEntry, FractionPreviewText } from './FractionEntry';

export interface QtyInputProps {
  /** What can't be read is not a number; half a piece stays 0.5. The save refuses both in words. */
  value: number;
  onChange(value: number): void;
  accessibilityLabel: string;
  compact?: boolean;
  blankWhenZero?: boolean;
  /** Takes the rest of its row. */
  fill?: boolean;
  width?: number;
  allowFraction?: boolean;
  /** False where a row has no room for numerator and denominator: "2.5" and "1/3" can still be typed. */
  withFractionEntry?: boolean;
  unitLabel?: string;
  placeholder?: string;
  leading?: ReactNode;
  /** For a product that was chosen a moment ago: how much of it comes next. */
  autoFocus?: boolean;
}

export function QtyInput(props: QtyInputProps) {
  const { value, onChange, allowFraction = false, withFractionEntry = true, unitLabel, fill } = props;
  const { currencyCode } = usePlace();
  const [typed, setTyped] = useState<{ draft: string; stored: number; isComposed: boolean } | null>(null);
  const width = (props.compact ? 56 : Math.max(64, props.width ?? 80)) * useTextEnlargement();
  // A value that the caller has set since wins over what was typed.
  const draft = typed && Object.is(typed.stored, value) ? typed.draft : null;
  const resting = Number.isFinite(value) ? formatObservedQuantity(value) : '?';

  const edit = (text: string, isComposed = false) => {
    const { draft, stored } = quantityDraftChange(text, allowFraction, currencyCode);
    setTyped({ draft, stored, isComposed });
    onChange(stored);
  };

  return (
    <View style={[styles.stack, fill && styles.fill]}>
      <FigureInput
        accessibilityLabel={props.accessibilityLabel}
        inputMode={allowFraction ? 'decimal' : 'numeric'}
        maxLength={12}
        placeholder={props.placeholder ?? '0'}
        leading={props.leading}
        autoFocus={props.autoFocus}
        value={draft ?? (props.blankWhenZero && value === 0 ? '' : resting)}
        onChangeText={(text) => edit(text)}
        onBlur={() => setTyped((last) => (Number.isNaN(last?.stored) ? last : null))}
        style={fill ? null : { width }}
      />
      {typed?.isComposed ? null : <FractionPreviewText draft={draft} unitLabel={unitLabel} />}
      {allowFraction && withFractionEntry ? (
        <FractionEntry unitLabel={unitLabel} onDraft={(text) => edit(text, true)} />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ stack: { gap: 8 }, fill: { flex: 1, minWidth: 48 } });
