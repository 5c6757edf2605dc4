/*
 * Looks up the seller named in the route and shows their facts in the header and their offers in a
 * card. The layout stands outside the online gate, so the title and the way back remain when there
 * is no connection. An id that matches no seller gives an empty state.
 */
import { useLocalSearchParams } from 'expo-router';
import { Card, EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report';
import { routeText } from '@/lib/catalog/product-context';
import { SellerOfferRow } from './OfferRow';
import { WhenOnline } from './online';
import { offersOfSeller, roleLabel, sellerById } from './sample';

/** One seller, with all that they offer. */
export function SourcingStoreScreen() {
  const onBack = useSafeBackHandler('/merchant/sourcing');
  const seller = sellerById(routeText(useLocalSearchParams().id));
  // Splits at the spaced long dash: "Harbour Dairy — tinned milk" gives name and trade. Without a
  // dash trade is undefined and drops out of the subtitle.
  const [name, trade] = seller?.name.split(' — ') ?? ['Seller'];
  const days = seller?.etaDays === 1 ? '1 day' : `${seller?.etaDays} days`;
  // Undefined for an unknown seller, which also keeps the days text above from being shown.
  const facts = seller && [roleLabel(seller.role), trade, `delivers in ${days}`, seller.serves.join(', ')];
  return (
    <ReportScreenLayout title={name} subtitle={facts?.filter(Boolean).join(' · ')} onBack={onBack}>
      <WhenOnline>
        {seller ? (
          <Card>
            {offersOfSeller(seller.id).map((offer) => (
              <SellerOfferRow key={offer.id} offer={offer} />
            ))}
          </Card>
        ) : (
          <EmptyState icon="storefront-outline" title="This seller isn’t on the desk." />
        )}
      </WhenOnline>
    </ReportScreenLayout>
  );
}
