/*
 * Puts an optional small line of capitals above the shared PageHead and translates the shell's
 * header values into that component's props.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from '@/components/base/Text';
import { PageHead } from '@/components/report/PageHead';
import { useThemeColor } from '@/theme/theme-store';
import type { MerchantPageHeaderValue } from '../shell/context';

interface MerchantPageHeaderProps extends MerchantPageHeaderValue {
  style?: StyleProp<ViewStyle>;
}

/**
 * Whatever isn't named here goes on to PageHead unchanged, so a field added to
 * MerchantPageHeaderValue reaches it too. A null onBack is turned into undefined.
 */
export function MerchantPageHeader({ eyebrow, right, onBack, style, ...words }: MerchantPageHeaderProps) {
  const { neutral } = useThemeColor();
  return (
    <View style={style}>
      {eyebrow ? <Text style={[styles.eyebrow, { color: neutral }]}>{eyebrow}</Text> : null}
      <PageHead {...words} onBack={onBack ?? undefined} headerActionsEnd={right} />
    </View>
  );
}

const styles = StyleSheet.create({
  eyebrow: { marginBottom: 4, fontSize: 12, fontWeight: '800', textTransform: 'uppercase', letterSpacing: 0.8 },
});
