import { useState } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { ASSIGNED_STORES_PREVIEW_COUNT, summarizeAssignedStores } from '@/lib/organisation/assigned-stores';
import { touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface AssignedStoresDisclosureProps {
  names: readonly string[];
  emptyLabel?: string;
  previewCount?: number;
  textStyle?: StyleProp<TextStyle>;
  chevronColor?: string;
}

/** The outlets that use a catalog, warehouse or supplier: the first few, and the rest behind a press. */
export function AssignedStoresDisclosure({
  names,
  emptyLabel = 'None assigned',
  previewCount = ASSIGNED_STORES_PREVIEW_COUNT,
  textStyle,
  chevronColor,
}: AssignedStoresDisclosureProps) {
  const { neutral } = useThemeColor();
  const [isOpen, setIsOpen] = useState(false);
  const stores = summarizeAssignedStores(names, previewCount);
  const text = [styles.text, { color: neutral }, textStyle];
  if (!stores.expandable) return <Text style={text}>{stores.names.join(', ') || emptyLabel}</Text>;
  return (
    <Pressable
      role="button"
      accessibilityLabel={isOpen ? 'Hide assigned stores' : `Show assigned stores, ${stores.hiddenCount} more`}
      accessibilityState={{ expanded: isOpen }}
      hitSlop={touchSlop(FONT_SIZE.lg)}
      onPress={(event) => {
        // It stands in rows that lead elsewhere.
        event.stopPropagation();
        setIsOpen(!isOpen);
      }}
      style={styles.row}
    >
      <View style={styles.names}>
        {isOpen ? (
          <Text style={text}>{stores.names.join('\n')}</Text>
        ) : (
          <Text style={text}>
            {stores.previewNames.join(', ')}
            <Text style={[text, styles.more]}>{` +${stores.hiddenCount} more`}</Text>
          </Text>
        )}
      </View>
      <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={16} color={chevronColor ?? neutral} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'flex-start', gap: 6 },
  names: { flexShrink: 1 },
  text: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  more: { fontWeight: '700' },
});
