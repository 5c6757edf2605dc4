import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useMinWidth } from '@/theme/responsive';
import { useTextEnlargement } from '@/theme/use-type-scale';

/** Whether words and button stand side by side. */
export const useHasFootRow = (): boolean => useMinWidth(KIT_WIDE_BREAKPOINT * Math.max(1, useTextEnlargement()));

/** How a document or a detail ends: what it comes to, then the next step. A button is no wider than its words ask for, but on a phone. */
export function FootRow({ words, children }: { words?: ReactNode; children: ReactNode }) {
  const isRow = useHasFootRow();
  return (
    <View style={isRow ? styles.row : styles.stack}>
      {isRow || words ? <View style={isRow && styles.words}>{words}</View> : null}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  words: { flex: 1, minWidth: 0 },
  stack: { gap: 8 },
});
