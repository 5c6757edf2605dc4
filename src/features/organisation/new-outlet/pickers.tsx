/*
 * Three pickers for the steps of a new outlet: a phone number to copy, an outlet to copy listings
 * from and the warehouses to link. Each shows a button that looks like a field and opens a sheet
 * of choices, and keeps for itself whether that sheet is open. The choices about listings and
 * warehouses belong to the parent, which hears of each press at once. The phone picker instead
 * remembers the outlet itself and reports a number only when "Use" is pressed.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Button, Sheet } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { Hint } from '@/components/kit/Words';
import type { CopySource } from '@/lib/organisation/new-outlet';
import { fieldColors, OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface SelectButtonProps {
  text: string;
  /**
   * Says that text is a prompt and not a choice, which draws it in the fainter colour.
   */
  isEmpty: boolean;
  label: string;
  disabled?: boolean;
  onPress: () => void;
}

/**
 * The fixed label says what the button is for, and the text goes along as a hint because the label
 * would otherwise hide the present choice from a screen reader.
 */
function SelectButton({ text, isEmpty, label, disabled = false, onPress }: SelectButtonProps) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      accessibilityHint={text}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.select,
        fieldColors(colors),
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      <Text numberOfLines={1} style={[styles.text, { color: isEmpty ? colors.neutral : colors.neutralStrong }]}>
        {text}
      </Text>
      <Icon name="chevron-down" size={16} color={colors.neutral} />
    </Pressable>
  );
}

interface OutletSheetProps {
  title: string;
  note?: string;
  sources: readonly CopySource[];
  /**
   * Null, or an id that isn't among the sources, leaves all rows unchecked.
   */
  chosenId: string | null;
  /** Null while it is closed. */
  isOpen: boolean;
  onClose: () => void;
  onPick: (id: string) => void;
}

/**
 * One press both chooses and closes, as just one outlet can be picked. Pressing the outlet that is
 * already checked reports it again and closes the sheet.
 */
const OutletSheet = ({ title, note, sources, chosenId, isOpen, onClose, onPick }: OutletSheetProps) => (
  <Sheet visible={isOpen} onClose={onClose} title={title} scroll>
    <View style={styles.sheet}>
      {note ? <Hint>{note}</Hint> : null}
      <RadioRows label={title}>
        {sources.map(({ id, name }) => (
          <RadioRow
            key={id}
            label={name}
            checked={id === chosenId}
            onPress={() => {
              // The choice is reported before the sheet closes, so closing code in a parent can
              // count on the pick having been passed on.
              onPick(id);
              onClose();
            }}
          />
        ))}
      </RadioRows>
    </View>
  </Sheet>
);

interface PickerProps {
  sources: readonly CopySource[];
  disabled: boolean;
}

/**
 * Choosing an outlet here doesn't touch the form yet. It decides which number the "Use" button
 * would hand over, so a look through the outlets can't overwrite a typed phone.
 */
export function PhoneCopyFromOutletPicker({
  sources,
  disabled,
  onUse,
}: PickerProps & { onUse: (phone: string) => void }) {
  const [isOpen, setIsOpen] = useState(false);
  // Null until somebody picks. It stays apart from the outlet shown, which may be the first one by
  // default.
  const [pickedId, setPickedId] = useState<string | null>(null);
  // Falls back to the first source before any pick, and also when the picked outlet is no longer
  // in the list. With no sources at all it is undefined, and the button then shows its prompt.
  const chosen = sources.find(({ id }) => id === pickedId) ?? sources[0];
  // Undefined for an outlet without a number and empty for a blank one. Both disable "Use", and
  // its handler checks again before passing the trimmed number on.
  const phone = chosen?.phone?.trim();
  return (
    <View style={styles.column}>
      <Hint>Copy number from another outlet</Hint>
      <View style={styles.row}>
        <SelectButton
          text={chosen?.name ?? 'Select outlet'}
          isEmpty={!chosen}
          label="Select outlet to copy phone from"
          disabled={disabled || sources.length === 0}
          onPress={() => setIsOpen(true)}
        />
        <Button
          title="Use"
          variant="outline"
          accessibilityLabel="Use selected outlet phone number"
          disabled={disabled || !phone}
          onPress={() => phone && onUse(phone)}
        />
      </View>
      <OutletSheet
        title="Copy from outlet"
        sources={sources}
        chosenId={chosen?.id ?? null}
        isOpen={isOpen}
        onClose={() => setIsOpen(false)}
        onPick={setPickedId}
      />
    </View>
  );
}

