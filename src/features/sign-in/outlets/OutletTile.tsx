import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/Icon';
import { Card, StatusBadge } from '@/components/kit';
import { StoreTileAvatar } from '@/components/outlets/StoreTileAvatar';
import { Text } from '@/components/Text';
import { jobLabel } from '@/lib/job-roles';
import type { OutletRow } from '@/services/outlet-entry';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface OutletTileProps {
  outlet: OutletRow;
  onPress: () => void;
  disabled?: boolean;
  /** It is the one that somebody just chose. */
  isEntering?: boolean;
}

export function OutletTile({ outlet, onPress, disabled, isEntering }: OutletTileProps) {
  const colors = useThemeColor();
  const { name, role, storeCode, logoUrl, snapshot } = outlet;
  const facts = [jobLabel(role), storeCode && `Code: ${storeCode}`].filter(Boolean).join(' · ');
  return (
    <Card
      accessibilityLabel={`${name}, ${jobLabel(role)}`}
      onPress={disabled ? undefined : onPress}
      style={isEntering && styles.entering}
    >
      <View style={styles.row}>
        <StoreTileAvatar name={name} logoUrl={logoUrl} size={48} />
        <View style={styles.texts}>
          <Text numberOfLines={2} style={[styles.name, { color: colors.neutralStrong }]}>
            {name}
          </Text>
          <Text style={[styles.facts, { color: colors.neutral }]}>{facts}</Text>
          <StatusBadge
            tone={snapshot ? 'success' : 'neutral'}
            label={snapshot ? 'Offline ready' : 'Online only'}
            style={styles.badge}
          />
        </View>
        <Icon name="chevron-forward" size={20} color={colors.neutralSubtle} />
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({
  entering: { opacity: 0.7 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  texts: { flex: 1, gap: 2 },
  name: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  facts: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  badge: { marginTop: 4 },
});
