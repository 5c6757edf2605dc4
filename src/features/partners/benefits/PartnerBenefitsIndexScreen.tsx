/*
 * Lists partners with their price book summary as a way into the benefits tab of each one. It
 * loads partners and book names together for the open outlet and sorts them once. Spinner, error
 * with retry, empty notice and list are separate conditions on the same reading, not branches of
 * one choice. Pressing a row leads to the partner's page with the 'benefits' tab named in the
 * address.
 */
import { router } from 'expo-router';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { CrmQueueRow } from '@/components/crm';
import { useServerData } from '@/components/data';
import { Banner, Button } from '@/components/kit';
import { LongList } from '@/components/kit/LongList';
import { partnerBookSummary } from '@/lib/customers/partners/books';
import { partnerErrorMessage, sortPartnersForList } from '@/lib/customers/partners/record';
import { listPartners } from '@/services/customers/partners';
import { useThemeColor } from '@/theme/theme-store';
import { PartnersPage } from '../frame/PartnersPage';
import { useOpenScope } from '../frame/scope';
import { partnerHref } from '../PartnerRow';
import { readBookNames } from '../PartnersListScreen';

export function PartnerBenefitsIndexScreen() {
  const { storeId, storeName, canReadBooks } = useOpenScope();
  const colors = useThemeColor();
  // The requests match those of the partner list, but the prefix gives this screen a key of its
  // own. The right to read books is part of it because it decides whether names are loaded.
  const { data, error, retry } = useServerData(`partner-benefits:${storeId}:${canReadBooks}`, async () => {
    const [partners, names] = await Promise.all([
      listPartners(storeId, { includeInactive: true, parentId: 'root' }),
      readBookNames(storeId, canReadBooks),
    ]);
    return { partners: sortPartnersForList(partners), names };
  });
  // The outlet's name can be missing, so the banner has a wording without it.
  const outlet = storeName ? `Benefits at ${storeName}` : 'Benefits at the current outlet';
  // The spinner needs both data and error to be absent, so a reload over loaded rows does not show
  // it. Any error hides the list even if rows were loaded before, and leaves the message and the
  // retry button in its place.
  return (
    <PartnersPage
      title="Partner benefits"
      subtitle="Choose a partner to assign its price book and manage coupons, vouchers, and promos."
      scrollable={false}
    >
      <View style={styles.page}>
        <Banner tone="info">{`${outlet} · Price book assignments apply to this outlet only.`}</Banner>
        {!data && !error ? (
          <ActivityIndicator accessibilityLabel="Loading the partners" color={colors.primary} />
        ) : null}
        {error ? (
          <>
            <Banner tone="warning">{partnerErrorMessage(error, 'Could not load partners.')}</Banner>
            <Button variant="outline" title="Retry partner benefits" onPress={retry} />
          </>
        ) : null}
        {data?.partners.length === 0 ? (
          <Banner title="No partners yet">Create a partner first, then add benefits.</Banner>
        ) : null}
        {data && data.partners.length > 0 && !error ? (
          <LongList
            rows={data.partners}
            keyOf={({ id }) => id}
            renderRow={(partner) => (
              <CrmQueueRow
                title={partner.name}
                subtitle={partnerBookSummary(partner, data.names)}
                avatarSeed={partner.id}
                showChevron
                onPress={() => router.push(partnerHref(storeId, partner.id, 'benefits'))}
              />
            )}
          />
        ) : null}
      </View>
    </PartnersPage>
  );
}

/**
 * The page takes the full height, which gives the list below the banners a bounded space.
 */
const styles = StyleSheet.create({ page: { flex: 1, gap: 12 } });
