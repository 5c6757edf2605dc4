/*
 * Puts a button with a count in the header and opens a sheet of the paused sales of this user at
 * this outlet. The list comes from the parked till store, while resuming and clearing go through
 * the till session service. Resuming first gives up the focus and closes the sheet, then reports
 * the outcome through toasts, an alert or a question about the customer. Clearing, of one sale or
 * of all, waits for a confirmation.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import { AppText } from '@/components/base/Text';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, KIT_RADIUS, Sheet } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { Hint } from '@/components/kit/Words';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { showErrorToast, showInfoToast } from '@/components/overlays/toast';
import { cartGroupTotalCents } from '@/lib/cart/groups';
import type { ParkedTillSession } from '@/lib/cart/parked-till';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { formatCurrency } from '@/lib/money';
import { clearAllParkedTills, clearParkedTill, resumeParkedTill } from '@/services/sales/till/till-session';
import { useAuthStore } from '@/stores/auth-store';
import { useParkedTillStore } from '@/stores/cart';
import { useThemeColor } from '@/theme/theme-store';
import { CountMark } from '../CountMark';
import { useHeaderLook } from './header-look';

/**
 * Resolves to whether the person agreed. The callers chain the clearing with &&, so a refusal ends
 * there.
 */
const confirmClearing = (title: string, message: string) =>
  confirm(title, message, { confirmText: 'Clear', destructive: true });

/**
 * Calls itself at most once more: the first try may come back with 'other_customer', and after a
 * yes the second try carries isConfirmed. Every other outcome is told to the person here, so
 * callers need not wait for it.
 */
async function resume(session: ParkedTillSession, isConfirmed = false): Promise<void> {
  // The catch logs and yields undefined, so a thrown error ends in the same toast below as a
  // refusal with another reason.
  const result = await resumeParkedTill(session.id, { isConfirmed }).catch((error) =>
    console.error('[ParkedTills] Resuming failed', error),
  );
  // Has to come before the general failure check, since this result is not ok either and would
  // otherwise be reported as an error. A no to the question ends quietly, without a toast.
  if (result && !result.ok && result.reason === 'other_customer') {
    const question = `These goods were for ${result.was}. Sell them to ${result.now}?`;
    if (await confirm('Another customer', question, { confirmText: 'Sell them' })) await resume(session, true);
    return;
  }
  if (!result?.ok) return showErrorToast('This sale could not be resumed.');
  // These two are independent: one resume can both pause the sale that was open and reduce
  // quantities, and then both are told. The reduced ones get an alert, as the person has to check
  // them before payment.
  if (result.swapped) showInfoToast('The sale that was open is paused now.');
  if (result.clampedNames.length > 0)
    showAlert('Quantities reduced', `Check these before you take payment: ${result.clampedNames.join(', ')}.`);
}

interface ParkedTillPopoverProps {
  currencyCode: string;
  /** Takes the focus back to the sale: the next Enter would open the list again. */
  onResume: () => void;
}

/** The sales that this person has paused at this outlet. */
export function ParkedTillPopover({ currencyCode, onResume }: ParkedTillPopoverProps) {
  const colors = useThemeColor();
  const look = useHeaderLook();
  const userId = useAuthStore((auth) => auth.user?.id ?? '');
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? '');
  const timezone = useStoreTimezone(storeId);
  // The selector may hand back a new array each time. useShallow compares the entries, so the
  // popover renders again only when a session in the list has changed, not on every change of the
  // store.
  const sessions = useParkedTillStore(useShallow((parked) => parked.sessionsFor(userId, storeId)));
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);

  // One paused sale: label and total, the names of the goods, then the time it was paused in the
  // store's timezone. The total is worked out from the lines kept in the session, not from the
  // live cart. The rows are built only while the sheet is open, which spares the header that work
  // during a sale.
  const row = (session: ParkedTillSession) => (
    <View key={session.id} style={[styles.session, { borderColor: colors.surfaceBorderStrong }]}>
      <View style={styles.line}>
        <AppText weight="semiBold" numberOfLines={1} style={[styles.grows, { color: colors.neutralStrong }]}>
          {session.label}
        </AppText>
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          {formatCurrency(cartGroupTotalCents({ lines: session.cart.items }, currencyCode), currencyCode)}
        </AppText>
      </View>
      <Hint numberOfLines={1}>{session.cart.items.map(({ name }) => name).join(', ')}</Hint>
      <View style={styles.line}>
        <AppText variant="sm" style={[styles.grows, { color: colors.neutral }]}>
          {formatStoreDateTime(session.pausedAt, timezone)}
        </AppText>
        <IconButton
          label={`Clear ${session.label}`}
          icon="trash-outline"
          side={36}
          color={colors.danger}
          onPress={async () =>
            (await confirmClearing('Clear this paused sale?', session.label)) && clearParkedTill(session.id)
          }
        />
        <Button
          size="sm"
          variant="outline"
          title="Resume"
          accessibilityLabel={`Resume ${session.label}`}
          onPress={() => {
            // The order matters. The focus leaves the list first, so that a scanner's Enter cannot
            // press the button again, and the sheet closes before resume may put its own question
            // on the screen.
            onResume();
            close();
            void resume(session);
          }}
        />
      </View>
    </View>
  );

  return (
    <>
      <IconButton
        label={`Paused sales: ${sessions.length}`}
        icon="albums-outline"
        onPress={() => setIsOpen(true)}
        {...look.button}
      >
        <CountMark count={sessions.length} />
      </IconButton>
      <Sheet visible={isOpen} scroll title="Paused sales" onClose={close}>
        <View style={styles.list}>
          {sessions.length === 0 ? (
            <AppText style={{ color: colors.neutral }}>
              No sale is paused. When a customer steps away, tap pause in the cart and serve the next one. Their sale
              waits here.
            </AppText>
          ) : null}
          {isOpen ? sessions.map(row) : null}
          <View style={styles.line}>
            {sessions.length > 1 ? (
              <Button
                variant="ghost"
                title="Clear all"
                style={styles.grows}
                onPress={async () =>
                  (await confirmClearing('Clear all paused sales?', `${sessions.length} sales will be gone.`)) &&
                  clearAllParkedTills(userId, storeId)
                }
              />
            ) : null}
            <Button variant="secondary" title="Close" onPress={close} style={styles.grows} />
          </View>
        </View>
      </Sheet>
    </>
  );
}

const styles = StyleSheet.create({
  list: { gap: 12 },
  session: { gap: 4, padding: 12, borderWidth: 1, borderRadius: KIT_RADIUS.card },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  grows: { flex: 1 },
});
