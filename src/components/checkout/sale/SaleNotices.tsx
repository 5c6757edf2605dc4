import { ScrollView, useWindowDimensions, View } from 'react-native';
import { create } from 'zustand';
import { Banner } from '@/components/kit';
import { hasLostAgreement } from '@/lib/cart/line-pricing';
import { partnerMinimumMessage } from '@/lib/cart/partner-labels';
import { formatCurrency } from '@/lib/money';
import { type CartState, useCartStore } from '@/stores/cart';

/** The last price notice that was dismissed, or whose sale has ended. */
const useSeenNotice = create(() => ({ seq: 0 }));
const markNoticeSeen = () => useSeenNotice.setState({ seq: useCartStore.getState().priceUpdateNotice?.seq ?? 0 });
useCartStore.subscribe((cart) => cart.items.length === 0 && markNoticeSeen());

function priceNoticeText({ priceUpdateNotice: notice, items }: CartState, currencyCode: string): string | null {
  if (!notice) return null;
  if (!notice.endsAgreement)
    return notice.count === 1
      ? 'The price of 1 item was updated.'
      : `The prices of ${notice.count} items were updated.`;
  const prices = items
    .filter(hasLostAgreement)
    .map((line) => `${line.name} is at ${formatCurrency(line.price_cents, currencyCode)}`);
  if (prices.length === 0) return null;
  return `The agreed ${prices.length === 1 ? 'price has' : 'prices have'} ended: ${prices.join(', ')}.`;
}

/** Stands by the total, which it explains. */
function PriceUpdateNotice({ currencyCode }: { currencyCode: string }) {
  const seq = useCartStore((cart) => cart.priceUpdateNotice?.seq);
  const text = useCartStore((cart) => priceNoticeText(cart, currencyCode));
  const seen = useSeenNotice((notice) => notice.seq);
  if (!text || seq === seen) return null;
  return (
    <View role="status">
      <Banner onDismiss={markNoticeSeen}>{text}</Banner>
    </View>
  );
}

interface SaleFigures {
  total: number;
  currencyCode: string;
}

/** What the customer's partner asks of a sale. */
export function PartnerTerms({ total, currencyCode }: SaleFigures) {
  const pricing = useCartStore((cart) => cart.partnerPricing);
  const isEmpty = useCartStore((cart) => cart.items.length === 0);
  const { height } = useWindowDimensions();
  if (isEmpty) return null;
  const shortfall = partnerMinimumMessage(pricing, total, currencyCode);
  const text = [shortfall, pricing?.effectiveNotices].filter(Boolean).join('\n');
  if (!text) return null;
  // Partners write as much as they like. On a small phone the goods and the payment need room, too.
  return (
    <ScrollView keyboardShouldPersistTaps="handled" style={{ flexGrow: 0, flexShrink: 0, maxHeight: height / 5 }}>
      <Banner tone={shortfall ? 'warning' : undefined}>{text}</Banner>
    </ScrollView>
  );
}

/** What to know about the total before it is paid. */
export function SaleNotices(sale: SaleFigures) {
  return (
    <>
      <PriceUpdateNotice currencyCode={sale.currencyCode} />
      <PartnerTerms {...sale} />
    </>
  );
}
