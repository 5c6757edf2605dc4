/*
 * Shows which money moves when the sale is undone, and lets the person choose how a refund is
 * given back where there is a choice. It holds no state: figures, notes and the current method
 * come in as props, and a new choice goes out through onMethod. MoneyLines and OwnCash serve the
 * preview as well, so a change to them shows in both steps.
 */
import { View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Card } from '@/components/kit';
import { RadioRow } from '@/components/kit/RadioRow';
import { cashPaidOutCents, legCents, type UndoLeg } from '@/lib/sales/undo/legs';
import type { UndoRefundMethod, UndoSaleInput } from '@/lib/sales/undo/sale';
import { UNDO_CASH_IS_YOURS, type UndoMoneyStep } from '@/lib/sales/undo/steps';
import { refundMethodChoice } from '@/lib/sales/undo/tenders';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, InlineMessage, layout } from '../parts';

/**
 * Keyed by refund method, and each entry is spread into a RadioRow as its label and hint. The keys
 * have to cover the methods that refundMethodChoice can give.
 */
const METHODS = {
  store_credit: { label: 'Store credit', hint: 'Stays on the customer’s account for next time.' },
  cash: { label: 'Cash', hint: 'Handed back from the drawer.' },
};

interface MoneyStepProps {
  sale: UndoSaleInput;
  view: UndoMoneyStep;
  onMethod(method: UndoRefundMethod): void;
}

export function MoneyStep({ sale, view, onMethod }: MoneyStepProps) {
  // No choice is worked out unless the refunds to store credit among the lines come to more than
  // 0.
  const choice = legCents(view.lines, 'refund', 'store_credit') > 0 ? refundMethodChoice(sale) : null;
  return (
    <>
      <MoneyLines lines={view.lines} />
      {choice && (
        <View style={layout.stack}>
          <Hint>Give it back as</Hint>
          {choice.methods.map((method) => (
            <RadioRow
              key={method}
              {...METHODS[method]}
              checked={view.refundMethod === method}
              onPress={() => onMethod(method)}
            />
          ))}
        </View>
      )}
      {view.notes.map((note) => (
        <InlineMessage key={note} text={note} />
      ))}
      <OwnCash sale={sale} lines={view.lines} drawers={view.drawers} />
      <InlineMessage icon="time-outline" text={sale.balanceNote} />
      <InlineMessage text="Nothing has been changed yet." />
    </>
  );
}

/**
 * Takes lines and drawers one by one instead of a whole view, because the preview keeps its lines
 * under another name.
 */
interface OwnCashProps {
  sale: UndoSaleInput;
  lines: readonly UndoLeg[];
  drawers: UndoMoneyStep['drawers'];
}

/** Where there is no other drawer to take it from, and somebody else made the sale. */
export const OwnCash = ({ sale: { cashierId, actor }, lines, drawers }: OwnCashProps) =>
  cashPaidOutCents(lines) > 0 && drawers.length <= 1 && cashierId !== actor.userId ? (
    <InlineMessage icon="cash-outline" text={UNDO_CASH_IS_YOURS} />
  ) : null;

/**
 * Asks for no more of a line than it shows, so the lines of both steps fit. An empty list is worth
 * saying too: the heading then reads that no money moves.
 */
export function MoneyLines({ lines }: { lines: readonly { text: string; tone?: string; saleId?: string }[] }) {
  const colors = useThemeColor();
  // An unknown tone, or none, gets the neutral colour.
  const colorOf = (tone?: string) =>
    tone === 'owed' ? colors.danger : tone === 'credit' ? colors.success : colors.neutralStrong;
  return (
    <Card style={layout.stack}>
      <Hint>{lines.length > 0 ? 'Money' : 'No money moves.'}</Hint>
      {lines.map(({ text, tone, saleId }) => (
        <AppText key={`${saleId}:${text}`} variant="lg" weight="bold" style={{ color: colorOf(tone) }}>
          {text}
        </AppText>
      ))}
    </Card>
  );
}
