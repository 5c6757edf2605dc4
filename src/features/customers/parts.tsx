/*
 * Draws the small shared pieces of the customer screens: themed text, text links, an icon button
 * with a menu, and a row of filter chips. Text size and weight come from the style sheets, while
 * colour is taken from the theme at render. The layout styles at the end are exported for screens
 * to combine with their own.
 */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import type { IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text, type TextProps } from '@/components/base/Text';
import { AnchoredMenu, type AnchoredMenuItem, FilterChip } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { HorizontalCarouselScrollView } from '@/components/report';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

// The small things that the customer screens are drawn with.

interface LineProps extends TextProps {
  look?: 'title' | 'strong' | 'body' | 'small';
  /**
   * These names are keys of the theme's colours.
   */
  tone?: 'neutralStrong' | 'neutral' | 'warningStrong' | 'danger' | 'primary';
}

/**
 * A given tone wins; without one, 'small' text is 'neutral' and the other looks are
 * 'neutralStrong'. The caller's style comes last, so it can override both look and colour.
 */
export function Line({ look = 'body', tone, style, ...text }: LineProps) {
  const colors = useThemeColor();
  const color = colors[tone ?? (look === 'small' ? 'neutral' : 'neutralStrong')];
  return <Text {...text} style={[looks[look], { color }, style]} />;
}

/**
 * Screen readers get spoken in place of label, for links whose short text says too little by
 * itself.
 */
export function TextLink({ label, spoken, onPress }: { label: string; spoken?: string; onPress(): void }) {
  return (
    <Pressable accessibilityRole="button" accessibilityLabel={spoken ?? label} onPress={onPress} style={styles.link}>
      <Line look="small" tone="primary" style={styles.linkText}>
        {label}
      </Line>
    </Pressable>
  );
}

/**
 * Draws nothing for an empty list, so callers need not check. The ref and the press handler both
 * come from AnchoredMenu and must both reach the button.
 */
export function MenuButton(props: { icon?: IconName; label: string; items: readonly AnchoredMenuItem[] }): ReactNode {
  const { icon = 'ellipsis-vertical', label, items } = props;
  if (items.length === 0) return null;
  return (
    <AnchoredMenu items={items} runSingleItemDirectly={false}>
      {({ triggerRef, onPress }) => <IconButton ref={triggerRef} icon={icon} label={label} onPress={onPress} />}
    </AnchoredMenu>
  );
}

interface ChipsProps<Key extends string> {
  options: readonly (readonly [key: Key, label: string])[];
  isSelected(key: Key): boolean;
  onPress(key: Key): void;
}

/**
 * Holds no selection itself: isSelected is asked per chip, so more than one may be on. Keys must
 * be unique, as they are also the React keys.
 */
export function Chips<Key extends string>({ options, isSelected, onPress }: ChipsProps<Key>) {
  return (
    <HorizontalCarouselScrollView style={styles.chipRow} contentContainerStyle={styles.chips}>
      {options.map(([key, label]) => (
        <FilterChip key={key} label={label} selected={isSelected(key)} onPress={() => onPress(key)} />
      ))}
    </HorizontalCarouselScrollView>
  );
}

const looks = StyleSheet.create({
  title: { fontSize: FONT_SIZE.lg, fontWeight: '700' },
  strong: { fontSize: FONT_SIZE.md, fontWeight: '600', fontVariant: ['tabular-nums'] },
  body: { fontSize: FONT_SIZE.md, fontWeight: '400' },
  small: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
});

/**
 * A link is at least 44 high, so that small text is still easy to hit, and alignSelf keeps the
 * pressable part from stretching across its parent.
 */
const styles = StyleSheet.create({
  link: { minHeight: 44, justifyContent: 'center', alignSelf: 'flex-start' },
  linkText: { fontWeight: '600' },
  chipRow: { flexGrow: 0, flexShrink: 0 },
  chips: { gap: 8, paddingVertical: 4, alignItems: 'center' },
});

/**
 * With minWidth 0, fill may shrink below the width of its content, so a long title does not push
 * the amount beside it out of the row.
 */
export const layout = StyleSheet.create({
  fill: { flex: 1, minWidth: 0 },
  stack: { gap: 12 },
  padded: { padding: 16, gap: 12 },
  inset: { paddingHorizontal: 16 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  wrap: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 16 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  grow: { flexGrow: 1 },
  listRow: { paddingHorizontal: 16, paddingVertical: 12, gap: 4, borderTopWidth: StyleSheet.hairlineWidth },
  trailing: { alignItems: 'flex-end', gap: 4 },
});
