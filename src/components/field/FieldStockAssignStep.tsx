/*
 * Draws the choice between a new van and one from the outlet's list, and reports it through
 * onChange. The choice itself belongs to the parent and comes back as value; only the typed name
 * and the help toggle are kept here. Each report is a whole new choice and not a change to the old
 * one, so going back to 'create' drops the location_id. The list comes from the server, and its
 * loading, failure and emptiness are each shown in their own way.
 */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { useServerData } from '@/components/data';
import { TextField } from '@/components/kit';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { Note } from '@/components/payments/Note';
import { displayVanInventoryName } from '@/lib/field/van-inventory';
import { suggestedRepStockName } from '@/lib/stock/workspace/places';
import { listFieldStock, type VanInventoryRow } from '@/services/stock/vans';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

/** The van that a sales rep gets with the job, as it goes to the server as `field_stock`. */
interface FieldStockChoice {
  action: 'create' | 'assign';
  /**
   * Goes with 'assign' only; 'create' is reported without it.
   */
  location_id?: string;
  /**
   * Left out when blank. The suggested name is only a placeholder in the field and is not reported
   * from here.
   */
  name?: string;
}

interface FieldStockAssignStepProps {
  storeId: string | null;
  /**
   * Null until something is chosen; then neither of the two rows is checked.
   */
  value: FieldStockChoice | null;
  onChange(choice: FieldStockChoice): void;
  disabled?: boolean;
  /** The member's name, for the suggested one. */
  assigneeLabel?: string | null;
  /** Of a sales rep, who may keep the van that they have. */
  repId?: string;
}

/** A new van or one that the outlet has: nobody can be a sales rep without. */
export function FieldStockAssignStep(props: FieldStockAssignStepProps) {
  const { storeId, value, onChange, disabled, assigneeLabel, repId } = props;
  const colors = useThemeColor();
  // The outlet is part of the key, so the vans of one outlet are not taken for those of another.
  const vans = useServerData(storeId && `vans:${storeId}`, () => listFieldStock(storeId ?? ''));
  // Taken from value at mount only. From then on the field leads and the parent follows through
  // onChange.
  const [typedName, setTypedName] = useState(value?.name ?? '');
  const [showsHelp, setShowsHelp] = useState(false);

  // Without an outlet there is nothing to wait for, so 'loading' shows no spinner then.
  const isLoading = storeId !== null && vans.status === 'loading';
  // Being offline counts as a failure here. Creating a van stays possible, as that row doesn't
  // depend on the list.
  const hasFailed = vans.status === 'failed' || vans.status === 'offline';
  // Empty until the vans are there, which also keeps 'Assign existing' disabled.
  const list = vans.status === 'ready' ? vans.data : [];
  // Gives an object to spread, so that a blank name leaves the key out instead of sending an empty
  // string: ' Van 2 ' gives { name: 'Van 2' }, and '   ' gives {}.
  const named = (name: string) => (name.trim() ? { name: name.trim() } : {});
  // 'Assign existing' calls this with the van already chosen, or else with the first of the list;
  // a row below calls it with its own van. The first row is disabled while the list is empty, so
  // there is a van to take.
  const assign = (locationId: string | undefined) =>
    onChange({ action: 'assign', location_id: locationId, ...named(typedName) });
  // Undefined while the list is not ready, or when the chosen van isn't in it; the warning about
  // reassigning then stays away.
  const chosen = list.find((van) => van.id === value?.location_id);
  // Known only once the list is ready, and only where a repId was given. Until then the note about
  // keeping the van is not shown.
  const hasVan = repId !== undefined && list.some((van) => van.assigned_user_id === repId);
  const isAssigning = value?.action === 'assign';
  return (
    <View style={styles.step}>
      <View style={styles.head}>
        <AppText weight="semiBold" style={[styles.fill, { color: colors.neutralStrong }]}>
          {repId ? 'Van Inventory' : 'Van Inventory (required)'}
        </AppText>
        <Pressable
          role="button"
          accessibilityLabel="Van Inventory slug help"
          accessibilityState={{ expanded: showsHelp }}
          onPress={() => setShowsHelp(!showsHelp)}
          style={styles.help}
        >
          <Icon name="help-circle-outline" size={20} color={colors.neutral} />
        </Pressable>
      </View>
      {hasVan ? <Note>Leave this as it is to keep their van.</Note> : null}
      {showsHelp ? <Note>Slug is set when you create; it stays if you reassign.</Note> : null}
      <RadioRows label="Van Inventory">
        <RadioRow
          icon="add-circle-outline"
          label="Create new"
          checked={value?.action === 'create'}
          disabled={disabled}
          onPress={() => onChange({ action: 'create', ...named(typedName) })}
        />
        <RadioRow
          icon="swap-horizontal"
          label="Assign existing"
          checked={isAssigning}
          disabled={disabled || list.length === 0}
          onPress={() => assign((chosen ?? list[0])?.id)}
        />
      </RadioRows>
      {isLoading ? <ActivityIndicator color={colors.primary} accessibilityLabel="Loading Van Inventory" /> : null}
      {hasFailed ? (
        <AppText variant="sm" role="alert" style={{ color: colors.danger }}>
          Could not load Van Inventory for this outlet.
        </AppText>
      ) : null}
      {!isLoading && !hasFailed && list.length === 0 ? <Note>No existing Van Inventory — create new.</Note> : null}
      {value?.action === 'create' ? (
        <TextField
          accessibilityLabel="Van Inventory name"
          value={typedName}
          placeholder={suggestedRepStockName(assigneeLabel)}
          editable={!disabled}
          onChangeText={(name) => {
            // The field keeps the text as typed, or a space between two words would vanish while
            // typing. Only the reported name is trimmed.
            setTypedName(name);
            onChange({ action: 'create', ...named(name) });
          }}
        />
      ) : null}
      {isAssigning ? (
        <RadioRows label="Existing Van Inventory">
          {list.map((van) => (
            <RadioRow
              key={van.id}
              label={displayVanInventoryName(van.name)}
              hint={detailOf(van)}
              checked={van.id === value?.location_id}
              disabled={disabled}
              onPress={() => assign(van.id)}
            />
          ))}
        </RadioRows>
      ) : null}
      {isAssigning && chosen?.in_use ? (
        <AppText variant="sm" style={{ color: colors.warningStrong }}>
          {`${chosen.assignee_name ? `Assigned to ${chosen.assignee_name}` : 'Already assigned'}. Reassign leaves them without Van Inventory.`}
        </AppText>
      ) : null}
    </View>
  );
}

/**
 * Parts that don't apply are false and get filtered out. A van in use by 'Rep A' with 12 units
 * gives 'Rep A · 12 units · In use'; a free and empty one gives just 'Unassigned'.
 */
const detailOf = (van: VanInventoryRow): string =>
  [van.assignee_name || 'Unassigned', van.unit_count > 0 && `${van.unit_count} units`, van.in_use && 'In use']
    .filter(Boolean)
    .join(' · ');

const styles = StyleSheet.create({
  step: { gap: 8 },
  head: { flexDirection: 'row', alignItems: 'center' },
  fill: { flex: 1, minWidth: 0 },
  help: { width: TOUCH_TARGET, height: TOUCH_TARGET, alignItems: 'center', justifyContent: 'center' },
});
