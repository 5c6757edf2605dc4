import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { ChequeSheet } from '@/components/cheques/ChequeSheet';
import { useLocalData } from '@/components/data';
import { StatusBadge } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { deviceDateTime } from '@/lib/dates/device-locale';
import { formatCurrency } from '@/lib/money';
import { MONEY_ROW_SYNC_LABEL } from '@/lib/receivables/follow-up/money-sync';
import { PAYMENT_WRITE_TABLES } from '@/services/receivables';
import { loadSalePaymentTrail, type SalePaymentLine } from '@/services/receivables/shares/trail';
import { useThemeColor } from '@/theme/theme-store';
import { Note } from './Note';

const TABLES = [...PAYMENT_WRITE_TABLES, 'sync_queue'];

/** The money that was put on a sale, and whether the server has it. Nothing for a sale that was simply paid at the till. */
interface OrderSalePaymentsProps {
  saleId: string;
  currencyCode?: string | null;
  /** Stands alone in a sheet, which would be blank for a sale that was paid at the till. */
  emptyText?: string;
}

export function OrderSalePaymentsSection({ saleId, currencyCode, emptyText }: OrderSalePaymentsProps) {
  const [chequeId, setChequeId] = useState<string | null>(null);
  const { data: trail } = useLocalData(saleId, TABLES, () => loadSalePaymentTrail(saleId));
  if (!trail) return null;
  if (trail.lines.length === 0 && !trail.isIncomplete) return emptyText ? <Note>{emptyText}</Note> : null;
  return (
    <View style={styles.section}>
      <SectionHeading inCard level={3}>
        Payments
      </SectionHeading>
      {trail.lines.map((line) => (
        <PaymentLine
          key={line.key}
          line={line}
          currencyCode={currencyCode}
          onViewCheque={() => setChequeId(line.ledgerId)}
        />
      ))}
      {trail.isIncomplete ? <Note>Some payments could not be read, so this list may be incomplete.</Note> : null}
      {trail.lines.some((line) => !line.sync) ? <Note>Could not check what has reached the server.</Note> : null}
      <ChequeSheet chequeId={chequeId} onClose={() => setChequeId(null)} />
    </View>
  );
}

interface PaymentLineProps {
  line: SalePaymentLine;
  currencyCode?: string | null;
  onViewCheque(): void;
}

function PaymentLine({ line, currencyCode, onViewCheque }: PaymentLineProps) {
  const colors = useThemeColor();
  const syncColors = { synced: colors.neutral, on_device: colors.warningStrong, needs_review: colors.danger };
  return (
    <View style={[styles.line, { borderTopColor: colors.surfaceBorder }]}>
      <View style={styles.head}>
        <AppText weight="semiBold" style={[styles.amount, { color: colors.neutralStrong }]}>
          {formatCurrency(line.amountCents, currencyCode)}
        </AppText>
        {line.tag ? <StatusBadge tone="warning" label={line.tag} /> : null}
        {line.tag === 'Issued' ? (
          <Pressable role="link" accessibilityLabel="View cheque" hitSlop={12} onPress={onViewCheque}>
            <AppText variant="sm" weight="semiBold" style={{ color: colors.primary }}>
              View cheque
            </AppText>
          </Pressable>
        ) : null}
      </View>
      <Note>{`${deviceDateTime(line.at)} · ${line.kind}`}</Note>
      <Note>{line.reference}</Note>
      {line.sync ? (
        <AppText variant="sm" style={{ color: syncColors[line.sync] }}>
          {MONEY_ROW_SYNC_LABEL[line.sync]}
        </AppText>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  section: { gap: 8 },
  line: { paddingTop: 8, borderTopWidth: 1 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12 },
  amount: { fontVariant: ['tabular-nums'] },
});
