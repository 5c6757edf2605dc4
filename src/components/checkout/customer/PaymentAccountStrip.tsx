import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { StatusBadge } from '@/components/kit';
import { FigureRow } from '@/components/payments/FigureRow';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { formatCurrency } from '@/lib/money';
import {
  customerOwesCents,
  storeCreditAvailableCents,
  storeCreditCheckoutLines,
} from '@/lib/sales/recording/store-credit';
import { useThemeColor } from '@/theme/theme-store';

interface PaymentAccountStripProps {
  named: boolean;
  balanceCents: number;
  currency: string;
  saleTotalCents?: number;
  showDue?: boolean;
}

/** A named customer's store credit and what it does to this sale, or what they owe. */
export function PaymentAccountStrip({
  named,
  balanceCents,
  currency,
  saleTotalCents,
  showDue = true,
}: PaymentAccountStripProps) {
  const colors = useThemeColor();
  const { isOnline } = useNetworkStatus();
  const money = (cents: number) => formatCurrency(cents, currency);
  const owed = customerOwesCents(balanceCents, named);
  const credit = storeCreditAvailableCents(balanceCents, named);
  if (owed > 0 && showDue) return <StatusBadge tone="warning" label={`Due ${money(owed)}`} style={styles.badge} />;
  if (credit === 0) return null;

  const lines = saleTotalCents === undefined ? null : storeCreditCheckoutLines({ saleTotalCents, balanceCents, named });
  return (
    <View style={styles.strip}>
      <StatusBadge tone="success" label={`Credit ${money(credit)}`} style={styles.badge} />
      {lines ? (
        <>
          <FigureRow label="Store credit applied" figure={`−${money(lines.appliedCents)}`} />
          <FigureRow label="Left to pay" figure={lines.leftToPayCents > 0 ? money(lines.leftToPayCents) : 'Nothing'} />
          {lines.creditLeftCents > 0 ? (
            <FigureRow label="Stays as credit" figure={money(lines.creditLeftCents)} />
          ) : null}
        </>
      ) : null}
      {isOnline ? null : (
        <AppText variant="sm" style={{ color: colors.warningStrong }}>
          Not yet confirmed. The server confirms this credit when the till is back online.
        </AppText>
      )}
    </View>
  );
}

const styles = StyleSheet.create({ strip: { gap: 4 }, badge: { alignSelf: 'flex-start' } });
