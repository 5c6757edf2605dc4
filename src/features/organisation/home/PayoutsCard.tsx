/*
 * Shows a short payout summary as a link to the payouts page, or nothing at all. The right to see
 * financial reports decides whether the reading gets a key, and the answer passes through a view
 * builder that supplies the words and the tone.
 */
import { useRouter } from 'expo-router';
import { useServerData } from '@/components/data';
import { StatusBadge } from '@/components/kit';
import { LinkItem, LinkSection } from '@/components/kit/Links';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { formatCurrency } from '@/lib/money';
import { merchantPayoutsCardView } from '@/lib/payouts/merchant-summary';
import { fetchMerchantPayoutSummary } from '@/services/payouts/merchant-summary';

async function readSummary(merchantId: string) {
  const answer = await fetchMerchantPayoutSummary(merchantId);
  // An unsuccessful answer becomes an error, so the card never takes it for a summary.
  if (!answer.success) throw new Error(answer.message);
  return answer;
}

/** What the outlets can be paid, for whoever may see their money. */
export function PayoutsCard({ merchantId }: { merchantId: string }) {
  const router = useRouter();
  const maySee = useMerchantRights().can('reports', 'view_financial');
  const { data } = useServerData(maySee ? `payouts-card:${merchantId}` : null, () => readSummary(merchantId));
  // Amounts are written in the currency that the summary itself names, so the formatter can only
  // be built once there is data.
  const card = data && merchantPayoutsCardView(data, (cents) => formatCurrency(cents, data.data.currency_code));
  if (!card) return null;
  return (
    <LinkSection title={card.title}>
      <LinkItem
        icon="card-outline"
        title={card.headline}
        subtitle={card.lines.join(' · ') || 'Wallet money that is held for your outlets'}
        control={card.tone === 'warning' ? <StatusBadge label="Look into it" tone="warning" /> : undefined}
        onPress={() => router.push('/merchant/payouts')}
      />
    </LinkSection>
  );
}
