/*
 * Lets someone tick several warehouses in a menu that drops from a picker button. Pressing the
 * button measures where it stands in the window, places the menu from that and then shows it in an
 * overlay with a full-size dismiss area behind. The selection belongs to the parent: each tick
 * passes the current ids through a toggle helper and hands the result to `onChange`, and the menu
 * stays open for the next tick.
 */
import { useRef, useState } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Overlay } from '@/components/overlays/Overlay';
import {
  areAllPlacesSelected,
  placeSelectionLabel,
  type StockloomPlace,
  toggleAllPlaceSelection,
  togglePlaceSelection,
} from '@/lib/stock/workspace';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Field } from '../Field';
import { useStockloomStyles } from '../styles';
import { PickerButton } from './PickerButton';

/**
 * The menu's smallest width, so that names stay readable under a narrow compact button. A wider
 * button gives the menu its own width.
 */
const LEAST_WIDTH = 260;
/**
 * Space kept between the menu and the edges of the window.
 */
const EDGE = 8;

interface Props {
  places: readonly StockloomPlace[];
  selectedIds: readonly string[];
  /**
   * Receives the selection as the toggle helpers return it. No copy is kept here, so the boxes
   * change only once the parent passes the new ids back as `selectedIds`.
   */
  onChange(ids: string[]): void;
  compact?: boolean;
}

export function PlaceMultiSelect({ places, selectedIds, onChange, compact = false }: Props) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  const window = useWindowDimensions();
  const control = useRef<View>(null);
  const [isOpen, setIsOpen] = useState(false);
  // In window coordinates, and measured anew at each opening, so the starting values are only
  // there until the first measurement.
  const [at, setAt] = useState({ top: 0, left: 0, width: LEAST_WIDTH });
  const label = placeSelectionLabel(places, selectedIds);
  const close = () => setIsOpen(false);
  // The menu opens from within the measurement's callback, so its place is set together with its
  // visibility. Without a mounted button nothing is measured and nothing opens.
  const open = () =>
    control.current?.measureInWindow((x, y, controlWidth, height) => {
      const width = Math.max(LEAST_WIDTH, controlWidth);
      // Keeps the menu inside the window. With a window 400 wide and a button 120 wide at x = 200,
      // the width is 260 and the left edge min(200, 400 - 260 - 8) = 132, so the menu ends at 392.
      // Where the window is too narrow for that, the outer `Math.max` holds the left edge at 8.
      setAt({ top: y + height + 4, left: Math.max(EDGE, Math.min(x, window.width - width - EDGE)), width });
      setIsOpen(true);
    });
  return (
    <Field label={compact ? undefined : 'Warehouses'}>
      <PickerButton
        ref={control}
        text={label}
        isOpen={isOpen}
        compact={compact}
        leading={<Icon name="location-outline" size={16} color={colors.neutral} />}
        accessibilityLabel={`Warehouses, ${label}`}
        onPress={isOpen ? close : open}
        style={compact ? styles.compact : styles.roomy}
      />
      <Overlay visible={isOpen} onDismiss={close} label="Warehouses">
        <Pressable
          role="button"
          accessibilityLabel="Dismiss warehouses"
          tabIndex={-1}
          onPress={close}
          style={StyleSheet.absoluteFill}
        />
        <View style={[shared.menu, at, { maxHeight: window.height - at.top - EDGE }]}>
          <ScrollView keyboardShouldPersistTaps="handled">
            <CheckRow
              name="All warehouses"
              checked={areAllPlacesSelected(places, selectedIds)}
              onPress={() => onChange(toggleAllPlaceSelection(places, selectedIds))}
            />
            {places.map(({ id, name, isSellable }) => (
              <CheckRow
                key={id}
                name={name}
                meta={isSellable ? 'Sellable' : 'Not sellable'}
                checked={selectedIds.includes(id)}
                onPress={() => onChange(togglePlaceSelection(places, selectedIds, id))}
              />
            ))}
          </ScrollView>
        </View>
      </Overlay>
    </Field>
  );
}

/**
 * A row with a box that only shows `checked` and reports a press; what the press means for the
 * selection is up to the caller.
 */
function CheckRow({
  name,
  meta,
  checked,
  onPress,
}: {
  name: string;
  meta?: string;
  checked: boolean;
  onPress(): void;
}) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  return (
    <Pressable
      role="checkbox"
      accessibilityLabel={name}
      accessibilityState={{ checked }}
      onPress={onPress}
      style={({ pressed, hovered }) => [shared.menuItem, (pressed || hovered) && rowHighlight(colors)]}
    >
      <Icon
        name={checked ? 'checkbox' : 'square-outline'}
        size={20}
        color={checked ? colors.primary : colors.neutral}
      />
      <View style={shared.fill}>
        <Text style={shared.label}>{name}</Text>
        {meta ? <Text style={shared.meta}>{meta}</Text> : null}
      </View>
    </Pressable>
  );
}

/**
 * A compact button may shrink with its row and stops at 220, where the roomy one begins; a longer
 * label is cut to the button's single line.
 */
const styles = StyleSheet.create({
  compact: { minWidth: 0, maxWidth: 220 },
  roomy: { minWidth: 220, maxWidth: 360 },
});
