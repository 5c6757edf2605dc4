import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Loaded, useServerData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, Card, EmptyState, TextField } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { showSuccessToast } from '@/components/overlays/toast';
import { ReportScreenLayout } from '@/components/report';
import { type TillReportGate, useLeaveWhenRefused, useTillReportGate } from '@/components/report/use-till-report-gate';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { newId } from '@/lib/ids';
import { shortPayoutReference } from '@/lib/payouts/ledger';
import { messageOr } from '@/lib/values/error-message';
import {
  listStoreCommerceReconciliationIssues,
  type PaymentIssue,
  resolveStoreCommerceReconciliationIssue,
} from '@/services/payouts/payment-issues';
import { useThemeColor } from '@/theme/theme-store';

const SHORTEST_REASON = 5;

const WHAT: Readonly<Record<string, string>> = {
  paid_twice: ' paid twice',
  card_without_sale: ' paid by card for a sale that was never finished',
};

/** Payments that came in and belong to no sale, until somebody has settled them. */
export function PaymentIssuesScreen() {
  const gate = useTillReportGate('reconciliation:review');
  useLeaveWhenRefused(gate, '/(tabs)/home');
  return gate.canView && gate.storeId ? <Issues gate={gate} storeId={gate.storeId} /> : null;
}

function Issues({ gate, storeId }: { gate: TillReportGate; storeId: string }) {
  const onBack = useSafeBackHandler();
  const timezone = useStoreTimezone(storeId);
  const issues = useServerData(`payment-issues:${storeId}`, () => listStoreCommerceReconciliationIssues(storeId));
  const { resolveIssue, ...resolving } = useResolving(storeId, issues.retry);
  return (
    <ReportScreenLayout title="Payment issues" subtitle={gate.storeName} onBack={onBack} onRefresh={issues.retry}>
      <View style={styles.list}>
        <Loaded from={issues} what="the payment issues">
          {(rows) =>
            rows.length === 0 ? (
              <EmptyState
                icon="checkmark-circle-outline"
                title="No payment issues"
                description="A payment that a customer made twice is listed here until you have given it back."
              />
            ) : (
              rows.map((issue) => (
                <IssueCard
                  key={issue.id}
                  issue={issue}
                  amount={gate.money(issue.amount_cents ?? 0)}
                  when={issue.created_at ? formatStoreDateTime(issue.created_at, timezone) : ''}
                  reason={resolving.reasons[issue.id] ?? ''}
                  error={resolving.error?.id === issue.id ? resolving.error.text : undefined}
                  isBusy={resolving.busyId === issue.id}
                  onReason={(reason) => resolving.setReason(issue.id, reason)}
                  onResolve={() => void resolveIssue(issue)}
                />
              ))
            )
          }
        </Loaded>
      </View>
    </ReportScreenLayout>
  );
}

/** A retry sends the key of the first try, so that a lost answer makes no second resolution. */
function useResolving(storeId: string, reload: () => void) {
  const [reasons, setReasons] = useState<Record<string, string>>({});
  const [keys, setKeys] = useState<Record<string, string>>({});
  const [busyId, setBusyId] = useState<string | null>(null);
  const [error, setError] = useState<{ id: string; text: string } | null>(null);
  const setReason = (id: string, reason: string) => setReasons((all) => ({ ...all, [id]: reason }));

  async function resolveIssue({ id }: PaymentIssue) {
    if (busyId) return;
    const reason = (reasons[id] ?? '').trim();
    if (reason.length < SHORTEST_REASON)
      return setError({ id, text: 'Enter a resolution reason of at least five characters.' });
    const idempotencyKey = keys[id] ?? newId();
    setKeys({ ...keys, [id]: idempotencyKey });
    setBusyId(id);
    setError(null);
    try {
      const answer = await resolveStoreCommerceReconciliationIssue({ storeId, issueId: id, reason, idempotencyKey });
      if (!answer.ok) throw new Error(answer.reason || 'Issue resolution was rejected.');
      showSuccessToast(answer.idempotent ? 'Resolution was already recorded.' : 'Issue resolved and audited.');
      setReason(id, '');
      setKeys(({ [id]: _, ...others }) => others);
      reload();
    } catch (failure) {
      setError({ id, text: messageOr(failure, 'Unable to resolve payment issue.') });
    }
    setBusyId(null);
  }
  return { reasons, setReason, busyId, error, resolveIssue };
}

interface IssueCardProps {
  issue: PaymentIssue;
  amount: string;
  when: string;
  reason: string;
  error?: string;
  isBusy: boolean;
  onReason(reason: string): void;
  onResolve(): void;
}

function IssueCard({ issue, amount, when, reason, error, isBusy, onReason, onResolve }: IssueCardProps) {
  const colors = useThemeColor();
  const who = issue.customer_name || issue.phone || 'Unknown customer';
  const facts = [
    when,
    issue.customer_name && issue.phone,
    issue.payment_ref && `Payment ${shortPayoutReference(issue.payment_ref)}`,
  ];
  return (
    <Card>
      <View style={styles.card}>
        <View style={styles.head}>
          <View style={styles.fill}>
            <AppText weight="bold" style={{ color: colors.neutralStrong }}>
              {`${who}${WHAT[issue.type ?? ''] ?? ''}`}
            </AppText>
            <Hint>{facts.filter(Boolean).join(' · ')}</Hint>
          </View>
          <AppText variant="lg" weight="bold" style={[styles.amount, { color: colors.neutralStrong }]}>
            {amount}
          </AppText>
        </View>
        <TextField
          label="What was done about it?"
          placeholder="Sent back by MoMo, for example"
          value={reason}
          error={error}
          onChangeText={onReason}
        />
        <Button title="Resolve" variant="outline" loading={isBusy} onPress={onResolve} style={styles.button} />
      </View>
    </Card>
  );
}

const styles = StyleSheet.create({
  list: { gap: 12, width: '100%', maxWidth: 720 },
  card: { gap: 12 },
  head: { flexDirection: 'row', gap: 12 },
  fill: { flex: 1, minWidth: 0, gap: 2 },
  amount: { fontVariant: ['tabular-nums'] },
  button: { alignSelf: 'flex-start' },
});
