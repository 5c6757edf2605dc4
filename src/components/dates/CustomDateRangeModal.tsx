/*
 * Draws a dialog in which a start and an end day are picked, and reports what the user does. It
 * keeps no state: the dates, the error and `visible` come in as props, and a changed day goes out
 * through a callback and returns as the next `startYmd` or `endYmd`. Neither button closes it by
 * itself; it goes when the owner stops showing it, as `useDateRangeSelect` does by dropping its
 * draft.
 */
import { KeyboardAvoidingView, ScrollView, StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Overlay } from '@/components/overlays/Overlay';
import { ELEVATION } from '@/theme/elevation';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { DatePickerField } from './DatePickerField';

/**
 * Both the heading and the overlay's label, so the two cannot drift apart.
 */
const TITLE = 'Custom date range';

export interface CustomDateRangeModalProps {
  visible: boolean;
  /** "YYYY-MM-DD", or nothing yet. */
  startYmd: string;
  endYmd: string;
  /**
   * Gets empty text when a browser's date input is cleared, so the owner must be able to hold an
   * unfinished range.
   */
  onChangeStart: (ymd: string) => void;
  onChangeEnd: (ymd: string) => void;
  error?: string | null;
  onClearError: () => void;
  /**
   * Runs for the Cancel button and when the overlay is dismissed.
   */
  onCancel: () => void;
  /** The owner checks the dates, and hides the dialog when they form a range. */
  onApply: () => void;
}

export function CustomDateRangeModal({
  visible,
  startYmd,
  endYmd,
  onChangeStart,
  onChangeEnd,
  error,
  onClearError,
  onCancel,
  onApply,
}: CustomDateRangeModalProps) {
  const colors = useThemeColor();
  // An edit makes the last refusal out of date, so both fields report the day and then drop the
  // error. If 2025-03-10 to 2025-03-01 was refused, changing the end to 2025-03-12 takes the alert
  // away at once; the days are judged again only at the next press of "Apply range".
  const thenClear = (change: (ymd: string) => void) => (ymd: string) => {
    change(ymd);
    onClearError();
  };
  // With `handled`, a tap on a button counts while the keyboard is up; otherwise the first tap
  // would only close the keyboard.
  return (
    <Overlay visible={visible} onDismiss={onCancel} label={TITLE} style={{ backgroundColor: colors.backdropOverlay }}>
      <KeyboardAvoidingView behavior="padding" style={styles.fill}>
        <ScrollView contentContainerStyle={styles.centred} keyboardShouldPersistTaps="handled">
          <View style={[styles.card, { backgroundColor: colors.surface, borderColor: colors.surfaceBorder }]}>
            <Text role="heading" aria-level={2} style={[styles.title, { color: colors.neutralStrong }]}>
              {TITLE}
            </Text>
            <Text style={[styles.small, { color: colors.neutral }]}>Pick a start and end date.</Text>
            <View style={styles.dates}>
              <DatePickerField label="Start date" value={startYmd} onChange={thenClear(onChangeStart)} />
              <DatePickerField label="End date" value={endYmd} onChange={thenClear(onChangeEnd)} />
            </View>
            {error ? (
              <Text role="alert" style={[styles.small, { color: colors.danger }]}>
                {error}
              </Text>
            ) : null}
            <View style={styles.buttons}>
              <Pressable
                role="button"
                onPress={onCancel}
                style={({ pressed }) => [styles.button, pressed && styles.pressed]}
              >
                <Text style={[styles.cancel, { color: colors.neutral }]}>Cancel</Text>
              </Pressable>
              <Pressable
                role="button"
                onPress={onApply}
                style={({ pressed }) => [styles.button, { backgroundColor: colors.primary }, pressed && styles.pressed]}
              >
                <Text style={[styles.apply, { color: colors.primaryOnSurface }]}>Apply range</Text>
              </Pressable>
            </View>
          </View>
        </ScrollView>
      </KeyboardAvoidingView>
    </Overlay>
  );
}

/**
 * `flexGrow` on the scrolled content centres a short card and still lets a tall one scroll, which
 * a fixed height would not.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  centred: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 20 },
  card: {
    width: '100%',
    maxWidth: 440,
    gap: 8,
    padding: 20,
    borderWidth: 1,
    borderRadius: 20,
    boxShadow: ELEVATION.dialog,
  },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '700' },
  small: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  dates: { flexDirection: 'row', flexWrap: 'wrap', gap: 12, marginVertical: 8 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 10, marginTop: 8 },
  button: {
    justifyContent: 'center',
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderRadius: 12,
  },
  cancel: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  apply: { fontSize: FONT_SIZE.md, fontWeight: '700' },
  pressed: { opacity: OPACITY.pressed },
});
