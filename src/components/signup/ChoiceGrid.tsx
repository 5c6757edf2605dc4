/*
 * Lays out its element children as the cells of a wrapping radio group; null, false and bare text
 * are dropped.
 */
import { Children, isValidElement, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSignupLayout } from '@/components/signup';

/** Choices of which one holds: in two columns where there is room. */
export function ChoiceGrid({ label, children }: { label: string; children: ReactNode }) {
  const { canShowTwoColumns } = useSignupLayout();
  return (
    <View role="radiogroup" accessibilityLabel={label} style={styles.grid}>
      {Children.toArray(children)
        .filter(isValidElement)
        .map((choice) => (
          <View key={choice.key} style={[styles.cell, { width: canShowTwoColumns ? '50%' : '100%' }]}>
            {choice}
          </View>
        ))}
    </View>
  );
}

/**
 * The margin of -4 takes back the cells' outer padding of 4, so the edges line up while neighbours
 * stand 8 apart.
 */
const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', margin: -4 },
  cell: { padding: 4 },
});
