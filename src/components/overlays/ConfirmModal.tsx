/*
 * Draws a centred question with one or two answers and an optional extra action, on top of
 * Overlay. It holds no open state: the parent turns visible on and off, and the callbacks only
 * report what was pressed. Overlay takes care of leaving by Back or Escape and of the first focus,
 * both of which depend here on whether onCancel was given and whether the answer is destructive.
 */
import { useId, useRef } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { ELEVATION } from '@/theme/elevation';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';
import { Overlay } from './Overlay';

export interface ConfirmModalProps {
  /**
   * Turn this to false to close, rather than unmounting the component: Overlay keeps the card
   * mounted until its fade has ended.
   */
  visible: boolean;
  title: string;
  message: string;
  /**
   * Pressing the button does not close the dialog; the parent has to do that. Without onCancel
   * this also runs on Back, so a notice must not put anything here that the person could want to
   * refuse.
   */
  onConfirm: () => void;
  /** Without it there is no cancel button, and Back acknowledges the notice. */
  onCancel?: () => void;
  confirmText?: string;
  cancelText?: string;
  icon?: IconName;
  /**
   * Besides the colours of the icon and the confirm button, 'destructive' moves the first focus to
   * the cancel button when there is one.
   */
  confirmStyle?: 'default' | 'destructive';
  /** Does something besides, and leaves the question open. */
  more?: { title: string; onPress(): void };
}

/** A question in the middle of a screen, driven by that screen. */
export function ConfirmModal({
  visible,
  title,
  message,
  onConfirm,
  onCancel,
  confirmText = 'Confirm',
  cancelText = 'Cancel',
  icon,
  confirmStyle = 'default',
  more,
}: ConfirmModalProps) {
  const colors = useThemeColor();
  // When set, the answers stand one above the other at full width. The half style is then left
  // out, because its flex: 1 would share out height instead of width in a column.
  const { fullWidthPrimaryActions } = useUiDensity();
  // Ties the card's aria-describedby to the message text, so a screen reader can read the question
  // along with the title.
  const messageId = useId();
  // Both refs exist on every render, but this one stays null without onCancel, which is why the
  // choice of first focus checks onCancel as well.
  const cancel = useRef<View>(null);
  const confirm = useRef<View>(null);
  const destructive = confirmStyle === 'destructive';
  // Enter pressed straight after opening lands on the focused button. A destructive question with
  // onCancel therefore starts on cancel; a plain one, or a destructive notice without onCancel,
  // starts on confirm.
  return (
    <Overlay
      visible={visible}
      onDismiss={onCancel ?? onConfirm}
      label={title}
      firstFocus={destructive && onCancel ? cancel : confirm}
      style={styles.backdrop}
    >
      <View
        role="alertdialog"
        aria-label={title}
        aria-describedby={messageId}
        style={[styles.card, { backgroundColor: colors.backgroundStrong }]}
      >
        {icon ? (
          <View style={[styles.icon, { backgroundColor: destructive ? 'rgba(239, 68, 68, 0.1)' : colors.primarySoft }]}>
            <Icon name={icon} size={32} color={destructive ? colors.danger : colors.primary} />
          </View>
        ) : null}
        <AppText variant="lg" weight="semiBold" style={[styles.text, { color: colors.neutralStrong }]}>
          {title}
        </AppText>
        <ScrollView keyboardShouldPersistTaps="handled" style={styles.message}>
          <AppText nativeID={messageId} style={[styles.text, styles.messageText, { color: colors.neutral }]}>
            {message}
          </AppText>
        </ScrollView>
        {more ? (
          <Pressable
            role="button"
            onPress={more.onPress}
            style={({ pressed }) => [
              styles.button,
              styles.more,
              { borderColor: colors.primary },
              pressed && styles.pressed,
            ]}
          >
            <AppText weight="semiBold" style={[styles.text, { color: colors.primary }]}>
              {more.title}
            </AppText>
          </Pressable>
        ) : null}
        <View style={[styles.buttons, fullWidthPrimaryActions && styles.stacked]}>
          {onCancel ? (
            <Pressable
              ref={cancel}
              role="button"
              onPress={onCancel}
              style={({ pressed }) => [
                styles.button,
                !fullWidthPrimaryActions && styles.half,
                { backgroundColor: colors.surfaceHighlight },
                pressed && styles.pressed,
              ]}
            >
              <AppText weight="medium" style={[styles.text, { color: colors.neutralStrong }]}>
                {cancelText}
              </AppText>
            </Pressable>
          ) : null}
          <Pressable
            ref={confirm}
            role="button"
            onPress={onConfirm}
            style={({ pressed }) => [
              styles.button,
              !fullWidthPrimaryActions && styles.half,
              { backgroundColor: destructive ? colors.danger : colors.primary },
              pressed && styles.pressed,
            ]}
          >
            <AppText weight="semiBold" style={[styles.text, styles.confirmLabel]}>
              {confirmText}
            </AppText>
          </Pressable>
        </View>
      </View>
    </Overlay>
  );
}

/**
 * The card may grow no taller than the padded backdrop, and only the message may shrink, so a long
 * text scrolls while the title and buttons keep their height. In width, a 400 wide window leaves
 * 352 after 24 of padding on each side, and a wider one stops at 360.
 */
const styles = StyleSheet.create({
  backdrop: { alignItems: 'center', justifyContent: 'center', padding: 24, backgroundColor: 'rgba(0, 0, 0, 0.5)' },
  card: {
    width: '100%',
    maxWidth: 360,
    maxHeight: '100%',
    borderRadius: 20,
    padding: 24,
    alignItems: 'center',
    boxShadow: ELEVATION.dialog,
  },
  icon: { width: 64, height: 64, borderRadius: 32, alignItems: 'center', justifyContent: 'center', marginBottom: 16 },
  text: { textAlign: 'center' },
  message: { flexGrow: 0, flexShrink: 1, alignSelf: 'stretch', marginTop: 8, marginBottom: 24 },
  messageText: { lineHeight: 22 },
  more: { alignSelf: 'stretch', marginBottom: 12, borderWidth: 1 },
  buttons: { flexDirection: 'row', gap: 12, alignSelf: 'stretch' },
  stacked: { flexDirection: 'column' },
  button: { borderRadius: 12, minHeight: 48, paddingHorizontal: 12, paddingVertical: 8, justifyContent: 'center' },
  half: { flex: 1 },
  pressed: { opacity: OPACITY.pressed },
  confirmLabel: { color: '#FFFFFF' },
});
