/*
 * Lets somebody pick a van for a sales rep, either by creating one or by assigning one from the
 * store's list. The parent holds the choice in `value`; only the typed name and the open help text
 * are kept here. A press on a choice or a change of the name builds a complete assignment and
 * hands it to `onChange`, and the result comes back as the new `value`. The list read from the
 * server feeds the second way and the warning about a van in use.
 */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { useServerData } from '@/components/data';
import { TextField } from '@/components/kit';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { VanInventoryIcon } from '@/components/organisation/navigation/VanOrIonicon';
import { displayVanInventoryName } from '@/lib/field/van-inventory';
import { suggestedRepStockName } from '@/lib/stock/workspace/places';
import type { FieldStockAssignment } from '@/services/session/staff';
import { listFieldStock, type VanInventoryRow } from '@/services/stock/vans';
import { touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface FieldStockAssignStepProps {
  storeId: string;
  /**
   * Null until something is picked, and then neither of the two ways is checked.
   */
  value: FieldStockAssignment | null;
  /**
   * Never gets null: a choice can be swapped for another here, but not taken back.
   */
  onChange(choice: FieldStockAssignment): void;
  /** Whoever gets the van. */
  assigneeLabel: string;
  /** False for a sales rep, who has a van already and may keep it. */
  isRequired: boolean;
  disabled?: boolean;
}

/** The van that a sales rep sells from: a new one, or one that the outlet has. */
export function FieldStockAssignStep(props: FieldStockAssignStepProps) {
  const { storeId, value, onChange, assigneeLabel, isRequired, disabled = false } = props;
  const colors = useThemeColor();
  const [isExplained, setIsExplained] = useState(false);
  // The name in `value` only fills the field at the start. Later changes to it from outside don't
  // reach what is typed.
  const [typed, setTyped] = useState(value?.name ?? '');
  const reading = useServerData(`vans-to-assign:${storeId}`, () => listFieldStock(storeId));
  // Empty while loading and after a failure without data, which keeps "Assign existing" disabled.
  const vans = reading.data ?? [];
  // A blank name leaves the key out instead of sending an empty string: " Van 2 " gives `{ name:
  // 'Van 2' }`, and "  " gives `{}`. Both ways of picking a van spread this in.
  const name = typed.trim() ? { name: typed.trim() } : {};
  const assign = (id: string) => onChange({ action: 'assign', location_id: id, ...name });
  // Found by id in the current list, so it is undefined when that list doesn't have the assigned
  // van. No row is checked then and no warning shows.
  const chosen = value?.action === 'assign' ? vans.find(({ id }) => id === value.location_id) : undefined;

  return (
    <View style={styles.column}>
      <View style={styles.heading}>
        <SectionHeading level={3}>{isRequired ? 'Van Inventory (required)' : 'Van Inventory'}</SectionHeading>
        <Pressable
          role="button"
          accessibilityLabel="Van Inventory slug help"
          accessibilityState={{ expanded: isExplained }}
          hitSlop={touchSlop(18)}
          onPress={() => setIsExplained(!isExplained)}
        >
          <Icon name="help-circle-outline" size={18} color={colors.neutral} />
        </Pressable>
      </View>
      {isExplained ? <Hint>Slug is set when you create; it stays if you reassign.</Hint> : null}
      {isRequired ? null : <Hint>Leave this as it is to keep their van.</Hint>}
      <RadioRows label="Van Inventory">
        <RadioRow
          label="Create new"
          icon="add-circle-outline"
          checked={value?.action === 'create'}
          disabled={disabled}
          onPress={() => onChange({ action: 'create', ...name })}
        />
        <RadioRow
          label="Assign existing"
          mark={<VanInventoryIcon color={value?.action === 'assign' ? colors.primary : colors.neutral} />}
          checked={value?.action === 'assign'}
          disabled={disabled || vans.length === 0}
          onPress={() => {
            // An assignment needs an id at once, so the first van is taken when none is chosen.
            // With a second van already chosen, another press keeps that one.
            const first = chosen ?? vans[0];
            if (first) assign(first.id);
          }}
        />
      </RadioRows>
      {reading.status === 'loading' ? (
        <ActivityIndicator accessibilityLabel="Loading Van Inventory" color={colors.primary} />
      ) : null}
      {reading.error ? <Hint role="alert">Could not load Van Inventory for this outlet.</Hint> : null}
      {reading.status === 'ready' && vans.length === 0 ? <Hint>No existing Van Inventory — create new.</Hint> : null}
      {value?.action === 'create' ? (
        <TextField
          accessibilityLabel="Name of the Van Inventory"
          placeholder={suggestedRepStockName(assigneeLabel)}
          value={typed}
          editable={!disabled}
          onChangeText={(text) => {
            setTyped(text);
            // Built from `text`, since `name` still holds what was typed before this key press.
            // For a blank text the spread gets an empty string, which adds no key.
            onChange({ action: 'create', ...(text.trim() && { name: text.trim() }) });
          }}
        />
      ) : null}
      {value?.action === 'assign' ? (
        <RadioRows label="Existing Van Inventory">
          {vans.map((van) => (
            <RadioRow
              key={van.id}
              label={displayVanInventoryName(van.name)}
              hint={vanLine(van)}
              checked={van === chosen}
              disabled={disabled}
              onPress={() => assign(van.id)}
            />
          ))}
        </RadioRows>
      ) : null}
      {chosen?.in_use ? (
        <Hint role="alert" style={{ color: colors.warningStrong }}>
          {chosen.assignee_name ? `Assigned to ${chosen.assignee_name}` : 'Already assigned'}. Reassign leaves them
          without Van Inventory.
        </Hint>
      ) : null}
    </View>
  );
}

/**
 * Parts that don't apply turn false and are filtered out. Ama with 12 units in use gives "Ama · 12
 * units · In use"; a van with no holder, no units and no use gives just "Unassigned".
 */
const vanLine = ({ assignee_name: holder, unit_count: units, in_use: isInUse }: VanInventoryRow): string =>
  [holder || 'Unassigned', units > 0 && `${units} units`, isInUse && 'In use'].filter(Boolean).join(' · ');

const styles = StyleSheet.create({
  column: { gap: 8 },
  heading: { flexDirection: 'row', alignItems: 'center', gap: 8 },
});
