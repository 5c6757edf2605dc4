import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { StoreTileAvatar } from '@/components/outlets/StoreTileAvatar';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import type { OpeningOutlet } from '../outlet-opener';

interface OpeningPanelProps {
  opening: OpeningOutlet;
  logoUrl: string | null;
  onCancel: () => void;
}

/** An outlet on its way to this device. A first download takes a while, so it says how far it is. */
export function OpeningPanel({ opening, logoUrl, onCancel }: OpeningPanelProps) {
  const colors = useThemeColor();
  const { name, message, progress, isCancelling } = opening;
  return (
    <View style={styles.panel}>
      <StoreTileAvatar name={name} logoUrl={logoUrl} size={72} />
      <Text role="heading" style={[styles.name, { color: colors.neutralStrong }]}>
        {name}
      </Text>
      <View
        role="progressbar"
        aria-label={`Opening ${name}`}
        aria-valuenow={Math.round(progress * 100)}
        style={[styles.track, { backgroundColor: colors.surfaceBorder }]}
      >
        <View style={[styles.bar, { backgroundColor: colors.primary, width: `${Math.max(4, progress * 100)}%` }]} />
      </View>
      <View style={styles.now}>
        {/* One step alone can take most of the time. */}
        <ActivityIndicator size="small" color={colors.primary} aria-hidden />
        <Text aria-live="polite" style={[styles.message, { color: colors.neutral }]}>
          {message}
        </Text>
      </View>
      <Button variant="ghost" title="Cancel" disabled={isCancelling || progress === 1} onPress={onCancel} />
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 12, paddingVertical: 32 },
  name: { fontSize: FONT_SIZE.lg, fontWeight: '700', textAlign: 'center' },
  track: { width: '100%', maxWidth: 320, height: 6, borderRadius: 3, marginTop: 12, overflow: 'hidden' },
  bar: { height: 6, borderRadius: 3 },
  now: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  message: { flexShrink: 1, fontSize: FONT_SIZE.md, fontWeight: '400' },
});
