/*
 * Draws the part of a staff form where the place that a member's sales draw on is picked. The role
 * decides what appears: a cashier gets one fixed row, while an agent, manager or storekeeper gets
 * the choices that arrive through `places`, and a storekeeper with choices also gets a switch for
 * selling. The choice isn't kept here: a press hands the parent a copy of `value` with one field
 * changed, and the marks follow once that comes back through the props.
 */
import { StyleSheet, View } from 'react-native';
import { Loaded, type ServerData } from '@/components/data';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Toggle } from '@/components/kit/Toggle';
import { Hint, Label } from '@/components/kit/Words';
import type { SellsFrom, SellsFromPlaces } from '@/lib/staff/job-form';
import {
  SHOP_FLOOR_CHOICE_LABEL,
  SHOP_FLOOR_SUBTITLE,
  STOREKEEPER_NO_WAREHOUSE_COPY,
  storekeeperSellSwitchEnabled,
  storekeeperSellSwitchReason,
} from '@/lib/stock/sells-from';
import { TOUCH_TARGET } from '@/theme/interaction';

interface SellsFromFieldsProps {
  roleKey: string;
  places: ServerData<SellsFromPlaces>;
  value: SellsFrom;
  onChange(value: SellsFrom): void;
  disabled?: boolean;
}

/** Whose stock a member's sales take. */
export function SellsFromFields({ roleKey, places, value, onChange, disabled }: SellsFromFieldsProps) {
  // Returns before the heading, so that this role doesn't get a title with nothing under it.
  if (roleKey === 'team_member') return null;
  // The van that they get in this form is theirs to sell from already.
  if (roleKey === 'agent' && places.data?.choices.length === 0) return null;
  // An agent whose places haven't arrived yet gets this far, since `undefined === 0` is false.
  // Only a list that is known to be empty hides the section.
  return (
    <View style={styles.column}>
      <SectionHeading level={3}>Sells from</SectionHeading>
      {roleKey === 'cashier' ? (
        <RadioRow label={SHOP_FLOOR_CHOICE_LABEL} hint={SHOP_FLOOR_SUBTITLE} checked disabled onPress={() => {}} />
      ) : null}
      {['agent', 'manager', 'storekeeper'].includes(roleKey) ? (
        <Loaded from={places} what="the places">
          {({ choices, warehouses }) => (
            <>
              <RadioRows label="Sells from">
                {choices.map(({ id, label, subtitle }) => (
                  <RadioRow
                    key={id}
                    label={label}
                    hint={subtitle}
                    checked={id === value.locationId}
                    disabled={disabled}
                    onPress={() => onChange({ ...value, locationId: id })}
                  />
                ))}
              </RadioRows>
              {roleKey !== 'agent' && !choices.some(({ kind }) => kind === 'warehouse') ? (
                <Hint>{STOREKEEPER_NO_WAREHOUSE_COPY}</Hint>
              ) : null}
              {roleKey === 'storekeeper' && choices.length > 0 ? (
                <SellSwitch
                  chosen={warehouses.find(({ id }) => id === value.locationId)}
                  isOn={value.canSell}
                  onChange={(canSell) => onChange({ ...value, canSell })}
                  disabled={disabled}
                />
              ) : null}
            </>
          )}
        </Loaded>
      ) : null}
    </View>
  );
}

interface SellSwitchProps {
  chosen: SellsFromPlaces['warehouses'][number] | undefined;
  isOn: boolean;
  onChange(isOn: boolean): void;
  disabled?: boolean;
}

/**
 * `chosen` is undefined while the picked id matches none of the warehouses, so both helpers have
 * to answer for that too. Picking another warehouse replaces only `locationId`: `canSell` is
 * carried over, and a switch that is disabled still shows the value it had.
 */
function SellSwitch({ chosen, isOn, onChange, disabled }: SellSwitchProps) {
  const reason = storekeeperSellSwitchReason(chosen);
  return (
    <View style={styles.switchRow}>
      <View style={styles.words}>
        <Label>Can sell from this warehouse</Label>
        {reason ? <Hint>{reason}</Hint> : null}
      </View>
      <Toggle
        accessibilityLabel="Can sell from this warehouse"
        value={isOn}
        disabled={disabled || !storekeeperSellSwitchEnabled(chosen)}
        onChange={onChange}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  column: { gap: 8 },
  switchRow: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: TOUCH_TARGET },
  words: { flex: 1 },
});
