/*
 * Lists the ways to pay and starts the step for the one chosen, by tile, digit key or the continue
 * key. The tiles and keys wait until the sheet knows its tenders, and then focus moves to the
 * marked tile. All routes end in sheet.choose, except exact cash, which goes straight to
 * sheet.take without a cash step.
 */
import { useEffect, useRef } from 'react';
import { View } from 'react-native';
import { expectEnter } from '@/components/base/last-press';
import { Button } from '@/components/kit';
import { PaymentSheetLayout, useCompactPaymentScreen } from '@/components/payments';
import { usePaymentDigitShortcuts, useShortcut, useShortcutBindings } from '@/components/shortcuts';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { previewCash } from '@/lib/checkout/cash-tender';
import { namedCustomerOf } from '@/lib/checkout/checkout-sale';
import { PAYMENT_DIGIT_ACTIONS } from '@/lib/shortcuts/actions';
import { formatChordLabel } from '@/lib/shortcuts/chords';
import { isNative } from '@/platform/app/runtime';
import { cashSaleOf } from '../cash/use-cash-sale';
import { SheetError, StepTitle, wideStep } from './StepFrame';
import { TenderTile, tenderGrid } from './TenderTile';
import { checkoutTenderOption } from './tender-looks';
import type { PaymentSheet } from './use-payment-sheet';

interface TenderListProps {
  sheet: PaymentSheet;
  /**
   * Id of the tender to highlight, to focus, and to choose with the continue key.
   */
  marked?: string;
}

export function TenderList({ sheet, marked }: TenderListProps) {
  const { sale, tenders, isProcessing } = sheet;
  const { isTablet } = useCompactPaymentScreen();
  const { isOnline } = useNetworkStatus();
  const first = useRef<View>(null);
  const takesCash = tenders.isKnown && tenders.list.some(({ id }) => id === 'cash');
  // If the marked tender isn't in the list, focus goes to the first tile.
  const focused = tenders.list.find(({ id }) => id === marked) ?? tenders.list[0];

  useEffect(() => {
    // Before this there are no tiles, so there would be nothing to focus.
    if (!tenders.isKnown) return;
    first.current?.focus();
    // Whoever sells by keyboard types the amount next, whose first digit would choose another tender.
    expectEnter();
  }, [tenders.isKnown]);

  // Digits count enabled tenders only: with cash, a disabled card and cheque, the second digit
  // chooses cheque.
  const usable = tenders.list.filter(({ enabled }) => enabled);
  // Leaving the argument undefined picks the first usable tender; with none usable nothing
  // happens.
  const choose = (tender = usable[0]) => tender && sheet.choose(tender.id);
  const takesKeys = { enabled: tenders.isKnown && !isProcessing };
  // The place is checked first because an undefined tender would fall back to the first one, so a
  // digit beyond the list would choose wrongly.
  usePaymentDigitShortcuts((place) => usable[place] && choose(usable[place]), takesKeys);
  // Here the fallback is wanted: a marked tender that is absent or disabled gives way to the first
  // usable one.
  useShortcut('primaryContinue', () => choose(usable.find(({ id }) => id === marked)), takesKeys);
  useShortcut('loadOnlinePayments', sheet.loadOnlineTenders, takesKeys);
  const chordOf = useShortcutBindings();
  const keyLabelOf = (id: string) => {
    // A disabled tender is not found, and index -1 yields no action and so no label.
    const action = PAYMENT_DIGIT_ACTIONS[usable.findIndex((tender) => tender.id === id)];
    return action && isTablet && !isNative() ? formatChordLabel(chordOf(action)) : undefined;
  };

  // A named customer's cash may have older debts to pay first, which the cash step shows.
  const offersExact = takesCash && !namedCustomerOf(sale);
  // The amount received equals the charge, so there is no change to work out.
  const takeExact = () => sheet.take({ method: 'cash', cash: previewCash(cashSaleOf(sale), sale.chargeCents) });

  return (
    <PaymentSheetLayout
      contentContainerStyle={isTablet && wideStep}
      footer={offersExact ? <Button size="lg" title="Exact cash" loading={isProcessing} onPress={takeExact} /> : null}
    >
      {isTablet ? <StepTitle text="How are they paying?" /> : null}
      <SheetError sheet={sheet} />
      <View style={tenderGrid}>
        {(tenders.isKnown ? tenders.list : []).map(({ id, name, description, enabled, requiresOnline }) => {
          const look = checkoutTenderOption(id);
          const subtitle = (requiresOnline && isOnline && look.subtitle) || description;
          return (
            <TenderTile
              key={id}
              ref={id === focused?.id ? first : undefined}
              tender={{ ...look, title: name, subtitle }}
              keyLabel={keyLabelOf(id)}
              isMarked={id === marked}
              disabled={!enabled || isProcessing}
              onPress={() => sheet.choose(id)}
            />
          );
        })}
      </View>
    </PaymentSheetLayout>
  );
}
