/*
 * Lets staff put a product on one of the shop's shelves, or on none. A button shows the current
 * shelf and unfolds a list below it; a choice goes to the caller as a changed copy of its value
 * and folds the list again. Only the open state is kept here. A link beside the heading leads to
 * the page where shelves are set up.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { KIT_RADIUS } from '@/components/kit';
import { fieldColors, OPACITY, rowHighlight, TOUCH_TARGET, touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from '../parts';

/**
 * Value can be a larger form object, as long as it has shelfLabelId; the caller gets the same type
 * back.
 */
interface ProductTaxonomyFieldsProps<Value> {
  shelfLabels: readonly { id: string; name: string }[];
  value: Value;
  onChange(value: Value): void;
  disabled?: boolean;
  hideHeading?: boolean;
}

/** The shelf picker. */
export function ProductTaxonomyFields<Value extends { shelfLabelId: string | null }>({
  shelfLabels,
  value,
  onChange,
  disabled = false,
  hideHeading = false,
}: ProductTaxonomyFieldsProps<Value>) {
  const colors = useThemeColor();
  const [isOpen, setIsOpen] = useState(false);
  // An id that is not among the shelves finds nothing. The button then reads "Not set" and "None"
  // carries the checkmark, though the value still holds that id until something is chosen.
  const chosen = shelfLabels.find(({ id }) => id === value.shelfLabelId);
  // Shared by the button and the open list, so both have the same border and colours.
  const frame = [styles.frame, fieldColors(colors)];
  // With the heading hidden, the link is alone in its line and flex-end keeps it on the right;
  // otherwise the growing title pushes it there.
  return (
    <View style={layout.tight}>
      <View style={[layout.wrap, styles.heading]}>
        {hideHeading ? null : <Strong style={styles.title}>Where on your shelf?</Strong>}
        {hideHeading ? null : <Hint>optional</Hint>}
        <Pressable role="link" hitSlop={touchSlop(20)} onPress={() => router.push('/categories')}>
          <Strong variant="sm" style={{ color: colors.primary }}>
            Set up shelves
          </Strong>
        </Pressable>
      </View>
      <Hint>For you and your staff only. Customers do not see this online.</Hint>
      <Pressable
        role="button"
        accessibilityLabel={`Shelf: ${chosen?.name ?? 'Not set'}`}
        accessibilityState={{ expanded: isOpen, disabled }}
        disabled={disabled}
        onPress={() => setIsOpen(!isOpen)}
        style={[frame, styles.line, disabled && { opacity: OPACITY.disabled }]}
      >
        <Body style={[layout.fill, !chosen && { color: colors.neutral }]}>{chosen?.name ?? 'Not set'}</Body>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={colors.neutral} />
      </Pressable>
      {isOpen ? (
        <ScrollView keyboardShouldPersistTaps="handled" nestedScrollEnabled style={[frame, styles.list]}>
          {[{ id: null, name: 'None' }, ...shelfLabels].map(({ id, name }) => (
            <Pressable
              key={id ?? ''}
              role="button"
              onPress={() => {
                // The spread keeps the caller's other fields. "None" comes first in the list with
                // a null id, so choosing it takes the product off its shelf.
                onChange({ ...value, shelfLabelId: id });
                setIsOpen(false);
              }}
              style={({ pressed, hovered }) => [styles.line, (pressed || hovered) && rowHighlight(colors)]}
            >
              <Body style={layout.fill}>{name}</Body>
              {id === (chosen?.id ?? null) ? <Icon name="checkmark" size={18} color={colors.primary} /> : null}
            </Pressable>
          ))}
        </ScrollView>
      ) : null}
    </View>
  );
}

/**
 * Beyond 220 the list scrolls within itself. On Android that takes nestedScrollEnabled when the
 * form around it scrolls too.
 */
const styles = StyleSheet.create({
  heading: { justifyContent: 'flex-end' },
  title: { flexGrow: 1 },
  frame: { borderWidth: 1, borderRadius: KIT_RADIUS.control },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: TOUCH_TARGET, paddingHorizontal: 12 },
  list: { maxHeight: 220 },
});
