import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/AppSafeAreaView';
import { Icon, type IconName } from '@/components/Icon';
import { Button } from '@/components/kit';
import { Text } from '@/components/Text';
import { signOutAndLeave } from '@/services/session/unauthenticated-landing';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface HoldingPanelProps {
  icon: IconName;
  title: string;
  text: string;
  isChecking: boolean;
  onCheck: () => void;
  children?: ReactNode;
}

/** For somebody who has to wait for another person. It looks again by itself, and nobody is locked in. */
export function HoldingPanel({ icon, title, text, isChecking, onCheck, children }: HoldingPanelProps) {
  const colors = useThemeColor();
  return (
    <AppSafeAreaView style={[styles.screen, { backgroundColor: colors.backgroundSoft }]}>
      <View style={styles.column}>
        <View style={[styles.tile, { backgroundColor: colors.primarySoft }]}>
          <Icon name={icon} size={36} color={colors.primary} />
        </View>
        <Text role="heading" style={[styles.title, { color: colors.neutralStrong }]}>
          {title}
        </Text>
        <Text style={[styles.text, { color: colors.neutral }]}>{text}</Text>
        <Button size="lg" title="Check again" loading={isChecking} onPress={onCheck} style={styles.check} />
        {children}
        <Button variant="ghost" title="Sign out" onPress={() => void signOutAndLeave()} />
      </View>
    </AppSafeAreaView>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: {
    flex: 1,
    width: '100%',
    maxWidth: 440,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    padding: 24,
  },
  tile: { width: 80, height: 80, borderRadius: 24, alignItems: 'center', justifyContent: 'center', marginBottom: 8 },
  title: { fontSize: FONT_SIZE.xl, fontWeight: '700', textAlign: 'center' },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 24, textAlign: 'center' },
  check: { minWidth: 220, marginTop: 12 },
});
