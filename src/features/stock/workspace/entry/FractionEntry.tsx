/*
 * Lets a fraction be typed as two whole numbers and hands it on as one text with a stroke. The two
 * parts live here, and each edit joins them into a draft for the caller, who does the reading. The
 * preview is a component of its own, so that a field where the fraction is typed directly can show
 * it too.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { fractionPreview } from '@/lib/quantities/entry';
import { useStockloomStyles } from '../styles';
import { FigureInput } from './FigureInput';

/**
 * Signs, points and spaces go as well: "1.5" becomes "15".
 */
const digitsOf = (text: string): string => text.replace(/\D/g, '');

export function FractionPreviewText({ draft, unitLabel }: { draft?: string | null; unitLabel?: string }) {
  const shared = useStockloomStyles();
  // An empty preview renders nothing, not an empty status.
  const preview = fractionPreview(draft, unitLabel);
  return preview ? (
    <Text role="status" accessibilityLabel="Fraction preview" style={shared.meta}>
      {preview}
    </Text>
  ) : null;
}

interface Props {
  unitLabel?: string;
  onDraft(text: string): void;
  disabled?: boolean;
}

/** A phone's number pad has no stroke. */
export function FractionEntry({ unitLabel, onDraft, disabled = false }: Props) {
  const shared = useStockloomStyles();
  const [parts, setParts] = useState({ above: '', below: '' });
  const edit = (part: keyof typeof parts) => (text: string) => {
    // The draft is built from this copy, because parts keeps its old value until the next render.
    const next = { ...parts, [part]: digitsOf(text) };
    setParts(next);
    // Typing 4 and then 10 sends "4/" and then "4/10". When both fields are emptied nothing is
    // sent, so the caller keeps the last draft.
    if (next.above || next.below) onDraft(`${next.above}/${next.below}`);
  };
  const field = { inputMode: 'numeric', editable: !disabled, style: styles.part } as const;
  return (
    <View style={shared.chipLine}>
      <Text style={shared.meta}>Fraction</Text>
      <FigureInput
        {...field}
        accessibilityLabel="Fraction numerator"
        placeholder="4"
        value={parts.above}
        onChangeText={edit('above')}
      />
      <Text style={shared.qty}>/</Text>
      <FigureInput
        {...field}
        accessibilityLabel="Fraction denominator"
        placeholder="10"
        value={parts.below}
        onChangeText={edit('below')}
      />
      <FractionPreviewText draft={`${parts.above}/${parts.below}`} unitLabel={unitLabel} />
    </View>
  );
}

const styles = StyleSheet.create({ part: { width: 56 } });
