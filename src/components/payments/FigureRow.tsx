import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';

interface FigureRowProps {
  label: string;
  figure: string;
  /** The figure that the person came for. */
  isMain?: boolean;
}

export function FigureRow({ label, figure, isMain = false }: FigureRowProps) {
  const colors = useThemeColor();
  return (
    <View style={[styles.row, isMain && styles.main]}>
      <AppText
        variant={isMain ? 'md' : 'sm'}
        weight={isMain ? 'semiBold' : 'regular'}
        style={[styles.label, { color: isMain ? colors.neutralStrong : colors.neutral }]}
      >
        {label}
      </AppText>
      <AppText
        variant={isMain ? 'xl' : 'sm'}
        weight={isMain ? 'bold' : 'medium'}
        style={[styles.figure, { color: colors.neutralStrong }]}
      >
        {figure}
      </AppText>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: 12 },
  main: { alignItems: 'center', flexWrap: 'wrap', rowGap: 0 },
  label: { flexGrow: 1, flexShrink: 1 },
  figure: { flexShrink: 0, fontVariant: ['tabular-nums'] },
});
