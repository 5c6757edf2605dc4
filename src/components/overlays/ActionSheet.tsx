import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { Animated, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { answerNotice, useNoticeStore } from '@/stores/notices';
import { MOTION, ON_ANIMATION_THREAD, OPACITY } from '@/theme/interaction';
import type { Palette } from '@/theme/palettes';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { answerSheet, registerActionSheet, type SheetButton, type SheetButtonStyle, type SheetRequest } from './alerts';
import { Overlay } from './Overlay';

function buttonColors(style: SheetButtonStyle | undefined, colors: Palette) {
  if (style === 'cancel') return { fill: colors.surfaceHighlight, label: colors.neutralStrong };
  if (style === 'destructive') return { fill: colors.dangerSurface, label: colors.danger };
  return { fill: colors.primary, label: colors.primaryOnSurface };
}

interface ActionSheetProps extends SheetRequest {
  /** Without a button: it was tapped away. */
  onAnswer: (pressed?: SheetButton) => void;
}

/** A keyboard starts on the way out when another button would destroy something, else on the first button. */
function firstButton(buttons: readonly SheetButton[]): number {
  const wayOut = buttons.findIndex((button) => button.style === 'cancel');
  return buttons.some((button) => button.style === 'destructive') && wayOut >= 0 ? wayOut : 0;
}

function ActionSheet({ title, message, buttons, onAnswer }: ActionSheetProps) {
  const colors = useThemeColor();
  const { height } = useWindowDimensions();
  const messageId = useId();
  const focused = useRef<View>(null);
  const focusedIndex = firstButton(buttons);
  const [offset] = useState(() => new Animated.Value(height / 2));

  useEffect(() => {
    Animated.timing(offset, { toValue: 0, duration: MOTION.slide, useNativeDriver: ON_ANIMATION_THREAD }).start();
  }, [offset]);

  return (
    <Overlay overLock onDismiss={() => onAnswer()} label={title} firstFocus={focused} style={styles.layer}>
      <Pressable
        role="button"
        accessibilityLabel="Dismiss"
        tabIndex={-1}
        style={styles.backdrop}
        onPress={() => onAnswer()}
      />
      <Animated.View
        role="alertdialog"
        aria-label={title}
        aria-describedby={message ? messageId : undefined}
        style={[
          styles.sheet,
          { backgroundColor: colors.backgroundStrong, maxHeight: height * 0.8, transform: [{ translateY: offset }] },
        ]}
      >
        <View style={[styles.handle, { backgroundColor: colors.surfaceBorder }]} />
        <ScrollView
          keyboardShouldPersistTaps="handled"
          style={styles.texts}
          contentContainerStyle={styles.textsContent}
        >
          <Text style={[styles.title, { color: colors.neutralStrong }]}>{title}</Text>
          {message ? (
            <Text nativeID={messageId} style={[styles.message, { color: colors.neutral }]}>
              {message}
            </Text>
          ) : null}
        </ScrollView>
        <ScrollView
          keyboardShouldPersistTaps="handled"
          style={styles.buttons}
          contentContainerStyle={styles.buttonsContent}
        >
          {buttons.map((button, index) => {
            const { fill, label } = buttonColors(button.style, colors);
            return (
              <Pressable
                // Two buttons may carry the same text; the list never changes while it is shown.
                // biome-ignore lint/suspicious/noArrayIndexKey: the order is fixed
                key={index}
                ref={index === focusedIndex ? focused : undefined}
                role="button"
                onPress={() => onAnswer(button)}
                style={({ pressed }) => [styles.button, { backgroundColor: fill }, pressed && styles.pressed]}
              >
                <Text style={[styles.buttonLabel, { color: label }]}>{button.text}</Text>
              </Pressable>
            );
          })}
        </ScrollView>
      </Animated.View>
    </Overlay>
  );
}

/**
 * Mounted once around the application: every alert, menu and confirmation is drawn here, one at a time. What services
 * have to say waits its turn: a newer alert replaces an older one, but never the end of a session.
 */
export function ActionSheetProvider({ children }: { children: ReactNode }) {
  const [shown, setShown] = useState<{ request: SheetRequest | null; count: number }>({ request: null, count: 0 });
  const { request, count } = shown;
  const notice = useNoticeStore((state) => state.notices[0]);
  useEffect(
    () => registerActionSheet((next) => setShown((before) => ({ request: next, count: before.count + 1 }))),
    [],
  );
  return (
    <>
      {children}
      {request ? (
        <ActionSheet key={count} {...request} onAnswer={(pressed) => answerSheet(request, pressed)} />
      ) : notice ? (
        <ActionSheet
          key={`notice-${notice.id}`}
          {...notice}
          onAnswer={(pressed) => {
            if (pressed || notice.onDismiss) answerNotice(notice, pressed);
          }}
        />
      ) : null}
    </>
  );
}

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
    paddingBottom: 30,
  },
  handle: { width: 36, height: 4, borderRadius: 2, alignSelf: 'center', marginTop: 12, marginBottom: 8 },
  // A long message gives way before the buttons do.
  texts: { flexGrow: 0, flexShrink: 3, minHeight: 72 },
  textsContent: { paddingHorizontal: 24, paddingTop: 8, paddingBottom: 20 },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '600', textAlign: 'center' },
  message: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22, textAlign: 'center', marginTop: 8 },
  buttons: { flexGrow: 0, flexShrink: 1 },
  // The ring around a focus needs its room inside what scrolls.
  buttonsContent: { paddingHorizontal: 16, paddingTop: 8, paddingBottom: 4, gap: 8 },
  button: { borderRadius: 12, paddingVertical: 14, paddingHorizontal: 24, alignItems: 'center' },
  buttonLabel: { fontSize: FONT_SIZE.md, fontWeight: '600', textAlign: 'center' },
  pressed: { opacity: OPACITY.pressedIcon },
});
