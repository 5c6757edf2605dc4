/*
 * Offers a text button that voids one sale after a confirmation and then tells the cashier which
 * money or cheque has to change hands. `ask` checks the right and puts the question; the outcome
 * goes to `voided` or `refused`, and the parent hears of it through `onVoided` on success alone.
 */
import { useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { saleNeedsCashMethodSwitch } from '@/lib/sales/payment-methods';
import { REFUND_WAYS } from '@/lib/sales/undo/legs';
import { canonicalMethod } from '@/lib/sales/undo/tenders';
import { messageOr } from '@/lib/values/error-message';
import { type VoidedMoney, voidTransaction } from '@/services/sales/void-sale';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

const TITLE = 'Void Transaction';
const QUESTION = 'Are you sure you want to void this transaction? This action cannot be undone.';

interface VoidSaleButtonProps {
  sale: { id: string; payment_method?: string | null };
  onVoided(): void;
}

export function VoidSaleButton({ sale, onVoided }: VoidSaleButtonProps) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  const { can, guard } = usePermission();
  const [isVoiding, setIsVoiding] = useState(false);
  // A ref, because it changes at once: a second tap before the next render is already stopped.
  // `isVoiding` is state and drives the spinner.
  const isAsked = useRef(false);

  const voided = ({ toGiveBackCents, olderDebtCents, chequeBackCents, chequeKeptCents }: VoidedMoney) => {
    const back = money(toGiveBackCents);
    // No card or wallet is given anything back by a void, and cash for it would be missing at the cash-up.
    const way = REFUND_WAYS[canonicalMethod(sale.payment_method)];
    // Stays empty for methods that need no switch, so the sentence about giving money back then
    // names no way.
    const byYou = saleNeedsCashMethodSwitch(sale.payment_method) ? ` by ${way} yourself, not from the drawer` : '';
    // An amount of 0 leaves `false` in the list, which the filter drops. With 1500 cents to give
    // back and the other three at 0, the message has two sentences.
    const lines = [
      'Transaction voided successfully.',
      toGiveBackCents > 0 && `Give the customer ${back} back${byYou}.`,
      chequeBackCents > 0 && `Hand back the cheque for ${money(chequeBackCents)}.`,
      chequeKeptCents > 0 && `The cheque for ${money(chequeKeptCents)} stays in “Cheques”.`,
      olderDebtCents > 0 && `${money(olderDebtCents)} of it had paid older debts, which are owed again.`,
    ];
    showAlert('Success', lines.filter(Boolean).join(' '));
    onVoided();
  };
  const refused = (error: unknown) => {
    console.error('Void error:', error);
    showAlert('Error', messageOr(error, 'Failed to void transaction'));
  };
  const ask = async () => {
    if (isAsked.current || !guard('sales', 'void')) return;
    isAsked.current = true;
    if (await confirm(TITLE, QUESTION, { confirmText: TITLE, destructive: true })) {
      setIsVoiding(true);
      // The two-argument form matters: `refused` hears of a failed void, but not of an error
      // thrown inside `voided`, when the sale is already void.
      await voidTransaction(sale.id).then(voided, refused);
      setIsVoiding(false);
    }
    // Reached after a "no" as well, so the question can be asked again.
    isAsked.current = false;
  };

  // Stands below the hooks, which React needs called in the same order on every render.
  if (!can('sales', 'void')) return null;
  return (
    <Button variant="ghost" accessibilityLabel="Void this sale" loading={isVoiding} onPress={ask}>
      <Text style={[styles.link, { color: colors.neutral }]}>Void this sale</Text>
    </Button>
  );
}

const styles = StyleSheet.create({ link: { fontSize: FONT_SIZE.sm, fontWeight: '600' } });
