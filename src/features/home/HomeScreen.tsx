import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { useThemeColor } from '@/theme/theme-store';
import { AgentsHomeScreen } from './field/AgentsHomeScreen';
import { TillHomeScreen } from './TillHomeScreen';

/** Nothing is drawn before it is known whether the person works at the till or on the road. */
export function HomeScreen() {
  const colors = useThemeColor();
  const isInOutlet = useAuthStore((state) => Boolean(state.user?.id && state.selectedStore?.id));
  const hydrated = useWorkspaceModeStore((state) => state.hydrated);
  const isField = useWorkspaceModeStore((state) => state.mode === 'field');
  if (!isInOutlet || hydrated) return isInOutlet && isField ? <AgentsHomeScreen /> : <TillHomeScreen />;
  return (
    <View style={[styles.waiting, { backgroundColor: colors.backgroundStrong }]}>
      <ActivityIndicator accessibilityLabel="Loading" color={colors.primary} />
    </View>
  );
}

const styles = StyleSheet.create({ waiting: { flex: 1, alignItems: 'center', justifyContent: 'center' } });
