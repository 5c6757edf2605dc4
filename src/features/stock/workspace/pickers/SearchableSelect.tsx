/*
 * Lets someone pick one option from a list that may be very long, by searching it in a sheet. The
 * closed state is a `PickerButton` showing the chosen label or the placeholder; a press mounts the
 * sheet, which filters the options with `matchingOptions` as the query changes. Choosing a row
 * closes the sheet and reports the id, and the parent's new `value` then comes back as the chosen
 * label. The list draws its rows lazily, which suits options that work out their details on
 * reading.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { ProductImage } from '@/components/catalog/ProductImage';
import { EmptyState, KIT_RADIUS, Sheet, TextField } from '@/components/kit';
import { Initials } from '@/components/kit/Initials';
import { rowHighlight } from '@/theme/interaction';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';
import { Field } from '../Field';
import { useStockloomStyles } from '../styles';
import { matchingOptions, type SelectOption } from './options';
import { PickerButton } from './PickerButton';
import type { ChoiceProps } from './selects';

/**
 * Side of the square in front of an option. `Initials` gets the same number, so the letter is
 * fitted to the square it stands in.
 */
const AVATAR = 32;
/**
 * An estimate for the list's height, not a fixed height of a row. The list asks for this much per
 * option, at least three and at most 55% of the window. In a window 800 high, ten options ask for
 * 720 and get 440, while a single one gets 216. It counts all options, not the matches, so the
 * sheet keeps its size during typing.
 */
const ROW_HEIGHT = 72;

interface Props extends ChoiceProps {
  placeholder: string;
  searchPlaceholder: string;
  accessibilityLabel: string;
  infieldLabel?: string;
  /** The closed picker shows the choice's letter. */
  avatar?: boolean;
  /** A long choice takes two lines. */
  wrapValue?: boolean;
  /** Said when there is nothing to choose from. */
  emptyText?: string;
  /** Asks as soon as it is there. */
  startsOpen?: boolean;
}

export function SearchableSelect(props: Props) {
  // `startsOpen` counts only when the component mounts; changing it later neither opens nor closes
  // the sheet.
  const [isOpen, setIsOpen] = useState(props.startsOpen ?? false);
  // With large letters a wrapped value may take four lines instead of two.
  const isLarge = useUiDensity().stackTitleAndPrice;
  // An empty value is not looked up, and an id that no option has finds nothing. Both leave
  // `chosen` undefined, so the placeholder shows in the muted look of an empty picker.
  const chosen = props.value ? props.options.find(({ id }) => id === props.value) : undefined;
  return (
    <Field label={props.infieldLabel}>
      <PickerButton
        text={chosen?.label ?? props.placeholder}
        isEmpty={!chosen}
        isOpen={isOpen}
        lines={props.wrapValue ? (isLarge ? 4 : 2) : 1}
        leading={props.avatar && chosen ? <Avatar option={chosen} /> : null}
        accessibilityLabel={chosen ? `${props.accessibilityLabel}: ${chosen.label}` : props.accessibilityLabel}
        onPress={() => setIsOpen(true)}
      />
      {isOpen ? <OptionSheet {...props} onClose={() => setIsOpen(false)} /> : null}
    </Field>
  );
}

/**
 * Mounted only while the picker is open, so each opening starts with an empty query and there is
 * nothing to reset on closing.
 */
function OptionSheet({
  value,
  options,
  onChange,
  onClose,
  placeholder,
  searchPlaceholder,
  emptyText,
}: Props & { onClose(): void }) {
  const { isDesktop } = useResponsive();
  const { height } = useWindowDimensions();
  const [query, setQuery] = useState('');
  // A blank query gives back all options. Enter in the search field chooses only when exactly one
  // option is left; with none or several it does nothing, so it can't pick a wrong one.
  const found = matchingOptions(options, query);
  const choose = (id: string) => {
    // Closing is asked for first, so an `onChange` that throws does not keep the sheet open.
    onClose();
    onChange(id);
  };
  return (
    <Sheet visible title={placeholder} onClose={onClose}>
      <TextField
        role="searchbox"
        accessibilityLabel={searchPlaceholder}
        placeholder={searchPlaceholder}
        autoFocus={isDesktop}
        autoCapitalize="none"
        autoCorrect={false}
        clearable
        value={query}
        onChangeText={setQuery}
        // A scanner types the barcode and presses Enter.
        onSubmitEditing={() => found.length === 1 && found[0] && choose(found[0].id)}
      />
      <FlatList
        data={found}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => <OptionRow option={item} isSelected={item.id === value} onChoose={choose} />}
        ListEmptyComponent={
          <EmptyState
            icon="search"
            title={options.length > 0 ? 'No matches' : (emptyText ?? 'Nothing to choose from')}
          />
        }
        keyboardShouldPersistTaps="handled"
        initialNumToRender={10}
        windowSize={3}
        style={[styles.list, { height: Math.min(height * 0.55, Math.max(3, options.length) * ROW_HEIGHT) }]}
      />
    </Sheet>
  );
}

