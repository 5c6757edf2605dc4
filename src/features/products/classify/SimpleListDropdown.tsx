/*
 * Draws a labelled button that shows the current choice and unfolds a scrolling list of options
 * beneath it. The parent owns the selection: a tap on a row reports its id through onSelect, and
 * the new label appears when selectedId comes back changed. Whether the list is open is the one
 * thing kept here.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { fieldColors, rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout } from '../parts';

interface SimpleListDropdownProps {
  label: string;
  placeholder: string;
  /**
   * Null, or an id that is not among the options, shows the placeholder in the neutral colour.
   */
  selectedId: string | null;
  options: readonly { id: string; label: string }[];
  onSelect(id: string): void;
}

/** One choice of a few, which open under it. */
export function SimpleListDropdown({ label, placeholder, selectedId, options, onSelect }: SimpleListDropdownProps) {
  const colors = useThemeColor();
  const [isOpen, setIsOpen] = useState(false);
  // Looked up on each render, so the label follows when the options arrive late or change.
  const chosen = options.find(({ id }) => id === selectedId);
  // Shared by the button and the open list, so that both keep the same border and field colours.
  const frame = [styles.frame, fieldColors(colors)];
  return (
    <View style={styles.field}>
      <Hint weight="semiBold">{label}</Hint>
      <Pressable
        role="button"
        accessibilityLabel={`${label}: ${chosen?.label ?? placeholder}`}
        accessibilityState={{ expanded: isOpen }}
        onPress={() => setIsOpen(!isOpen)}
        style={[frame, styles.line]}
      >
        <Body numberOfLines={2} style={[layout.fill, !chosen && { color: colors.neutral }]}>
          {chosen?.label ?? placeholder}
        </Body>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={18} color={colors.neutral} />
      </Pressable>
      {isOpen ? (
        <ScrollView nestedScrollEnabled keyboardShouldPersistTaps="handled" style={[frame, styles.list]}>
          {options.length === 0 ? <Hint style={styles.line}>No options available.</Hint> : null}
          {options.map(({ id, label: text }) => (
            <Pressable
              key={id}
              role="button"
              accessibilityState={{ selected: id === selectedId }}
              onPress={() => {
                // The row that is already selected reports its id too, so onSelect must bear being
                // called with the current value.
                onSelect(id);
                setIsOpen(false);
              }}
              style={({ pressed, hovered }) => [
                styles.line,
                id === selectedId && { backgroundColor: colors.primarySoft },
                (pressed || hovered) && rowHighlight(colors),
              ]}
            >
              <Body style={layout.fill}>{text}</Body>
              {id === selectedId ? <Icon name="checkmark" size={18} color={colors.primary} /> : null}
            </Pressable>
          ))}
        </ScrollView>
      ) : null}
    </View>
  );
}

/**
 * The open list grows to 264 at most and then scrolls in itself. It can stand inside a page that
 * scrolls, which is why nested scrolling is enabled on it.
 */
const styles = StyleSheet.create({
  field: { gap: 4, flexGrow: 1, flexBasis: 240, maxWidth: 480 },
  frame: { borderWidth: 1, borderRadius: KIT_RADIUS.control },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: TOUCH_TARGET, padding: 8 },
  list: { maxHeight: 264 },
});
