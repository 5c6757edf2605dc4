/*
 * Shortens long text and lets the user press it to show or hide the full version in a bubble
 * below. truncateWithEllipsis decides whether anything was cut, and the component becomes a button
 * only in that case.
 */
import { useState } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { type } from './text';

export const TIMELINE_DETAIL_MAX_CHARS = 40;

/**
 * Splits by code point, so an emoji stored as a surrogate pair isn't cut in half. The ellipsis
 * counts towards the limit: at 40, a text of 40 is returned unchanged, while one of 41 keeps its
 * first 39 characters plus the ellipsis. Spaces left before the ellipsis are trimmed. At least one
 * character is kept, even for a limit of 0 or 1.
 */
export function truncateWithEllipsis(text: string, maxChars = TIMELINE_DETAIL_MAX_CHARS) {
  const characters = [...text];
  if (characters.length <= maxChars) return { text, truncated: false };
  return {
    text: `${characters
      .slice(0, Math.max(1, maxChars - 1))
      .join('')
      .trimEnd()}…`,
    truncated: true,
  };
}

interface TruncatedTooltipTextProps {
  text: string;
  style?: StyleProp<TextStyle>;
  maxChars?: number;
}

export function TruncatedTooltipText({ text, style, maxChars }: TruncatedTooltipTextProps) {
  const colors = useThemeColor();
  const [isOpen, setIsOpen] = useState(false);
  // An undefined maxChars falls back to the default limit of truncateWithEllipsis.
  const short = truncateWithEllipsis(text, maxChars);
  // Text that fits stays plain, as a button would have nothing more to show. The shortened version
  // below carries the full text as its accessibility label, so screen readers don't depend on the
  // bubble.
  if (!short.truncated) return <Text style={style}>{text}</Text>;
  return (
    <View>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={text}
        accessibilityHint={isOpen ? 'Hide full text' : 'Show full text'}
        hitSlop={touchSlop(36)}
        onPress={() => setIsOpen(!isOpen)}
      >
        <Text style={style}>{short.text}</Text>
      </Pressable>
      {isOpen ? (
        <View style={[styles.bubble, { backgroundColor: colors.neutralStrong }]}>
          <Text selectable style={[type.fact, { color: colors.surface }]}>
            {text}
          </Text>
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  bubble: { alignSelf: 'flex-start', maxWidth: '100%', marginVertical: 4, padding: 8, borderRadius: 8 },
});
