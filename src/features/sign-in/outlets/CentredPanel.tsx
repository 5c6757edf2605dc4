import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { Icon, type IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface CentredPanelProps {
  icon: IconName;
  isDanger?: boolean;
  title: string;
  children: ReactNode;
}

/** A whole screen for one thing that the person has to know, with what they can do about it. */
export function CentredPanel({ icon, isDanger = false, title, children }: CentredPanelProps) {
  const colors = useThemeColor();
  return (
    <AppSafeAreaView style={[styles.screen, { backgroundColor: colors.backgroundSoft }]}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.column}>
        <View style={[styles.tile, { backgroundColor: isDanger ? colors.dangerSurface : colors.primarySoft }]}>
          <Icon name={icon} size={36} color={isDanger ? colors.danger : colors.primary} />
        </View>
        <Text role="heading" style={[styles.title, { color: colors.neutralStrong }]}>
          {title}
        </Text>
        {children}
      </ScrollView>
    </AppSafeAreaView>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: {
    flexGrow: 1,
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
});
