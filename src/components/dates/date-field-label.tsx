import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTextEnlargement } from '@/theme/use-type-scale';

export interface DatePickerFieldProps {
  /** "YYYY-MM-DD", or nothing. */
  value?: string | null;
  onChange: (ymd: string) => void;
  label?: string;
  placeholder?: string;
  min?: string;
  max?: string;
}

/** Narrower ones cut the year. */
const LEAST_WIDTH = 145;
const LABEL_LINE = 17;
const GAP = 6;

/** A date field under its label; two of them share a row. */
export function LabelledDate({ label, children }: { label?: string; children: ReactNode }) {
  const colors = useThemeColor();
  const enlarged = useTextEnlargement();
  // Its share of a row starts from nothing; in a column that would be its height.
  const minHeight = TOUCH_TARGET + (label ? LABEL_LINE * enlarged + GAP : 0);
  return (
    <View style={[styles.column, { minWidth: LEAST_WIDTH * enlarged, minHeight }]}>
      {label ? <Text style={[styles.label, { color: colors.neutralStrong }]}>{label}</Text> : null}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  column: { flexGrow: 1, flexShrink: 1, flexBasis: 0, gap: GAP },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600', lineHeight: LABEL_LINE },
});
