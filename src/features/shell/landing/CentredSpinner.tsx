/*
 * Fills the space it is given with the theme's soft background and centres a large spinner on it,
 * which screen readers announce as "Loading".
 */
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useThemeColor } from '@/theme/theme-store';

export function CentredSpinner() {
  const colors = useThemeColor();
  return (
    <View style={[styles.screen, { backgroundColor: colors.backgroundSoft }]}>
      <ActivityIndicator size="large" color={colors.primary} accessibilityLabel="Loading" />
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1, alignItems: 'center', justifyContent: 'center' } });
