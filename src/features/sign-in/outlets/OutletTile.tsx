import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Card, StatusBadge } from '@/components/kit';
import { StoreTileAvatar } from '@/components/outlets/StoreTileAvatar';
import { jobLabel } from '@/lib/access/job-roles';
import type { OutletRow } from '@/services/session/outlet-entry';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useUiDensity } from '@/theme/use-type-scale';

interface OutletTileProps {
  outlet: OutletRow;
  onPress: () => void;
  disabled?: boolean;
  /** The one that somebody just chose. */
  isBusy?: boolean;
  /** It is the one that is open now. */
  isOpen?: boolean;
  /** The person was sent here for this one. */
  isMeant?: boolean;
}

export function OutletTile({ outlet, onPress, disabled, isBusy, isOpen, isMeant }: OutletTileProps) {
  const colors = useThemeColor();
  const { listTitleNumberOfLines } = useUiDensity();
  const { name, role, storeCode, logoUrl, snapshot } = outlet;
  return (
    <Card
      accessibilityLabel={`${name}, ${jobLabel(role)}`}
      onPress={disabled ? undefined : onPress}
      selected={isMeant}
      style={disabled && !isBusy && styles.disabled}
    >
      <View style={styles.row}>
        <StoreTileAvatar name={name} logoUrl={logoUrl} size={48} />
        <View style={styles.texts}>
          <Text numberOfLines={listTitleNumberOfLines} style={[styles.name, { color: colors.neutralStrong }]}>
            {name}
          </Text>
          <View style={styles.facts}>
            <Text style={[styles.fact, { color: colors.neutral }]}>{jobLabel(role)}</Text>
            {storeCode ? <Text style={[styles.fact, { color: colors.neutral }]}>Code: {storeCode}</Text> : null}
          </View>
          <StatusBadge
            tone={isOpen ? 'primary' : snapshot ? 'success' : 'neutral'}
            label={isOpen ? 'Open now' : snapshot ? 'Offline ready' : 'Online only'}
            style={styles.badge}
          />
        </View>
        {isBusy ? (
          <ActivityIndicator size="small" color={colors.primary} accessibilityLabel="Opening" />
        ) : (
          <Icon name="chevron-forward" size={20} color={colors.neutralSubtle} />
        )}
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({
  disabled: { opacity: 0.7 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  texts: { flex: 1, gap: 2 },
  name: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  // A code never breaks in the middle: it moves to the next line whole.
  facts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12 },
  fact: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  badge: { marginTop: 4 },
});
