import { useRef, useState } from 'react';
import { type GestureResponderEvent, StyleSheet, View } from 'react-native';
import { isSecondHalf } from '@/components/base/last-press';
import { momentOf } from '@/components/base/use-meant-press';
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

interface Touch {
  pageX: number;
  pageY: number;
  cents: number;
  isDrag: boolean;
}

interface AgreedPriceSliderProps {
  minCents: number;
  maxCents: number;
  valueCents: number;
  onChange(cents: number): void;
}

export function AgreedPriceSlider({ minCents, maxCents, valueCents, onChange }: AgreedPriceSliderProps) {
  const colors = useThemeColor();
  const [width, setWidth] = useState(0);
  const touch = useRef<Touch | null>(null);
  const isOff = maxCents <= minCents;
  const filled = `${agreedPriceSliderRatio(valueCents, minCents, maxCents) * 100}%` as const;

  function begin({ nativeEvent }: GestureResponderEvent) {
    const cents = agreedPriceCentsFromSliderRatio(nativeEvent.locationX / width, minCents, maxCents);
    touch.current = { pageX: nativeEvent.pageX, pageY: nativeEvent.pageY, cents, isDrag: false };
    // Or Android's list scrolls away under the finger, and the slider lets go.
    return true;
  }

  function move({ nativeEvent }: GestureResponderEvent) {
    const { current } = touch;
    if (!current) return;
    const dx = nativeEvent.pageX - current.pageX;
    const dy = nativeEvent.pageY - current.pageY;
    if (!current.isDrag && Math.max(Math.abs(dx), Math.abs(dy)) < TAP) return;
    // Whoever scrolls the page past it means no price.
    if (current.isDrag || Math.abs(dx) > Math.abs(dy)) {
      current.isDrag = true;
      onChange(agreedPriceCentsFromSliderDrag(current.cents, dx, width, minCents, maxCents));
    } else touch.current = null;
  }

  function release() {
    if (touch.current && !touch.current.isDrag) onChange(touch.current.cents);
    touch.current = null;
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
      // It may come to stand where the last digit of a passcode was tapped, maybe twice.
      onStartShouldSetResponder={(event) => !isOff && width > 0 && !isSecondHalf(momentOf(event))}
      // The list around it may take over a touch that scrolls, but never a drag.
      onResponderTerminationRequest={() => !touch.current?.isDrag}
      onResponderTerminate={() => {
        touch.current = null;
      }}
      onResponderGrant={begin}
      onResponderMove={move}
      onResponderRelease={release}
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
