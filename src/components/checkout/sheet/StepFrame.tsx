import { type ReactNode, useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { FocusedHeading } from '@/components/base/FocusedHeading';
import { AppText } from '@/components/base/Text';
import { Banner } from '@/components/kit';
import { PaymentSheetLayout, StepActions, useCompactPaymentScreen } from '@/components/payments';
import { useThemeColor } from '@/theme/theme-store';
import type { PaymentSheet } from './use-payment-sheet';

interface StepFrameProps {
  sheet: PaymentSheet;
  title: string;
  action: { title: string; onPress(): void; disabled?: boolean };
  /** A step without a field: Enter confirms it. */
  focusesAction?: boolean;
  /** What the action comes to, where the keyboard leaves no room for it in the step. */
  result?: ReactNode;
  children: ReactNode;
}

export function StepTitle({ text }: { text: string }) {
  const colors = useThemeColor();
  return (
    <FocusedHeading>
      <AppText variant="lg" weight="semiBold" style={{ color: colors.neutralStrong }}>
        {text}
      </AppText>
    </FocusedHeading>
  );
}

export function SheetError({ sheet }: { sheet: PaymentSheet }) {
  if (!sheet.error) return null;
  return (
    <View role="alert">
      <Banner tone="danger">{sheet.error}</Banner>
    </View>
  );
}

/** One tender's step. What went wrong stands by the button, where it can't be scrolled out of sight. */
export function StepFrame({ sheet, title, action, focusesAction = false, result, children }: StepFrameProps) {
  const { isTablet } = useCompactPaymentScreen();
  const button = useRef<View>(null);
  const takesFocus = focusesAction && sheet.picking === null;
  useEffect(() => {
    if (takesFocus) button.current?.focus();
  }, [takesFocus]);
  return (
    <PaymentSheetLayout
      keyboardAvoiding
      contentContainerStyle={isTablet && wideStep}
      footer={
        <>
          <SheetError sheet={sheet} />
          {result}
          <StepActions ref={button} {...action} isBusy={sheet.isProcessing} onBack={sheet.back} />
        </>
      }
    >
      <StepTitle text={title} />
      {children}
    </PaymentSheetLayout>
  );
}

export const { wideStep } = StyleSheet.create({ wideStep: { paddingHorizontal: 24, paddingTop: 20 } });
