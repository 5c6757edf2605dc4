/*
 * Draws an editable row for each pack of the guided form: name, count, price, channels, and
 * buttons to move or remove it. It keeps no state; an edit, a move or a removal builds a whole new
 * list and gives it to onChange. Edits and moves share one helper, putAt, which takes the pack out
 * and puts it back at some place.
 */
import { StyleSheet, View } from 'react-native';
import { TextField } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { useThemeColor } from '@/theme/theme-store';
import { layout } from '../../parts';
import { ChannelOption } from '../editor/rows';
import { fieldRow, MoneyField, NumberField } from '../NumberField';
import type { PackRow } from './guided-form';

interface PackRowsProps {
  packs: readonly PackRow[];
  baseUnitLabel: string;
  /**
   * Makes the fields read-only and the channels disabled, and takes the move and remove buttons
   * away altogether.
   */
  isLocked: boolean;
  onChange(packs: PackRow[]): void;
}

/**
 * Name and price are passed on as typed, but the count is stripped to its digits, so "12 pcs"
 * becomes "12" and a cleared field an empty text.
 */
export function PackRows({ packs, baseUnitLabel, isLocked, onChange }: PackRowsProps) {
  const colors = useThemeColor();
  return packs.map((pack, position) => {
    // Left out by identity, so one object must not be in the list twice. Its length equals the
    // last position, which is how the "down" button knows that it is at the end.
    const others = packs.filter((other) => other !== pack);
    // Places count in the list without this pack. With A, B, C and B at 1, the others are A, C:
    // putAt(0) gives B, A, C, and putAt(2) gives A, C, B. The first place cannot move up and the
    // last cannot move down, as their buttons are disabled.
    const putAt = (to: number, row = pack) => onChange([...others.slice(0, to), row, ...others.slice(to)]);
    // Put back at its own place with the id unchanged. The id is the React key, so the row stays
    // mounted and the field keeps its focus while somebody types.
    const change = (fields: Partial<PackRow>) => putAt(position, { ...pack, ...fields });
    return (
      <View key={pack.id} style={[layout.stack, styles.pack, { borderColor: colors.surfaceBorder }]}>
        <View style={styles.head}>
          <TextField
            accessibilityLabel="Pack name"
            placeholder="Pack name"
            value={pack.name}
            editable={!isLocked}
            onChangeText={(name) => change({ name })}
            containerStyle={layout.fill}
          />
          {isLocked ? null : (
            <>
              <IconButton
                icon="arrow-up"
                label="Move pack up"
                disabled={position === 0}
                onPress={() => putAt(position - 1)}
              />
              <IconButton
                icon="arrow-down"
                label="Move pack down"
                disabled={position === others.length}
                onPress={() => putAt(position + 1)}
              />
              <IconButton icon="trash-outline" label={`Remove ${pack.name}`} onPress={() => onChange(others)} />
            </>
          )}
        </View>
        <View style={fieldRow}>
          <NumberField
            label={`${baseUnitLabel}s inside`}
            inputMode="numeric"
            placeholder="0"
            value={pack.qty}
            editable={!isLocked}
            onChangeText={(text) => change({ qty: text.replace(/\D/g, '') })}
          />
          <MoneyField
            label="Sell price"
            placeholder="0.00"
            value={pack.price}
            editable={!isLocked}
            onChangeText={(price) => change({ price })}
          />
        </View>
        <View style={fieldRow}>
          <ChannelOption
            icon="storefront-outline"
            title="POS"
            hint="At the till"
            value={pack.posEnabled}
            disabled={isLocked}
            onValueChange={(posEnabled) => change({ posEnabled })}
          />
          <ChannelOption
            icon="globe-outline"
            title="Online"
            hint="In the online shop"
            value={pack.marketplaceEnabled}
            disabled={isLocked}
            onValueChange={(marketplaceEnabled) => change({ marketplaceEnabled })}
          />
        </View>
      </View>
    );
  });
}

const styles = StyleSheet.create({
  pack: { paddingBottom: 12, borderBottomWidth: 1 },
  head: { flexDirection: 'row', alignItems: 'center' },
});
