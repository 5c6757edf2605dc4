import { useRef, useState } from 'react';
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';
import {
  agreedPriceCentsFromSliderDrag,
  agreedPriceCentsFromSliderRatio,
  agreedPriceSliderRatio,
} from '@/lib/pricing/agreed-price';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

const THUMB = 18;
/** Less movement than this is a tap. */
const TAP = 6;

interface AgreedPriceSliderProps {
  minCents: number;
  maxCents: number;
  valueCents: number;
  onChange(cents: number): void;
}

export function AgreedPriceSlider({ minCents, maxCents, valueCents, onChange }: AgreedPriceSliderProps) {
  const colors = useThemeColor();
  const [width, setWidth] = useState(0);
  const touch = useRef<{ pageX: number; cents: number } | null>(null);
  const isOff = maxCents <= minCents;
  const filled = `${agreedPriceSliderRatio(valueCents, minCents, maxCents) * 100}%` as const;

  function begin({ nativeEvent }: GestureResponderEvent) {
    const cents = agreedPriceCentsFromSliderRatio(nativeEvent.locationX / width, minCents, maxCents);
    touch.current = { pageX: nativeEvent.pageX, cents };
    onChange(cents);
    // On Android this keeps the list around it from taking the drag over.
    return true;
  }

  function move({ nativeEvent }: GestureResponderEvent) {
    const dx = nativeEvent.pageX - (touch.current?.pageX ?? 0);
    if (!touch.current) return;
    onChange(
      agreedPriceCentsFromSliderDrag(touch.current.cents, Math.abs(dx) < TAP ? 0 : dx, width, minCents, maxCents),
    );
  }

  return (
    <View
      role="slider"
      aria-label="Dynamic pricing unit price"
      aria-valuemin={minCents}
      aria-valuemax={maxCents}
      aria-valuenow={valueCents}
      aria-disabled={isOff}
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
      onStartShouldSetResponder={() => !isOff && width > 0}
      onResponderTerminationRequest={() => false}
      onResponderGrant={begin}
      onResponderMove={move}
      style={[styles.area, isOff && { opacity: OPACITY.disabled }]}
    >
      <View style={[styles.track, { backgroundColor: colors.surfaceBorder }]}>
        <View style={[styles.track, { width: filled, backgroundColor: colors.primary }]} />
        {isOff ? null : (
          <View
            style={[
              styles.thumb,
              { left: filled, backgroundColor: colors.primary, borderColor: colors.backgroundStrong },
            ]}
          />
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  area: { height: 32, justifyContent: 'center', marginHorizontal: THUMB / 2, userSelect: 'none' },
  // Touches are measured against the whole area, not against the part that they land on.
  track: { height: 6, borderRadius: 3, justifyContent: 'center', pointerEvents: 'none' },
  thumb: {
    position: 'absolute',
    width: THUMB,
    height: THUMB,
    marginLeft: -THUMB / 2,
    borderRadius: THUMB,
    borderWidth: 2,
  },
});
