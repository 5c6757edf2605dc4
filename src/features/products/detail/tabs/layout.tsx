/*
 * Arranges a tab's content in columns that wrap and in lines with a label on the left and a figure
 * on the right.
 */
import { Children, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Body, Hint, layout } from '../../parts';

/** Side by side where the window has room. */
export function Columns({ children }: { children: ReactNode }) {
  return (
    <View style={styles.columns}>
      {Children.map(children, (child) => child && <View style={styles.column}>{child}</View>)}
    </View>
  );
}

/**
 * A value that is missing, null or only spaces shows a dash, while "0" stays, being a non-empty
 * string.
 */
export function Fact({ label, value }: { label: string; value?: string | null }) {
  return (
    <View style={styles.fact}>
      <Hint>{label}</Hint>
      <Body selectable style={[layout.fill, layout.figure, styles.value]}>
        {value?.trim() || '—'}
      </Body>
    </View>
  );
}

/**
 * Two columns need 340 + 12 + 340 = 692 to share a line; with less, the second wraps below.
 */
const styles = StyleSheet.create({
  columns: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-start', gap: 12 },
  column: { flexGrow: 1, flexShrink: 1, flexBasis: 340, minWidth: 0 },
  fact: { flexDirection: 'row', alignItems: 'baseline', gap: 16 },
  value: { textAlign: 'right' },
});
