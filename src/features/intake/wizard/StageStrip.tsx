/*
 * Draws the row of numbered tabs for the wizard's stages and scrolls it so that the current one
 * can be seen. The strip decides from the wizard state which tabs appear and whether each is
 * current or done, while a tab reports its own measured place back through onShown. The scroll is
 * worked out from that place and the strip's measured width, so it waits for layout. A press only
 * reports the stage through onOpen; the highlight moves once the wizard state passed in has
 * changed.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { type LayoutRectangle, ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import type { StageEntry, WizardState } from '@/lib/intake/wizard';
import { formatCount } from '@/lib/text/count';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface StageStripProps {
  entries: readonly StageEntry[];
  wizard: Pick<WizardState, 'stage' | 'visited'>;
  /** Room for all stages; else only those that were opened show. */
  wideShell: boolean;
  onOpen: (stage: StageEntry['stage']) => void;
}

/** Where somebody is in the guided way, and how to go anywhere in it. */
export function StageStrip({ entries, wizard, wideShell, onOpen }: StageStripProps) {
  const strip = useRef<ScrollView>(null);
  // A ref, not state: the width is read only when a scroll is worked out, so a new measurement
  // needs no render.
  const width = useRef(0);
  // Puts the middle of the tab in the middle of the strip, without going left of the start. In a
  // strip 360 wide, a tab 100 wide at x 300 scrolls to 300 - 130 = 170, while one at x 40 would
  // give -90 and so scrolls to 0.
  const showCurrent = ({ x, width: own }: LayoutRectangle) =>
    strip.current?.scrollTo({ x: Math.max(0, x - (width.current - own) / 2), animated: false });
  return (
    <ScrollView
      ref={strip}
      keyboardShouldPersistTaps="handled"
      onLayout={({ nativeEvent }) => {
        width.current = nativeEvent.layout.width;
      }}
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.strip}
      contentContainerStyle={styles.tabs}
      role="tablist"
      aria-label="Steps"
      tabIndex={-1}
    >
      {entries.map((entry, at) => {
        const isCurrent = entry.stage === wizard.stage;
        const isVisited = wizard.visited.includes(entry.stage);
        // Hidden stages are dropped here and not filtered out beforehand, so that the index still
        // counts them. If just the first and fourth stages show, they keep the numbers 1 and 4.
        if (!wideShell && !isCurrent && !isVisited) return null;
        return (
          <StageTab
            key={entry.stage}
            entry={entry}
            number={at + 1}
            isCurrent={isCurrent}
            isDone={isVisited && !isCurrent}
            wideShell={wideShell}
            onShown={showCurrent}
            onPress={() => onOpen(entry.stage)}
          />
        );
      })}
    </ScrollView>
  );
}

interface StageTabProps {
  entry: StageEntry;
  number: number;
  isCurrent: boolean;
  isDone: boolean;
  wideShell: boolean;
  /** Told of the current one: it may lie outside the strip. */
  onShown: (place: LayoutRectangle) => void;
  onPress: () => void;
}

function StageTab({ entry, number, isCurrent, isDone, wideShell, onShown, onPress }: StageTabProps) {
  const colors = useThemeColor();
  const { label, count, status } = entry;
  // Stays null until the tab has been laid out, and changes again when its size or position does,
  // for example when a count makes the caption longer.
  const [place, setPlace] = useState<LayoutRectangle | null>(null);
  // The strip passes a new function on each render. As an effect event it stays out of the
  // dependencies below; otherwise each render would scroll back to the current tab and undo a
  // scroll made by hand.
  const show = useEffectEvent(onShown);
  useEffect(() => {
    // Becoming current and being measured can happen in either order, so both are dependencies and
    // the scroll waits until both hold.
    if (isCurrent && place) show(place);
  }, [isCurrent, place]);
  const isSkipped = status === 'skipped';
  const counted = entry.stage === 'import' ? 'ready' : 'to fix';
  // Being skipped wins over a count, and a count of zero is left out. With a count of 3 the import
  // stage is read as its label and "3 ready", another stage as its label and "3 to fix"; the
  // visible caption shows the bare number.
  const spoken = isSkipped ? `${label}, skipped` : count > 0 ? `${label}, ${count} ${counted}` : label;
  const tone = isCurrent ? colors.primary : colors.neutralStrong;
  return (
    <Pressable
      role="tab"
      accessibilityLabel={spoken}
      accessibilityState={{ selected: isCurrent }}
      onPress={onPress}
      onLayout={({ nativeEvent }) => setPlace(nativeEvent.layout)}
      style={({ pressed }) => [
        styles.tab,
        { borderColor: isCurrent ? colors.primary : 'transparent' },
        isCurrent && { backgroundColor: colors.primarySoft },
        isSkipped && !isCurrent && styles.skipped,
        pressed && styles.pressed,
      ]}
    >
      <View style={[styles.mark, { borderColor: isCurrent ? colors.primary : colors.surfaceBorderStrong }]}>
        {isDone ? (
          <Icon name="checkmark" size={wideShell ? 11 : 12} color={colors.primary} />
        ) : (
          <Text style={[styles.number, { color: tone }]}>{number}</Text>
        )}
      </View>
      <Text numberOfLines={1} style={[styles.caption, { color: tone, fontWeight: isCurrent ? '700' : '500' }]}>
        {count > 0 ? `${label} · ${formatCount(count)}` : label}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  // Room for the ring around a focus, which a scrolling area would cut.
  strip: { flexGrow: 0, margin: -4 },
  tabs: { gap: 4, padding: 4 },
  tab: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 10,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  mark: { width: 20, height: 20, alignItems: 'center', justifyContent: 'center', borderWidth: 1, borderRadius: 10 },
  number: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  caption: { fontSize: FONT_SIZE.sm },
  skipped: { opacity: 0.5 },
  pressed: { opacity: OPACITY.pressed },
});