/**
 * One option of the list. With normal letters the hint stands to the right of the label; with
 * large ones it goes below, and the label may run to four lines.
 */
function OptionRow({
  option,
  isSelected,
  onChoose,
}: {
  option: SelectOption;
  isSelected: boolean;
  onChoose(id: string): void;
}) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  // In large letters a name needs the whole width: what tells one bottle from the next stands at its end.
  const isLarge = useUiDensity().stackTitleAndPrice;
  // On a product option these are getters that work out their value, so the quantity and units are
  // computed here, for a row being drawn. The chips are made unique before drawing because their
  // text is also their key: two units both called "Box" give one chip.
  const { id, label, meta, hint, chips = [] } = option;
  return (
    <Pressable
      role="button"
      accessibilityLabel={hint ? `${label}, ${hint}` : label}
      accessibilityState={{ selected: isSelected }}
      onPress={() => onChoose(id)}
      style={({ pressed, hovered }) => [
        shared.menuItem,
        styles.option,
        (pressed || hovered) && rowHighlight(colors),
        isSelected && { backgroundColor: colors.surfaceAccent },
      ]}
    >
      <Avatar option={option} />
      <View style={[shared.fill, styles.texts]}>
        <View style={!isLarge && shared.row}>
          <Text numberOfLines={isLarge ? 4 : 2} style={[shared.name, !isLarge && shared.fill]}>
            {label}
          </Text>
          {hint ? <Text style={shared.meta}>{hint}</Text> : null}
        </View>
        {meta ? <Text style={shared.meta}>{meta}</Text> : null}
        {chips.length > 0 ? (
          <View style={[shared.chipLine, styles.texts]}>
            {[...new Set(chips)].map((chip) => (
              <Text key={chip} style={[shared.meta, styles.chip, { borderColor: colors.surfaceBorderStrong }]}>
                {chip}
              </Text>
            ))}
          </View>
        ) : null}
      </View>
      {isSelected ? <Icon name="checkmark-circle" size={20} color={colors.primary} /> : null}
    </Pressable>
  );
}

/**
 * The picture of an option, or else its first letter, which also serves as the picture's fallback.
 * Spreading the trimmed label splits it by code points, so a character made of two UTF-16 units
 * isn't cut in half: " cola" gives "C", and a blank label gives an empty string. It is hidden from
 * screen readers, since the row or button already says the label.
 */
function Avatar({ option: { label, picture } }: { option: SelectOption }) {
  const colors = useThemeColor();
  const letter = (
    <Initials letters={[...label.trim()][0]?.toUpperCase() ?? ''} color={colors.primary} within={AVATAR} />
  );
  return (
    <View aria-hidden style={[styles.avatar, { backgroundColor: colors.primarySoft }]}>
      {picture ? (
        <ProductImage
          {...picture}
          size="thumbnail"
          showLoading={false}
          style={StyleSheet.absoluteFill}
          fallback={letter}
        />
      ) : (
        letter
      )}
    </View>
  );
}

/**
 * The avatar's `overflow` crops the picture, which fills the square absolutely, to the rounded
 * corners.
 */
const styles = StyleSheet.create({
  list: { flexGrow: 0, flexShrink: 1, marginTop: 8 },
  option: { paddingHorizontal: 8, borderRadius: KIT_RADIUS.control },
  texts: { gap: 4 },
  chip: { paddingHorizontal: 8, borderWidth: 1, borderRadius: KIT_RADIUS.pill },
  avatar: {
    width: AVATAR,
    height: AVATAR,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    overflow: 'hidden',
  },
});
