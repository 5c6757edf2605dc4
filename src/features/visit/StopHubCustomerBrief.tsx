import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Loaded, useLocalData } from '@/components/data';
import { Card } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { UnfinishedOrders } from '@/components/payments';
import type { CreditTransactionRow } from '@/db/schema/rows';
import { creditHeadroomCents } from '@/lib/customers/credit-limit';
import {
  type BriefOrder,
  orderItemSubtitle,
  owingHeadline,
  stopHubOrderMoneyLabel,
  stopHubShortId,
  stopHubWhenLabel,
} from '@/lib/field/customer-brief';
import { formatCurrency } from '@/lib/money';
import { fulfillmentStatusLabel } from '@/lib/orders/status-marks';
import { creditRowBalanceAmount } from '@/lib/receivables/credit-balance';
import { formatCreditNotes, getCreditTypeLabel } from '@/lib/receivables/credit-notes';
import { CUSTOMER_BRIEF_TABLES, type CustomerBrief, loadStopHubCustomerBrief } from '@/services/field';
import { readOlderSalesNotice } from '@/services/reports/older-sales';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { useThemeColor } from '@/theme/theme-store';

const TABS = ['Orders', 'Payments', 'Account'] as const;

interface StopHubCustomerBriefProps {
  storeId: string;
  customerId: string;
  currencyCode: string;
}

/** The customer's last orders and payments, and where their account stands. */
export function StopHubCustomerBrief({ storeId, customerId, currencyCode }: StopHubCustomerBriefProps) {
  const colors = useThemeColor();
  const [tab, setTab] = useState<(typeof TABS)[number]>('Orders');
  const brief = useLocalData(`${storeId} ${customerId}`, CUSTOMER_BRIEF_TABLES, async () => {
    const data = await loadStopHubCustomerBrief(storeId, customerId);
    const timezone = await loadStoreTimezone(storeId);
    return { ...data, olderSales: await readOlderSalesNotice(storeId, data.knownSince, timezone) };
  });
  const money = (cents: number) => formatCurrency(cents, currencyCode);
  const show = (data: NonNullable<typeof brief.data>) => {
    if (tab === 'Payments') return <Ledger rows={data.payments} money={money} empty="No payments yet." />;
    return tab === 'Account' ? (
      <Account customerId={customerId} brief={data} money={money} />
    ) : (
      <Orders orders={data.orders} money={money} empty={data.olderSales ?? 'No orders yet.'} />
    );
  };
  return (
    <Card padded={false}>
      <View role="tablist" style={[styles.tabs, { borderColor: colors.surfaceBorder }]}>
        {TABS.map((name) => (
          <Pressable
            key={name}
            role="tab"
            accessibilityLabel={name}
            accessibilityState={{ selected: name === tab }}
            onPress={() => setTab(name)}
            style={[styles.tab, { borderColor: name === tab ? colors.primary : 'transparent' }]}
          >
            <Label style={{ color: name === tab ? colors.primary : colors.neutral }}>{name}</Label>
          </Pressable>
        ))}
      </View>
      {/* What was shown stays when a later read fails. */}
      {brief.data ? (
        show(brief.data)
      ) : (
        <Loaded from={brief} what="the customer">
          {show}
        </Loaded>
      )}
    </Card>
  );
}

type Money = (cents: number) => string;

const Nothing = ({ text }: { text: string }) => <Hint style={styles.nothing}>{text}</Hint>;

function Orders({ orders, money, empty }: { orders: readonly BriefOrder[]; money: Money; empty: string }) {
  if (orders.length === 0) return <Nothing text={empty} />;
  return orders.map((order) => {
    const { id, firstItemName, itemCount, placedAt, fulfillmentStatus, totalCents } = order;
    const facts = [
      stopHubWhenLabel(placedAt),
      fulfillmentStatusLabel(fulfillmentStatus),
      stopHubOrderMoneyLabel(order),
    ];
    return (
      <Row
        key={id}
        title={orderItemSubtitle(firstItemName, itemCount) ?? `Order ${stopHubShortId(id)}`}
        facts={facts}
        amount={money(totalCents)}
      />
    );
  });
}

interface LedgerProps {
  rows: readonly CreditTransactionRow[];
  money: Money;
  empty: string;
}

function Ledger({ rows, money, empty }: LedgerProps) {
  const colors = useThemeColor();
  if (rows.length === 0) return <Nothing text={empty} />;
  return rows.map((row) => {
    const amount = money(Math.abs(row.amount_cents ?? 0));
    const effect = creditRowBalanceAmount(row);
    const [color, spoken] =
      effect > 0 ? [colors.danger, `Adds to due ${amount}`] : [colors.success, `Reduces due ${amount}`];
    return (
      <Row
        key={row.id}
        title={getCreditTypeLabel(row.type, row.cheque_details, row.notes)}
        facts={[
          stopHubWhenLabel(row.created_at),
          row.visit_id && 'Field',
          formatCreditNotes(row.notes, row.transaction_id),
        ]}
        amount={amount}
        {...(effect !== 0 && { color, spoken })}
      />
    );
  });
}

function Account({ customerId, brief, money }: { customerId: string; brief: CustomerBrief; money: Money }) {
  const colors = useThemeColor();
  const { creditBalanceCents, creditLimitCents, paymentTermsDays, charges } = brief;
  const { label, cents } = owingHeadline(creditBalanceCents);
  const headroom = creditHeadroomCents(creditBalanceCents, creditLimitCents);
  const terms = [
    creditLimitCents !== null && `Limit ${money(creditLimitCents)}`,
    headroom !== null && (headroom >= 0 ? `${money(headroom)} left` : `${money(-headroom)} over`),
    paymentTermsDays !== null && `${paymentTermsDays} days`,
  ].filter(Boolean);
  return (
    <>
      <View style={styles.balance}>
        <Hint>{label}</Hint>
        <AppText
          variant="xl"
          weight="bold"
          style={[styles.figure, { color: label === 'Due' ? colors.danger : colors.neutralStrong }]}
        >
          {money(cents)}
        </AppText>
        <UnfinishedOrders customerId={customerId} dueCents={creditBalanceCents} />
        {terms.length > 0 ? <Hint>{terms.join(' · ')}</Hint> : null}
      </View>
      <Ledger rows={charges} money={money} empty={label === 'Settled' ? 'No charges yet.' : 'No recent charges.'} />
    </>
  );
}

interface RowProps {
  title: string;
  facts: readonly (string | false | null | undefined)[];
  amount: string;
  color?: string;
  spoken?: string;
}

function Row({ title, facts, amount, color, spoken }: RowProps) {
  const colors = useThemeColor();
  return (
    <View style={[styles.row, { borderColor: colors.surfaceBorder }]}>
      <View style={styles.words}>
        <Label numberOfLines={2}>{title}</Label>
        <Hint numberOfLines={2}>{facts.filter(Boolean).join(' · ')}</Hint>
      </View>
      <Label accessibilityLabel={spoken} style={[styles.figure, color ? { color } : null]}>
        {amount}
      </Label>
    </View>
  );
}

const styles = StyleSheet.create({
  tabs: { flexDirection: 'row', borderBottomWidth: 1 },
  tab: { flex: 1, minHeight: 44, alignItems: 'center', justifyContent: 'center', borderBottomWidth: 2 },
  nothing: { padding: 16 },
  balance: { padding: 16, gap: 2 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  words: { flex: 1, minWidth: 0 },
  figure: { fontVariant: ['tabular-nums'] },
});
