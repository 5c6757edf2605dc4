/*
 * Draws one sheet at a time at the bottom of the window, fed from two sources. A request arriving
 * through `registerActionSheet` is held in the provider's state and comes first; the first notice
 * in the notice store shows only while there is no request. Buttons, the backdrop and the system's
 * back request all report through `onAnswer`, which leads to `answerSheet` or `answerNotice`. The
 * sheet never hides itself: it goes when the request or notice behind it does.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Animated, Modal, Pressable, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Text } from '@/components/Text';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { answerSheet, registerActionSheet, type SheetButton, type SheetButtonStyle, type SheetRequest } from './alerts';

/**
 * The fade ends 50 ms before the slide, so the sheet is fully opaque for the last part of its way.
 */
const SLIDE_MS = 250;
const FADE_MS = 200;

/**
 * A button without a style, or with one not named here, gets the primary colours.
 */
function buttonColors(style: SheetButtonStyle | undefined, colors: Palette) {
  if (style === 'cancel') return { fill: colors.surfaceHighlight, label: colors.neutralStrong };
  if (style === 'destructive') return { fill: colors.dangerSurface, label: colors.danger };
  return { fill: colors.primary, label: colors.primaryOnSurface };
}

interface ActionSheetProps extends SheetRequest {
  /** Without a button: it was tapped away. */
  onAnswer: (pressed?: SheetButton) => void;
}

function ActionSheet({ title, message, buttons, onAnswer }: ActionSheetProps) {
  const colors = useThemeColor();
  const { height } = useWindowDimensions();
  // Starts half a window below its resting place, 400 in a window 800 high. The ref keeps the
  // first value, so a later change of height doesn't move the sheet again.
  const offset = useRef(new Animated.Value(height / 2)).current;
  const opacity = useRef(new Animated.Value(0)).current;

  // Both refs stay the same for the life of the component, so this runs once per mount. The
  // entrance plays again only when the provider mounts a sheet under a new key.
  useEffect(() => {
    Animated.parallel([
      Animated.timing(offset, { toValue: 0, duration: SLIDE_MS, useNativeDriver: true }),
      Animated.timing(opacity, { toValue: 1, duration: FADE_MS, useNativeDriver: true }),
    ]).start();
  }, [offset, opacity]);

  // The backdrop is a sibling drawn before the sheet, not its parent, so a touch on the sheet's
  // own surface doesn't dismiss it. The sheet stops at 80% of the window's height, which is why
  // the buttons sit in a scroll view.
  return (
    <Modal transparent visible onRequestClose={() => onAnswer()}>
      <Animated.View style={[styles.layer, { opacity }]}>
        <Pressable accessibilityLabel="Dismiss" style={styles.backdrop} onPress={() => onAnswer()} />
        <Animated.View
          role="alertdialog"
          aria-label={title}
          style={[
            styles.sheet,
            { backgroundColor: colors.backgroundStrong, maxHeight: height * 0.8, transform: [{ translateY: offset }] },
          ]}
        >
          <View style={[styles.handle, { backgroundColor: colors.surfaceBorder }]} />
          <View style={styles.texts}>
            <Text style={[styles.title, { color: colors.neutralStrong }]}>{title}</Text>
            {message ? <Text style={[styles.message, { color: colors.neutral }]}>{message}</Text> : null}
          </View>
          <ScrollView contentContainerStyle={styles.buttons}>
            {buttons.map((button, index) => {
              const { fill, label } = buttonColors(button.style, colors);
              return (
                <Pressable
                  // Two buttons may carry the same text; the list never changes while it is shown.
                  // biome-ignore lint/suspicious/noArrayIndexKey: the order is fixed
                  key={index}
                  accessibilityRole="button"
                  onPress={() => onAnswer(button)}
                  style={({ pressed }) => [styles.button, { backgroundColor: fill }, pressed && styles.pressed]}
                >
                  <Text style={[styles.buttonLabel, { color: label }]}>{button.text}</Text>
                </Pressable>
              );
            })}
          </ScrollView>
        </Animated.View>
      </Animated.View>
    </Modal>
  );
}

/**
 * Mounted once around the application: every alert, menu and confirmation is drawn here, one at a time. What services
 * have to say waits its turn: a newer alert replaces an older one, but never the end of a session.
 */
export function ActionSheetProvider({ children }: { children: ReactNode }) {
  // `count` serves as the sheet's key and rises with every call, also one that passes null. A
  // first request gets 1 and one that replaces it directly gets 2, so it mounts anew and slides in
  // even if its texts are the same.
  const [shown, setShown] = useState<{ request: SheetRequest | null; count: number }>({ request: null, count: 0 });
  const { request, count } = shown;
  const notice = useNoticeStore((state) => state.notices[0]);
  // Registered once, on mount; the updater form reads the latest count, where a captured one would
  // stay at 0. What the registration returns becomes the effect's cleanup.
  useEffect(
    () => registerActionSheet((next) => setShown((before) => ({ request: next, count: before.count + 1 }))),
    [],
  );
  // A notice hidden by a request stays in the store and slides in again once the request is gone.
  // Its key is the title, so a following notice with the same title changes the sheet in place
  // without a new entrance.
  return (
    <>
      {children}
      {request ? (
        <ActionSheet key={count} {...request} onAnswer={(pressed) => answerSheet(request, pressed)} />
      ) : notice ? (
        <ActionSheet
          key={notice.title}
          {...notice}
          onAnswer={(pressed) => {
            // A notice without `onDismiss` can't be tapped away: the sheet stays until one of its
            // buttons is pressed.
            if (pressed || notice.onDismiss) answerNotice(notice, pressed);
          }}
        />
      ) : null}
    </>
  );
}

/**
 * `layer` pushes the sheet to the bottom edge, while the backdrop's absolute fill keeps it out of
 * that flow. The height limit is set inline because it depends on the window.
 */
const styles = StyleSheet.create({
  layer: { flex: 1, justifyContent: 'flex-end' },
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0, 0, 0, 0.5)' },
  // On wide windows a sheet as wide as the screen would put its buttons out of reach.
  sheet: {
    width: '100%',
    maxWidth: 640,
    alignSelf: 'center',
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    paddingBottom: 34,
  },
  handle: { width: 36, height: 4, borderRadius: 2, alignSelf: 'center', marginTop: 12, marginBottom: 8 },
  texts: { paddingHorizontal: 24, paddingTop: 8, paddingBottom: 20 },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '600', textAlign: 'center' },
  message: { fontSize: FONT_SIZE.md, lineHeight: 22, textAlign: 'center', marginTop: 8 },
  buttons: { paddingHorizontal: 16, paddingTop: 8, gap: 8 },
  button: { borderRadius: 12, paddingVertical: 14, paddingHorizontal: 24, alignItems: 'center' },
  buttonLabel: { fontSize: FONT_SIZE.md, fontWeight: '600', textAlign: 'center' },
  pressed: { opacity: 0.7 },
});
