import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { View } from 'react-native';
import { Button } from '@/components/kit';
import { PaymentSheetLayout, useCompactPaymentScreen } from '@/components/payments';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { previewCash } from '@/lib/checkout/cash-tender';
import { namedCustomerOf } from '@/lib/checkout/checkout-sale';
import { watchKeyPresses } from '@/platform/key-presses';
import { cashSaleOf } from '../cash/use-cash-sale';
import { SheetError, StepTitle, wideStep } from './StepFrame';
import { TenderTile, tenderGrid } from './TenderTile';
import { checkoutTenderOption } from './tender-looks';
import type { PaymentSheet } from './use-payment-sheet';

/** "Exact cash" stands where "Checkout" stood: a double tap on that must not sell. */
const SECOND_TAP_MS = 350;

interface TenderListProps {
  sheet: PaymentSheet;
  marked?: string;
  /** With the first digit of the amount, when the cashier simply began to type it. */
  onCash(typed: string): void;
}

export function TenderList({ sheet, marked, onCash }: TenderListProps) {
  const { sale, tenders, isProcessing } = sheet;
  const { isTablet } = useCompactPaymentScreen();
  const { isOnline } = useNetworkStatus();
  const grid = useRef<View>(null);
  const first = useRef<View>(null);
  const takesCash = tenders.isKnown && tenders.list.some(({ id }) => id === 'cash');
  const focused = tenders.list.find(({ id }) => id === marked) ?? tenders.list[0];

  useEffect(() => {
    if (tenders.isKnown) first.current?.focus();
  }, [tenders.isKnown]);

  const [isSettled, setIsSettled] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsSettled(true), SECOND_TAP_MS);
    return () => clearTimeout(timer);
  }, []);

  const onKey = useEffectEvent((key: string) => {
    const beginsAmount = takesCash && /^\d$/.test(key);
    if (beginsAmount) onCash(key);
    return beginsAmount;
  });
  useEffect(() => watchKeyPresses({ place: grid.current, onDown: (key) => onKey(key), onUp: () => {} }), []);

  // A named customer's cash may have older debts to pay first, which the cash step shows.
  const offersExact = takesCash && !namedCustomerOf(sale);
  const takeExact = () => sheet.take({ method: 'cash', cash: previewCash(cashSaleOf(sale), sale.chargeCents) });

  return (
    <PaymentSheetLayout
      contentContainerStyle={isTablet && wideStep}
      footer={
        offersExact ? (
          <Button size="lg" title="Exact cash" disabled={!isSettled} loading={isProcessing} onPress={takeExact} />
        ) : null
      }
    >
      {isTablet ? <StepTitle text="How are they paying?" /> : null}
      <SheetError sheet={sheet} />
      <View ref={grid} style={tenderGrid}>
        {(tenders.isKnown ? tenders.list : []).map(({ id, name, description, enabled, requiresOnline }) => {
          const look = checkoutTenderOption(id);
          const subtitle = (requiresOnline && isOnline && look.subtitle) || description;
          return (
            <TenderTile
              key={id}
              ref={id === focused?.id ? first : undefined}
              tender={{ ...look, title: name, subtitle }}
              isMarked={id === marked}
              disabled={!enabled || isProcessing}
              onPress={() => (id === 'cash' ? onCash('') : sheet.choose(id))}
            />
          );
        })}
      </View>
    </PaymentSheetLayout>
  );
}
