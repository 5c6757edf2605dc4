/*
 * Draws a centred dialog with one or two buttons and keeps no state of its own. Pressing a button
 * only calls the caller's handler, so the dialog stays open until the caller sets `visible` to
 * false. Leaving out `onCancel` turns the question into a notice with a single button.
 */
import { Modal, Pressable, StyleSheet, View } from 'react-native';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { useThemeColor } from '@/theme/theme-store';
import { Icon, type IconName } from './Icon';
import { AppText } from './Text';

export interface ConfirmModalProps {
  visible: boolean;
  title: string;
  message: string;
  /**
   * Runs on Back as well when `onCancel` is missing, so an action that needs a real decision must
   * come with `onCancel`.
   */
  onConfirm: () => void;
  /** Without it there is no cancel button, and Back acknowledges the notice. */
  onCancel?: () => void;
  confirmText?: string;
  cancelText?: string;
  icon?: IconName;
  /**
   * Changes colours only; the handlers and the order of the buttons stay the same.
   */
  confirmStyle?: 'default' | 'destructive';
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
}: ConfirmModalProps) {
  const colors = useThemeColor();
  // One flag colours the icon, its circle and the confirm button, so they can't disagree.
  const destructive = confirmStyle === 'destructive';
  // The backdrop is a plain view, so a tap outside the card does nothing: only the buttons and the
  // system's back request give an answer.
  return (
    <Modal transparent animationType="fade" visible={visible} onRequestClose={onCancel ?? onConfirm}>
      <View style={styles.backdrop}>
        <View role="alertdialog" aria-label={title} style={[styles.card, { backgroundColor: colors.backgroundStrong }]}>
          {icon ? (
            <View
              style={[styles.icon, { backgroundColor: destructive ? 'rgba(239, 68, 68, 0.1)' : colors.primarySoft }]}
            >
              <Icon name={icon} size={32} color={destructive ? colors.danger : colors.primary} />
            </View>
          ) : null}
          <AppText variant="lg" weight="semiBold" style={[styles.text, { color: colors.neutralStrong }]}>
            {title}
          </AppText>
          <AppText style={[styles.text, styles.message, { color: colors.neutral }]}>{message}</AppText>
          <View style={styles.buttons}>
            {onCancel ? (
              <Pressable
                accessibilityRole="button"
                onPress={onCancel}
                style={[styles.button, { backgroundColor: colors.surfaceHighlight }]}
              >
                <AppText weight="medium" style={[styles.text, { color: colors.neutralStrong }]}>
                  {cancelText}
                </AppText>
              </Pressable>
            ) : null}
            <Pressable
              accessibilityRole="button"
              onPress={onConfirm}
              style={[styles.button, { backgroundColor: destructive ? colors.danger : colors.primary }]}
            >
              <AppText weight="semiBold" style={[styles.text, styles.confirmLabel]}>
                {confirmText}
              </AppText>
            </Pressable>
          </View>
        </View>
      </View>
    </Modal>
  );
}

/**
 * The card centres its children, so `buttons` has to stretch itself to fill the width. Each button
 * then takes an equal share: in a card 360 wide, padding leaves 312, which gives two buttons 150
 * each beside the gap of 12, or a single one all 312. `minHeight` lets a button grow when its
 * label wraps.
 */
const styles = StyleSheet.create({
  backdrop: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 24,
    backgroundColor: 'rgba(0, 0, 0, 0.5)',
  },
  card: { width: '100%', maxWidth: 360, borderRadius: 20, padding: 24, alignItems: 'center' },
  icon: { width: 64, height: 64, borderRadius: 32, alignItems: 'center', justifyContent: 'center', marginBottom: 16 },
  text: { textAlign: 'center' },
  message: { lineHeight: 22, marginTop: 8, marginBottom: 24 },
  buttons: { flexDirection: 'row', gap: 12, alignSelf: 'stretch' },
  button: { flex: 1, borderRadius: 12, minHeight: 48, paddingHorizontal: 12, justifyContent: 'center' },
  confirmLabel: { color: '#FFFFFF', fontFamily: FONT_WEIGHT.semiBold },
});
