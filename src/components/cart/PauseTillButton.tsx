/*
 * Puts the running sale aside and offers a button for it. The hook asks canPauseTill whether that
 * can be done now, and its pause() leaves the work to pauseLiveTill and acts on the result:
 * success leads back to the register and is announced, a refusal may raise a toast. The button
 * only draws what the hook tells it, so another control can use the hook alone and behave alike.
 */
import { router } from 'expo-router';
import { StyleSheet } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { showErrorToast } from '@/components/overlays/toast';
import { PARKED_TILL_CAP } from '@/lib/cart/parked-till';
import { REGISTER_HREF } from '@/lib/landing/routes';
import { pathsMatch } from '@/lib/navigation/paths';
import { announce } from '@/platform/screen/announce';
import { canPauseTill, pauseLiveTill } from '@/services/sales/till/till-session';
import { useCartStore } from '@/stores/cart/cart-store';
import { useParkedTillStore } from '@/stores/cart/parked-tills';
import { getObservedPathname } from '@/stores/navigation';
import { OPACITY } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { PAYMENT_FIELD } from '@/theme/payment-fields';
import { useThemeColor } from '@/theme/theme-store';

/**
 * Keyed by the reason that pauseLiveTill gives. A reason without an entry here raises no toast, so
 * a new one stays silent until it gets its sentence.
 */
const REFUSALS: Record<string, string> = {
  processing: 'Finish this payment before pausing.',
  cap: `Too many paused sales (${PARKED_TILL_CAP}). Resume or clear one first.`,
};

export function usePauseTillAction({ customerName }: { customerName?: string } = {}) {
  // The answer hangs on both stores, and each asks again when it changes.
  const afterCartChange = useCartStore(() => canPauseTill());
  // canPauseTill gets nothing from the selector; the subscription is there to run it again. An
  // answer of false from either store is enough to switch the button off.
  const afterParking = useParkedTillStore(() => canPauseTill());

  async function pause() {
    const result = await pauseLiveTill({ customerName });
    // Back to the register that lies below: replacing this screen would open a second one, and load its catalogue.
    if (result.ok && !pathsMatch(getObservedPathname(), REGISTER_HREF)) router.dismissTo(REGISTER_HREF);
    if (result.ok) announce('Sale paused');
    const refusal = result.ok ? undefined : REFUSALS[result.reason];
    if (refusal) showErrorToast(refusal);
    // Handed on so that a caller can tell a pause from a refusal; the button below drops it.
    return result;
  }
  return { pause, enabled: afterCartChange && afterParking };
}

export function PauseTillButton({
  customerName,
  variant = 'ghost',
}: {
  customerName?: string;
  variant?: 'ghost' | 'onPrimary';
}) {
  const colors = useThemeColor();
  const { pause, enabled } = usePauseTillAction({ customerName });
  const isOnPrimary = variant === 'onPrimary';
  return (
    <Pressable
      role="button"
      accessibilityLabel="Pause sale"
      accessibilityState={{ disabled: !enabled }}
      disabled={!enabled}
      hitSlop={10}
      onPress={() => void pause()}
      style={({ pressed }) => [
        styles.button,
        isOnPrimary && { backgroundColor: PAYMENT_FIELD.ring },
        pressed && { opacity: OPACITY.pressed },
        !enabled && { opacity: OPACITY.disabled },
      ]}
    >
      <Icon name="pause" size={20} color={isOnPrimary ? colors.primaryOnSurface : colors.neutralStrong} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: KIT_RADIUS.control },
});
