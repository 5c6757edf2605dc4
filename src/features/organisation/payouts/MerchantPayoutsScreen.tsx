/*
 * Shows what the outlets of the active organisation can be paid: totals on top, then a row for
 * each outlet the summary names. The merchant id starts a server read that joins the payout
 * summary with the ids of the stores the user may enter, and the result is handed down to the list
 * as props. Totals and row wording come from the payouts library, while this code adds the
 * currency, the notes and the layout. Outlets that use another currency follow the rest without an
 * amount. Both kinds of row get their press behaviour from one helper, so access is decided alike
 * for them.
 */
import { useRouter } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { CrmListDivider, CrmStatStrip, crmMoneyStatItem } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { Card, EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { openAtOutlet } from '@/components/organisation/enter-outlet';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { ReportScreenLayout } from '@/components/report';
import { formatCurrency } from '@/lib/money';
import {
  type MerchantPayoutSummary,
  merchantPayoutTotals,
  type NamedOutlet,
  type OutletPayoutEntry,
  outletPayoutRowView,
  outletRowTarget,
} from '@/lib/payouts/merchant-summary';
import { authService } from '@/services/access/auth';
import { fetchMerchantPayoutSummary } from '@/services/payouts/merchant-summary';

/**
 * Both reads start together, but their failures weigh differently. Without the summary there is
 * nothing to show, so its failure fails the whole read. A failed store list only becomes null, and
 * the amounts still appear.
 */
async function readPayouts(merchantId: string) {
  const [answer, outlets] = await Promise.all([
    fetchMerchantPayoutSummary(merchantId),
    authService.getUserStores().catch(() => null),
  ]);
  // An unsuccessful answer arrives as a normal value, so it has to be thrown here to count as a
  // failed read and carry its message along.
  if (!answer.success) throw new Error(answer.message);
  // An empty list stays an empty list, which means the stores were read and there are none. Null
  // is kept for a read that failed.
  return { summary: answer.data, accessibleStoreIds: outlets?.map(({ id }) => id) ?? null };
}

/** What each outlet of the organisation can be paid. */
export function MerchantPayoutsScreen() {
  const onBack = useSafeBackHandler();
  const { merchantId, loading } = useActiveMerchantId();
  // The id is part of the key so that the payouts of one organisation aren't taken for those of
  // another. The reader needs a string, hence the fallback; without an id the screen shows its
  // empty state and not this result.
  const payouts = useServerData(merchantId && `merchant-payouts:${merchantId}`, () => readPayouts(merchantId ?? ''));
  return (
    <ReportScreenLayout
      title="Payouts"
      subtitle="Wallet money that is held for your outlets"
      onBack={onBack}
      loading={loading}
      onRefresh={payouts.retry}
    >
      {merchantId ? (
        <Loaded from={payouts} what="the payouts">
          {(data) => <Outlets {...data} />}
        </Loaded>
      ) : (
        <EmptyState icon="storefront-outline" title="No outlets for this organisation yet." />
      )}
    </ReportScreenLayout>
  );
}

interface OutletsProps {
  summary: MerchantPayoutSummary;
  /** Null where they couldn't be read: then none opens. */
  accessibleStoreIds: readonly string[] | null;
}

function Outlets({ summary, accessibleStoreIds }: OutletsProps) {
  const router = useRouter();
  // One currency formats the totals and every ordinary row, so amounts in another currency must
  // not be mixed in with them.
  const currency = summary.currency_code ?? 'GHS';
  const totals = merchantPayoutTotals(summary);
  const others = summary.other_currencies ?? [];
  // Outlets in other currencies are counted among those not shown, yet they do get a row below, so
  // they are taken off. With 5 not shown and 2 of them in other currencies, the note speaks of 3.
  // At zero or below there is no note.
  const hidden = summary.outlets_not_shown - others.length;
  // Each entry is either a full sentence or false, and the filter drops the false ones before the
  // rest are joined into one hint. A count of 1 reads "1 outlet needs attention.", a count of 3 "3
  // outlets need attention."
  const notes = [
    totals.failedCents > 0 &&
      `${formatCurrency(totals.failedCents, currency)} of what is available failed when it was last sent.`,
    totals.outletsNeedingAttention > 0 &&
      `${totals.outletsNeedingAttention} ${totals.outletsNeedingAttention === 1 ? 'outlet needs' : 'outlets need'} attention.`,
    hidden > 0 && `${hidden} ${hidden === 1 ? 'outlet isn’t' : 'outlets aren’t'} shown here.`,
  ].filter(Boolean);
  return (
    <View style={styles.page}>
      <Card padded={false}>
        <CrmStatStrip
          items={[
            // The figure people come for is the largest, and stands whole on a phone too.
            { ...crmMoneyStatItem('available', 'Available', totals.availableCents, currency), flex: 1.6 },
            { ...crmMoneyStatItem('sending', 'Sending', totals.sendingCents, currency), emphasize: false, flex: 1 },
          ]}
        />
      </Card>
      {notes.length > 0 ? <Hint>{notes.join(' ')}</Hint> : null}
      <Card padded={false}>
        {summary.outlets.length === 0 ? <EmptyState icon="wallet-outline" title="No outlet to pay out yet" /> : null}
        {summary.outlets.map((entry, index) => (
          <View key={entry.store_id}>
            {index > 0 ? <CrmListDivider /> : null}
            <OutletRow entry={entry} currency={currency} accessibleStoreIds={accessibleStoreIds} />
          </View>
        ))}
        {others.map((outlet) => (
          <View key={outlet.store_id}>
            <CrmListDivider />
            <AvatarListRow
              variant="inset"
              title={outlet.store_name}
              subtitle="Another currency"
              {...openingOf(outlet, accessibleStoreIds, router)}
            />
          </View>
        ))}
      </Card>
    </View>
  );
}

/** Leads to the outlet's own payouts. */
function openingOf(
  { store_id: id, store_name: name }: NamedOutlet,
  accessible: readonly string[] | null,
  router: ReturnType<typeof useRouter>,
) {
  const { canOpen, route } = outletRowTarget(id, accessible);
  // The result is spread into a list row. A row that can't open gets neither a chevron nor a press
  // handler, so it doesn't look as if it led somewhere.
  return { showChevron: canOpen, onPress: canOpen ? () => void openAtOutlet({ id, name }, route, router) : undefined };
}

interface OutletRowProps {
  entry: OutletPayoutEntry;
  currency: string;
  accessibleStoreIds: readonly string[] | null;
}

function OutletRow({ entry, currency, accessibleStoreIds }: OutletRowProps) {
  const router = useRouter();
  // The row view knows amounts only in cents; the formatter passed in here fixes the currency for
  // all its texts.
  const view = outletPayoutRowView(entry, (cents) => formatCurrency(cents, currency));
  // The raw cents decide this, not the formatted text, because a text for zero would still count
  // as true.
  const isSending = entry.summary.sending.cents > 0;
  // The subtitle joins what is on its way with the note, and falls back to "Ready to pay out" only
  // when there is neither.
  return (
    <AvatarListRow
      variant="inset"
      title={view.title}
      subtitle={
        [isSending && `${view.sending} on its way`, view.note].filter(Boolean).join(' · ') || 'Ready to pay out'
      }
      subtitleWraps
      trailingValue={view.available}
      trailingValueBadge={view.failedLine ?? undefined}
      trailingValueBadgeTone="danger"
      {...openingOf(entry, accessibleStoreIds, router)}
    />
  );
}

const styles = StyleSheet.create({ page: { gap: 12, width: '100%', maxWidth: 880 } });
