import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';
import { Button } from './Button';
import { FilterChip } from './FilterChip';
import { Sheet } from './Sheet';

/** What narrows a list, beside its search: the period first, then "Filters". */
export const FilterBar = ({ children }: { children: ReactNode }) => <View style={styles.bar}>{children}</View>;

/** Opens a list's filters, and says how many of them narrow it. */
export function FiltersChip({ count = 0, onPress }: { count?: number; onPress(): void }) {
  return (
    <FilterChip
      label={count > 0 ? `Filters (${count})` : 'Filters'}
      iconName="options-outline"
      selected={count > 0}
      onPress={onPress}
    />
  );
}

interface FiltersSheetProps {
  /** Back to how the list is at first. */
  onReset?(): void;
  /** For choices that only hold from here on; without it they hold at once. */
  onApply?(): void;
  onClose(): void;
  children: ReactNode;
}

export function FiltersSheet({ onReset, onApply, onClose, children }: FiltersSheetProps) {
  const footer = (
    <View style={styles.footer}>
      {onReset ? <Button variant="secondary" title="Reset" onPress={onReset} style={styles.grows} /> : null}
      <Button title={onApply ? 'Apply' : 'Done'} onPress={onApply ?? onClose} style={styles.grows} />
    </View>
  );
  return (
    <Sheet visible scroll title="Filters" onClose={onClose} footer={footer}>
      <View style={styles.groups}>{children}</View>
    </Sheet>
  );
}

interface FilterGroupProps {
  title: string;
  /** Spoken in place of the title. */
  label?: string;
  children: ReactNode;
}

/** One question of the sheet, with its answers as chips. */
export function FilterGroup({ title, label = title, children }: FilterGroupProps) {
  const colors = useThemeColor();
  return (
    <View role="group" aria-label={label} style={styles.group}>
      <AppText variant="sm" weight="bold" style={{ color: colors.neutral }}>
        {title}
      </AppText>
      <View style={styles.bar}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  groups: { gap: 16 },
  group: { gap: 8 },
  footer: { flexDirection: 'row', gap: 8, marginTop: 16 },
  grows: { flexGrow: 1 },
});
