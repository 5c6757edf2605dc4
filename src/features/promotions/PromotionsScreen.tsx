import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { CrmListDivider } from '@/components/crm';
import { useServerData } from '@/components/data';
import { Banner, EmptyState, FilterChip } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { HorizontalCarouselScrollView, ReportScreenLayout } from '@/components/report';
import { SearchField } from '@/components/report/SearchField';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit } from '@/components/split';
import { MasterList } from '@/components/split/MasterList';
import { useOpenRow } from '@/components/split/use-open-row';
import { useNetworkStatus } from '@/components/status/use-network-status';
import { refusedWith } from '@/lib/api/api-error';
import { campaignStatusBadge, formatCampaignMeta, type MarketplaceCampaign } from '@/lib/promotions/campaigns';
import { textSearch } from '@/lib/values/fold';
import { listCampaigns } from '@/services/catalog/promotions';
import { CampaignDetail } from './CampaignDetail';

const NO_CAMPAIGNS = 'No campaigns right now';

/** Campaigns of the marketplace, and the products with which the outlet takes part. */
export function PromotionsScreen() {
  const { storeId } = useOutletMoney();
  const onBack = useSafeBackHandler();
  const { isOnline } = useNetworkStatus();
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const reading = useServerData(storeId ? `campaigns:${storeId}` : null, () => listCampaigns(storeId));
  const [search, setSearch] = useState('');
  const isRefused = refusedWith(reading.error, 403);
  const campaigns = (!isRefused && reading.data) || [];
  const matching = campaigns.filter(({ title }) => textSearch(search)(title));
  const openRow = useOpenRow({
    first: matching[0]?.id,
    isSplit,
    isThere: (id) => campaigns.some((campaign) => campaign.id === id),
    search: { text: search.trim(), finds: (id) => matching.some((campaign) => campaign.id === id) },
  });
  const selected = campaigns.find(({ id }) => id === openRow.id) ?? (isSplit ? undefined : campaigns[0]);

  const detail = selected && (
    <CampaignDetail key={selected.id} storeId={storeId} campaign={selected} isOnline={isOnline} hasTable={isSplit} />
  );
  return (
    <ReportScreenLayout
      title="Promotions"
      subtitle="Put your products into campaigns of the marketplace"
      onBack={onBack}
      scrollable={false}
      loading={reading.status === 'loading' && Boolean(storeId)}
      loadingLabel="Loading campaigns…"
      banner={
        isOnline ? (
          reading.error && campaigns.length > 0 ? (
            <Banner tone="warning">The campaigns couldn’t be read again. These are from before.</Banner>
          ) : null
        ) : (
          <Banner tone="warning">You are offline. Connect to change anything here.</Banner>
        )
      }
    >
      {reading.error && campaigns.length === 0 ? (
        <EmptyState
          icon="alert-circle-outline"
          title={
            isRefused
              ? 'Only owners and managers can view marketplace campaigns.'
              : 'Unable to load campaigns. Please check connection.'
          }
          actionLabel="Retry"
          onAction={reading.retry}
        />
      ) : campaigns.length === 0 ? (
        <EmptyState
          icon="megaphone-outline"
          title={NO_CAMPAIGNS}
          description="New ones are listed here as soon as the marketplace announces them."
        />
      ) : isSplit ? (
        <MasterDetailShell
          {...PATTERN_B}
          framed
          hasSelection={Boolean(selected)}
          master={
            <Campaigns
              campaigns={matching}
              selected={selected}
              search={search}
              onSearch={setSearch}
              onSelect={openRow.open}
              onRefresh={reading.retry}
            />
          }
          detail={detail}
          emptyDetail={<EmptyState icon="megaphone-outline" title="Select a campaign to see its products." />}
        />
      ) : (
        <View style={styles.fill}>
          <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>
            {campaigns.map(({ id, title }) => (
              <FilterChip key={id} label={title} selected={id === selected?.id} onPress={() => openRow.open(id)} />
            ))}
          </HorizontalCarouselScrollView>
          {detail}
        </View>
      )}
    </ReportScreenLayout>
  );
}

interface CampaignsProps {
  campaigns: readonly MarketplaceCampaign[];
  selected: MarketplaceCampaign | undefined;
  search: string;
  onSearch(text: string): void;
  onSelect(id: string): void;
  onRefresh(): void;
}

function Campaigns({ campaigns, selected, search, onSearch, onSelect, onRefresh }: CampaignsProps) {
  return (
    <MasterList
      data={campaigns}
      extraData={selected}
      keyExtractor={({ id }) => id}
      refreshing={false}
      onRefresh={onRefresh}
      ItemSeparatorComponent={CrmListDivider}
      ListHeaderComponent={
        <View style={styles.search}>
          <SearchField value={search} onChangeText={onSearch} placeholder="Search campaigns" />
          <Hint>{`${campaigns.length} campaign${campaigns.length === 1 ? '' : 's'}`}</Hint>
        </View>
      }
      ListEmptyComponent={<EmptyState icon="megaphone-outline" title={NO_CAMPAIGNS} />}
      renderItem={({ item }) => {
        const { label, tone } = campaignStatusBadge(item);
        return (
          <AvatarListRow
            variant="inset"
            title={item.title}
            avatarSeed={item.id}
            subtitle={formatCampaignMeta(item)}
            subtitleWraps
            trailingBadge={label}
            badgeTone={tone}
            selected={item.id === selected?.id}
            onPress={() => onSelect(item.id)}
          />
        );
      }}
    />
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1, minWidth: 0 },
  chips: { flexDirection: 'row', gap: 8, paddingBottom: 8 },
  search: { gap: 8, padding: 12 },
});
