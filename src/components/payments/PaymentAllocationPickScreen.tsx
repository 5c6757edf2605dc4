import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useLocalData } from '@/components/data';
import { Banner, Card, EmptyState, FORM_MAX_WIDTH } from '@/components/kit';
import { createCheckoutAttemptGate } from '@/lib/checkout/attempt-gate';
import { formatCurrency } from '@/lib/money';
import { debtLineTitle, debtShareStatusText } from '@/lib/sales/allocation/breakdown-text';
import { type AllocationPreview, previewAllocation } from '@/services/receivables/allocation-preview';
import { useThemeColor } from '@/theme/theme-store';
import { type AllocationHost, type AllocationStop, confirmAllocation } from './confirm-allocation';
import { FigureRow } from './FigureRow';
import { PaymentSheetLayout } from './PaymentSheetLayout';
import { StepActions } from './StepActions';

export interface PaymentAllocationPickScreenProps extends AllocationHost {
  rePresentedCheque?: boolean;
  /** How fresh the balance is. */
  balanceNote?: string | null;
  onCancel(): void;
}

/** Shows which debts a payment or a clearing cheque pays, before it is written. */
export function PaymentAllocationPickScreen(props: PaymentAllocationPickScreenProps) {
  const { storeId, customerId, paymentCents, recordPayment, rePresentedCheque, balanceNote, onCancel } = props;
  const colors = useThemeColor();
  const [gate] = useState(createCheckoutAttemptGate);
  const [isBusy, setIsBusy] = useState(false);
  const [stop, setStop] = useState<AllocationStop | null>(null);
  const [newerDueCents, setNewerDueCents] = useState<number | null>(null);
  const host = { ...props, dueCents: newerDueCents ?? props.dueCents };
  // It doesn't follow the tables: what the person confirms is what they have read.
  const key = JSON.stringify([storeId, customerId, paymentCents, host.dueCents, recordPayment]);
  const preview = useLocalData(key, [], () => previewAllocation(host));

  async function confirm() {
    if (!preview.data || !gate.claim()) return;
    setIsBusy(true);
    const stopped = await confirmAllocation(host, preview.data);
    setStop(stopped);
    if (stopped?.dueCents !== undefined) {
      setNewerDueCents(stopped.dueCents);
      preview.retry();
    }
    setIsBusy(false);
    gate.release();
  }

  return (
    <PaymentSheetLayout
      style={styles.page}
      footer={
        <>
          {stop ? (
            <View role="alert">
              <Banner tone={stop.dueCents === undefined ? 'danger' : 'warning'}>{stop.message}</Banner>
            </View>
          ) : null}
          <StepActions
            title={props.allocationPurpose === 'cheque_clear' ? 'Confirm clearance' : 'Record payment'}
            disabled={!preview.data || preview.isRefreshing}
            isBusy={isBusy}
            onPress={confirm}
            onBack={onCancel}
          />
        </>
      }
    >
      {rePresentedCheque ? <Banner title="This cheque bounced before and was presented again." /> : null}
      {preview.data ? <Breakdown {...preview.data} host={host} /> : null}
      {preview.status === 'loading' ? <ActivityIndicator color={colors.primary} /> : null}
      {preview.status === 'failed' ? (
        <EmptyState title="The debts could not be read" actionLabel="Try again" onAction={preview.retry} />
      ) : null}
      {balanceNote ? (
        <AppText variant="sm" style={{ color: colors.neutral }}>
          {balanceNote}
        </AppText>
      ) : null}
    </PaymentSheetLayout>
  );
}

function Breakdown({ plan, isPendingCheque, host }: AllocationPreview & { host: AllocationHost }) {
  const colors = useThemeColor();
  const money = (cents: number) => formatCurrency(cents, host.currencyCode);
  const { recordPayment } = host;
  const row = (label: string, cents = 0) => (cents > 0 ? <FigureRow label={label} figure={money(cents)} /> : null);
  return (
    <>
      <Card style={styles.rows}>
        <FigureRow isMain label={recordPayment?.customerName ?? 'Payment received'} figure={money(plan.paymentCents)} />
        {row('Store credit', recordPayment?.creditBudgetCents)}
        {recordPayment ? row(recordPayment.tenderLabel, recordPayment.moneyCents) : null}
      </Card>
      <Card style={styles.rows}>
        {plan.applied.length > 0 ? (
          <AppText role="heading" aria-level={2} weight="semiBold" style={{ color: colors.neutralStrong }}>
            Pays the oldest debts first
          </AppText>
        ) : null}
        {plan.applied.map((share) => (
          <FigureRow
            key={share.saleId}
            label={`${debtLineTitle(share)}\n${debtShareStatusText(share, money, isPendingCheque)}`}
            figure={money(share.amountCents)}
          />
        ))}
        {row('Added to customer credit', plan.creditCents)}
        {row('Stays on the account', plan.accountHoldCents)}
        <View style={{ borderTopWidth: 1, borderColor: colors.surfaceBorder }} />
        <FigureRow isMain label="Customer still owes" figure={money(plan.customerStillOwesCents)} />
      </Card>
    </>
  );
}

const styles = StyleSheet.create({
  page: { alignSelf: 'center', width: '100%', maxWidth: FORM_MAX_WIDTH },
  rows: { gap: 12 },
});
