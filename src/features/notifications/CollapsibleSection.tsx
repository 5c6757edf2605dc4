/*
 * Draws a card whose header opens and closes the content below it with a slide. One animated value
 * between 0 and 1 drives both the height of the content and the turn of the arrow. The content is
 * measured as it is laid out, and that height becomes the upper end of the slide. Two flags are
 * kept apart: whether the section is open, and whether its content is still mounted, which lasts
 * until the closing slide has ended.
 */
import { type ReactNode, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Card } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { MOTION, rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { usePrefersReducedMotion } from '@/theme/use-reduced-motion';

/**
 * Stands in for the height of the content until its first layout has been measured.
 */
const UNMEASURED_HEIGHT = 500;

/** About 8 % of a colour of six hexadecimal digits. */
export const tintOf = (color: string) => `${color}15`;

interface CollapsibleSectionProps {
  title: string;
  subtitle?: string;
  /**
   * Left out only when undefined, so a badge of 0 is shown.
   */
  badge?: number | string;
  badgeColor?: string;
  icon?: IconName;
  /**
   * Must be a colour of six hexadecimal digits if there is an icon, because tintOf appends two
   * more: #336699 becomes #33669915.
   */
  iconColor?: string;
  /**
   * Read only on mount; changing it later neither opens nor closes the section.
   */
  defaultExpanded?: boolean;
  /**
   * Unmounted after closing, so any state inside the children is lost unless it is kept further
   * up.
   */
  children: ReactNode;
}

export function CollapsibleSection(props: CollapsibleSectionProps) {
  const colors = useThemeColor();
  const { title, subtitle, badge, icon, defaultExpanded = false, children } = props;
  const iconColor = props.iconColor ?? colors.primary;
  const duration = usePrefersReducedMotion() ? 0 : MOTION.slide;
  const [isExpanded, setIsExpanded] = useState(defaultExpanded);
  // Closed content is taken out once it has slid away, so that neither the keyboard nor a reader gets into it.
  const [hasContent, setHasContent] = useState(defaultExpanded);
  const [contentHeight, setContentHeight] = useState(UNMEASURED_HEIGHT);
  // Created by the state initialiser, so the same animated value lasts through all renders and a
  // slide is not reset by one.
  const [opening] = useState(() => new Animated.Value(Number(defaultExpanded)));

  // Throughout this function isExpanded is the value from before the press, so the target is 0
  // when it is true.
  const toggle = () => {
    setIsExpanded(!isExpanded);
    // Mounts the content before the slide starts, since it has to be laid out to be measured and
    // seen.
    setHasContent(true);
    // The native driver cannot animate height, so this runs in JavaScript.
    Animated.timing(opening, { toValue: Number(!isExpanded), duration, useNativeDriver: false }).start(
      ({ finished }) => {
        // Here isExpanded being true means that this press closed the section. If it is opened
        // again in mid-slide, the new animation stops this one with finished false, and the
        // content stays.
        if (finished && isExpanded) setHasContent(false);
      },
    );
  };
  // Halfway, with content 240 high, this gives 120. A new measurement changes the upper end, so an
  // open section follows content that grows or shrinks.
  const height = opening.interpolate({ inputRange: [0, 1], outputRange: [0, contentHeight] });
  const rotate = opening.interpolate({ inputRange: [0, 1], outputRange: ['0deg', '180deg'] });

  return (
    <Card padded={false} style={styles.clipped}>
      <Pressable
        role="button"
        accessibilityState={{ expanded: isExpanded }}
        onPress={toggle}
        style={({ pressed, hovered }) => [styles.header, (pressed || hovered) && rowHighlight(colors)]}
      >
        {icon ? (
          <View style={[styles.icon, { backgroundColor: tintOf(iconColor) }]}>
            <Icon name={icon} size={20} color={iconColor} />
          </View>
        ) : null}
        <View style={styles.words}>
          <RowText variant="md" weight="semiBold">
            {title}
          </RowText>
          {subtitle ? (
            <RowText tone="neutral" numberOfLines={2}>
              {subtitle}
            </RowText>
          ) : null}
        </View>
        {badge === undefined ? null : (
          <View style={[styles.badge, { backgroundColor: props.badgeColor ?? colors.primary }]}>
            <AppText variant="sm" weight="bold" style={{ color: colors.primaryOnSurface }}>
              {badge}
            </AppText>
          </View>
        )}
        <Animated.View style={{ transform: [{ rotate }] }}>
          <Icon name="chevron-down" size={20} color={colors.neutral} />
        </Animated.View>
      </Pressable>
      <Animated.View style={[styles.clipped, { height }]}>
        {hasContent ? (
          <View
            style={styles.content}
            onLayout={({ nativeEvent: { layout } }) => layout.height > 0 && setContentHeight(layout.height)}
          >
            {children}
          </View>
        ) : null}
      </Animated.View>
    </Card>
  );
}

/**
 * The content is positioned absolutely so that it takes its natural height even while its frame is
 * at 0; in the normal flow the frame could affect the measurement. The clipping then hides
 * whatever reaches beyond the frame.
 */
const styles = StyleSheet.create({
  clipped: { overflow: 'hidden' },
  header: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 16, outlineOffset: -3 },
  icon: { width: 40, height: 40, borderRadius: 12, alignItems: 'center', justifyContent: 'center' },
  words: { flex: 1 },
  badge: { minWidth: 24, paddingHorizontal: 8, borderRadius: 12, alignItems: 'center' },
  content: {
    position: 'absolute',
    left: 0,
    right: 0,
    gap: 16,
    paddingHorizontal: 16,
    paddingTop: 4,
    paddingBottom: 16,
  },
});
