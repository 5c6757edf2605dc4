import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/Text';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTypeScale } from '@/theme/use-type-scale';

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

/** A date field under its label; two of them share a row. */
export function LabelledDate({ label, children }: { label?: string; children: ReactNode }) {
  const colors = useThemeColor();
  const enlarged = useTypeScale().md / FONT_SIZE.md;
  return (
    <View style={[styles.column, { minWidth: LEAST_WIDTH * enlarged }]}>
      {label ? <Text style={[styles.label, { color: colors.neutralStrong }]}>{label}</Text> : null}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  column: { flexGrow: 1, flexShrink: 1, flexBasis: 0, gap: 6 },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
});
