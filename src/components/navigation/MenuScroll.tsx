import { createContext, type ReactNode, type Ref, useContext, useEffect, useRef, useState } from 'react';
import { ScrollView, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { useThemeColor } from '@/theme/theme-store';

const BringIntoView = createContext<(entry: View) => void>(() => {});

/** How high the mark is that says that a menu goes on. */
const MORE = 28;

interface MenuScrollProps {
  children: ReactNode;
  /** Where the same menu stood beside the page before: it mustn't jump away from under the pointer. */
  memory?: { getState(): { top: number }; setState(now: { top: number }): void };
  style?: StyleProp<ViewStyle>;
}

/** A menu longer than its window: it shows the entry where one is, and that it goes on below. */
export function MenuScroll({ children, memory, style }: MenuScrollProps) {
  const colors = useThemeColor();
  const scroller = useRef<ScrollView>(null);
  const content = useRef<View>(null);
  const wanted = useRef<View | null>(null);
  const seen = useRef({ top: 0, height: 0, whole: 0 });
  const [goesOn, setGoesOn] = useState(false);

  const look = (change: Partial<typeof seen.current>) => {
    seen.current = { ...seen.current, ...change };
    const { top, height, whole } = seen.current;
    setGoesOn(height > 0 && top + height < whole - 8);
  };
  const scrollTo = (y: number) => scroller.current?.scrollTo({ y: Math.max(0, y), animated: false });
  /** No further than needed. Of what is higher than the menu the beginning shows. */
  const bringIntoView = (entry: View) => {
    wanted.current = entry;
    if (content.current)
      entry.measureLayout(content.current, (_x, y, _width, entryHeight) => {
        const { top, height } = seen.current;
        if (height === 0) return;
        if (y < top || entryHeight > height - MORE) scrollTo(y);
        else if (y + entryHeight > top + height - MORE) scrollTo(y + entryHeight - height + MORE);
      });
  };

  return (
    <View style={styles.menu}>
      <ScrollView
        ref={scroller}
        keyboardShouldPersistTaps="handled"
        style={styles.scroller}
        scrollEventThrottle={32}
        onScroll={({ nativeEvent }) => {
          const top = nativeEvent.contentOffset.y;
          look({ top });
          memory?.setState({ top });
        }}
        onLayout={({ nativeEvent }) => {
          const { height } = nativeEvent.layout;
          if (memory && seen.current.height === 0 && height > 0) {
            const { top } = memory.getState();
            scrollTo(top);
            look({ top });
          }
          look({ height });
          if (wanted.current) bringIntoView(wanted.current);
        }}
        onContentSizeChange={(_width, whole) => look({ whole })}
      >
        <View ref={content} collapsable={false} style={style}>
          <BringIntoView value={bringIntoView}>{children}</BringIntoView>
        </View>
      </ScrollView>
      {goesOn ? (
        <Pressable
          role="button"
          accessibilityLabel="Show the rest of the menu"
          onPress={() => scrollTo(seen.current.top + seen.current.height - 2 * MORE)}
          style={[styles.more, { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder }]}
        >
          <Icon name="chevron-down" size={18} color={colors.neutral} />
        </Pressable>
      ) : null}
    </View>
  );
}

/** For an entry that comes into view when it becomes the one that counts: the current page, a group that was opened. */
export function useInViewWhile(counts: boolean): Ref<View> {
  const entry = useRef<View>(null);
  const bringIntoView = useContext(BringIntoView);
  const latest = useRef(bringIntoView);
  useEffect(() => {
    latest.current = bringIntoView;
  });
  useEffect(() => {
    if (counts && entry.current) latest.current(entry.current);
  }, [counts]);
  return entry;
}

const styles = StyleSheet.create({
  menu: { flex: 1 },
  // Whoever comes to an entry by keyboard sees it above the mark.
  scroller: { scrollPaddingBottom: MORE } as ViewStyle,
  more: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    height: MORE,
    alignItems: 'center',
    justifyContent: 'center',
    borderTopWidth: 1,
  },
});
