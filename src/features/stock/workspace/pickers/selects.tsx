/*
 * Offers two ways to choose one option from a short list: as chips that are all in view, or as a
 * button that opens an anchored menu. Both are controlled by the parent, which passes `value` and
 * gets the pressed id through `onChange`. The searching picker builds on the same choice props.
 */
import { StyleSheet, View } from 'react-native';
import { AnchoredMenu, FilterChip } from '@/components/kit';
import { Field } from '../Field';
import { useStockloomStyles } from '../styles';
import type { SelectOption } from './options';
import { PickerButton } from './PickerButton';

/**
 * `fill` is taken out before the rest goes to `FilterChip`, and becomes a style: the chip then
 * grows with its line but is never narrower than 108.
 */
export function Chip({ fill, ...chip }: { label: string; selected?: boolean; onPress(): void; fill?: boolean }) {
  return <FilterChip {...chip} style={fill && styles.growing} />;
}

export interface ChoiceProps {
  value: string | null | undefined;
  options: readonly SelectOption[];
  onChange(id: string): void;
}

/**
 * A `value` that is null or matches no option leaves every chip unselected. Pressing the selected
 * chip reports its id again rather than clearing the choice.
 */
export function SelectRow({ label, value, options, onChange }: ChoiceProps & { label: string }) {
  const shared = useStockloomStyles();
  return (
    <Field label={label}>
      <View style={shared.chipLine}>
        {options.map(({ id, label: text }) => (
          <Chip key={id} label={text} selected={id === value} onPress={() => onChange(id)} />
        ))}
      </View>
    </Field>
  );
}

/** For a short list: it has no search. */
export function SelectDropdown(props: ChoiceProps & { accessibilityLabel: string; infieldLabel?: string }) {
  const { value, options, onChange } = props;
  // Without a match the button says "Select" in the muted look of an empty picker, and no menu
  // item gets a checkmark.
  const chosen = options.find(({ id }) => id === value);
  const items = options.map(({ id, label }) => ({
    key: id,
    label,
    icon: id === value ? ('checkmark' as const) : undefined,
    onPress: () => onChange(id),
  }));
  return (
    <Field label={props.infieldLabel}>
      <AnchoredMenu items={items} runSingleItemDirectly={false} scrollable>
        {({ triggerRef, open, onPress }) => (
          <PickerButton
            ref={triggerRef}
            text={chosen?.label ?? 'Select'}
            isEmpty={!chosen}
            isOpen={open}
            accessibilityLabel={props.accessibilityLabel}
            onPress={onPress}
          />
        )}
      </AnchoredMenu>
    </Field>
  );
}

const styles = StyleSheet.create({ growing: { flexGrow: 1, minWidth: 108 } });
