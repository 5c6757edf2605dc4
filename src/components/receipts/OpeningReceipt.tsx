/*
 * Covers the screen with a spinner while a receipt is being loaded. Dismissing it calls `onClose`,
 * so nobody has to wait for the end; overlay and spinner share one label.
 */
import { ActivityIndicator, StyleSheet } from 'react-native';
import { Overlay } from '@/components/overlays/Overlay';
import { useThemeColor } from '@/theme/theme-store';

const LABEL = 'Opening receipt';

export function OpeningReceipt({ onClose }: { onClose: () => void }) {
  const colors = useThemeColor();
  return (
    <Overlay label={LABEL} onDismiss={onClose} style={[styles.middle, { backgroundColor: colors.backdropOverlay }]}>
      <ActivityIndicator size="large" color={colors.primary} accessibilityLabel={LABEL} />
    </Overlay>
  );
}

const styles = StyleSheet.create({ middle: { alignItems: 'center', justifyContent: 'center' } });
