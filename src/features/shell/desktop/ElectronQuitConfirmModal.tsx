/*
 * Asks whether to quit when the desktop window is closing on unfinished work. The store holds the
 * whole question: whether it is open, the reasons, whether more are being looked for, and resolve,
 * which takes the answer. True lets the window close and false keeps it open. Both buttons, a
 * dismissal and the effect's cleanup answer through it, so the shell isn't left waiting when the
 * dialog goes away.
 */
import { useEffect, useRef } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { Overlay } from '@/components/overlays/Overlay';
import type { QuitReason } from '@/lib/session/quit-confirm';
import { getElectronApi, isElectron } from '@/platform/app/runtime';
import { useElectronQuitConfirmStore } from '@/stores/electron-quit-confirm-store';
import { ELEVATION } from '@/theme/elevation';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * Typed by every reason id, so a new kind of reason doesn't compile until it has an icon here.
 */
const GLYPHS: Record<QuitReason['id'], IconName> = { sale: 'cart-outline', 'parked-carts': 'albums-outline' };

/** The desktop window was told to close while something on the till would be lost by that. */
export function ElectronQuitConfirmModal() {
  // The check stands in a component of its own, so that the store subscription and the effect
  // exist on the desktop only.
  return isElectron() ? <QuitConfirm /> : null;
}

function QuitConfirm() {
  const colors = useThemeColor();
  // The list may be drawn before it is complete: while loading is true, a spinner row stands below
  // the reasons found so far.
  const { visible, reasons, loading, resolve } = useElectronQuitConfirmStore();
  // Handed to the overlay as the first focus, so that a key pressed without thinking lands on
  // staying, not on quitting.
  const stay = useRef<View>(null);

  useEffect(() => {
    // While hidden no cleanup is registered, so mounting and unmounting a closed dialog answers
    // nothing.
    if (!visible) return;
    // Tells the shell that the dialog is up. If the API or this method is absent, the optional
    // chain skips the catch as well. The cleanup below also runs when visible turns false after an
    // answer, calling resolve with true once more; 'Stay and finish' therefore relies on the first
    // answer being the one that counts.
    getElectronApi()
      ?.notifyCloseGuardReady?.()
      .catch(() => {
        // The dialog answers all the same.
      });
    // Gone without an answer, with the screens around it: the window must still close.
    return () => resolve(true);
  }, [visible, resolve]);

  // Dismissing counts as staying, so only the outline button asks to quit outright. Both buttons
  // stand outside the scroll view and stay in reach however long the list of reasons grows.
  return (
    <Overlay
      visible={visible}
      onDismiss={() => resolve(false)}
      firstFocus={stay}
      style={[styles.backdrop, { backgroundColor: colors.backdropOverlay }]}
    >
      <View role="alertdialog" aria-label="Quit Vesk POS?" style={[styles.card, { backgroundColor: colors.surface }]}>
        <ScrollView keyboardShouldPersistTaps="handled" style={styles.scroll} contentContainerStyle={styles.content}>
          <View style={[styles.badge, { backgroundColor: colors.warningSurface }]}>
            <Icon name="power" size={28} color={colors.warningStrong} />
          </View>
          <Text role="heading" style={[styles.title, { color: colors.neutralStrong }]}>
            Quit Vesk POS?
          </Text>
          <Text style={[styles.text, { color: colors.neutral }]}>This till is not finished yet:</Text>
          <View style={[styles.reasons, { borderColor: colors.surfaceBorder }]}>
            {reasons.map(({ id, label, detail }) => (
              <View key={id} style={styles.reason}>
                <View style={[styles.tile, { backgroundColor: colors.surfaceHighlight }]}>
                  <Icon name={GLYPHS[id]} size={20} color={colors.neutralStrong} />
                </View>
                <View style={styles.texts}>
                  <Text style={[styles.label, { color: colors.neutralStrong }]}>{label}</Text>
                  <Text style={[styles.detail, { color: colors.neutral }]}>{detail}</Text>
                </View>
              </View>
            ))}
            {loading ? (
              <View style={styles.reason}>
                <ActivityIndicator accessibilityLabel="Loading" color={colors.primary} />
                <Text style={[styles.detail, { color: colors.neutral }]}>Looking for more…</Text>
              </View>
            ) : null}
          </View>
          <Text style={[styles.text, { color: colors.neutral }]}>Quitting also signs you out.</Text>
        </ScrollView>
        <Button ref={stay} fullWidth size="lg" title="Stay and finish" onPress={() => resolve(false)} />
        <Button fullWidth size="lg" variant="outline" title="Quit anyway" onPress={() => resolve(true)} />
      </View>
    </Overlay>
  );
}

/**
 * The scroll part may shrink but not grow: a short list leaves the card small, and a long one
 * scrolls once the card fills the height it has. The badge's radius of 28 is half of its 56, which
 * makes it a circle. In a reason, the texts take the width left beside the 40 wide tile, so long
 * details wrap there.
 */
const styles = StyleSheet.create({
  backdrop: { alignItems: 'center', justifyContent: 'center', padding: 16 },
  card: {
    width: '100%',
    maxWidth: 520,
    maxHeight: '100%',
    borderRadius: KIT_RADIUS.sheet,
    padding: 24,
    gap: 12,
    boxShadow: ELEVATION.dialog,
  },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { alignItems: 'center', gap: 12, paddingBottom: 8 },
  badge: { width: 56, height: 56, borderRadius: 28, alignItems: 'center', justifyContent: 'center' },
  title: { fontSize: FONT_SIZE.lg, fontWeight: '700', textAlign: 'center' },
  text: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22, textAlign: 'center' },
  label: { fontSize: FONT_SIZE.md, fontWeight: '600' },
  detail: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
  reasons: { alignSelf: 'stretch', borderWidth: 1, borderRadius: KIT_RADIUS.card, padding: 16, gap: 16 },
  reason: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  tile: { width: 40, height: 40, borderRadius: KIT_RADIUS.control, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, gap: 2 },
});