export function ListingsCopyOutletPicker({
  sources,
  disabled,
  sourceId,
  onPick,
}: PickerProps & { sourceId: string | null; onPick: (id: string) => void }) {
  const [isOpen, setIsOpen] = useState(false);
  // No fallback to the first source here, unlike the phone picker: a pick takes effect at once, so
  // showing an outlet that the parent doesn't hold would mislead. A null sourceId shows the
  // prompt.
  const picked = sources.find(({ id }) => id === sourceId);
  return (
    <View style={styles.column}>
      <Hint>Copy from</Hint>
      <View style={styles.row}>
        <SelectButton
          text={picked?.name ?? 'Select outlet'}
          isEmpty={!picked}
          label="Select outlet to copy listings from"
          disabled={disabled || sources.length === 0}
          onPress={() => setIsOpen(true)}
        />
      </View>
      <OutletSheet
        title="Copy listings from"
        note="Listings and outlet prices only — stock stays at zero here."
        sources={sources}
        chosenId={sourceId}
        isOpen={isOpen}
        onClose={() => setIsOpen(false)}
        onPick={onPick}
      />
    </View>
  );
}

interface LinkWarehousesPickerProps {
  warehouses: readonly { id: string; name: string; is_default: boolean }[];
  /**
   * Owned by the parent. The picker reads from it which rows are ticked and how many to name on
   * the button.
   */
  linkedIds: readonly string[];
  disabled: boolean;
  /**
   * Gets the id alone, for ticking and for unticking; the parent has to work out which one it is
   * from its own list.
   */
  onToggle: (id: string) => void;
}

/**
 * The sheet stays open between ticks, as several warehouses may be linked. "Done" merely closes
 * it: each tick has already reached the parent, so closing in another way loses nothing.
 */
export function LinkWarehousesPicker({ warehouses, linkedIds, disabled, onToggle }: LinkWarehousesPickerProps) {
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  // Counts the linked ids and not the ticked rows on view. The button reads "Select warehouses" at
  // 0, "1 warehouse selected" at 1 and "3 warehouses selected" at 3.
  const count = linkedIds.length;
  return (
    <View style={styles.row}>
      <SelectButton
        text={count === 0 ? 'Select warehouses' : `${count} ${count === 1 ? 'warehouse' : 'warehouses'} selected`}
        isEmpty={count === 0}
        label="Select warehouses to link"
        disabled={disabled}
        onPress={() => setIsOpen(true)}
      />
      <Sheet
        visible={isOpen}
        onClose={close}
        title="Warehouses to link"
        scroll
        footer={<Button title="Done" accessibilityLabel="Done selecting warehouses" onPress={close} />}
      >
        <Hint>Tick all warehouses this shop can receive stock from.</Hint>
        {warehouses.map(({ id, name, is_default }) => (
          <CheckRow
            key={id}
            label={is_default ? `${name} (Default)` : name}
            checked={linkedIds.includes(id)}
            onChange={() => onToggle(id)}
          />
        ))}
      </Sheet>
    </View>
  );
}

/**
 * In select and text, flex with a limited width makes a long outlet name end within its one line
 * and leaves room for the chevron and for a button beside it.
 */
const styles = StyleSheet.create({
  column: { gap: 8 },
  row: { flexDirection: 'row', gap: 8 },
  sheet: { gap: 12 },
  select: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  text: { flex: 1, fontSize: FONT_SIZE.md, fontWeight: '500' },
  pressed: { opacity: OPACITY.pressed },
  disabled: { opacity: OPACITY.disabled },
});
