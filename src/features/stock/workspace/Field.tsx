import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from '@/components/base/Text';
import { useStockloomStyles } from './styles';

/** A control under its label, as in every form of the application. */
export function Field({
  label,
  style,
  children,
}: {
  label?: string;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}) {
  const shared = useStockloomStyles();
  return (
    <View style={[styles.field, style]}>
      {label ? <Text style={shared.label}>{label}</Text> : null}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ field: { gap: 4, minWidth: 0 } });
