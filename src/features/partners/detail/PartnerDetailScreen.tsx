import { router, useLocalSearchParams } from 'expo-router';
import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Banner, Card } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { SwitchRow } from '@/components/kit/SwitchRow';
import { Hint, Label } from '@/components/kit/Words';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { showError } from '@/components/overlays/alerts';
import type { PageHeaderAction } from '@/components/report/page-header-actions';
import { isShownAtTill, partnerBookOutletWarning, partnerBookSummary } from '@/lib/customers/partners/books';
import { type PartnerRecord, partnerErrorMessage } from '@/lib/customers/partners/record';
import { getPartner, setPartnerAtOutlet } from '@/services/customers/partners';
import { BenefitsTab } from '../benefits/BenefitsTab';
import { PartnersPage } from '../frame/PartnersPage';
import { type OpenScope, useOpenScope } from '../frame/scope';
import { PartnerMembersPanel } from '../members/PartnerMembersPanel';
import { partnerHref } from '../PartnerRow';
import { readBookNames } from '../PartnersListScreen';
import { type BookNames, partnerFacts } from '../texts';
import { type DeliveryDraft, DeliveryTab } from './DeliveryTab';
import { SubPartnersTab } from './SubPartnersTab';
import { TabBand } from './TabBand';

const TABS = [
  { key: 'members', label: 'Members' },
  { key: 'benefits', label: 'Benefits' },
  { key: 'delivery', label: 'Delivery' },
  { key: 'sub-partners', label: 'Sub-partners' },
] as const;

type TabKey = (typeof TABS)[number]['key'];

/** One partner at the outlet. Another one is another page, with nothing of this one's in it. */
export function PartnerDetailScreen() {
  const { id = '', tab } = useLocalSearchParams<{ id?: string; tab?: string }>();
  const { storeId } = useOpenScope();
  return <PartnerDetail key={`${storeId}:${id}`} id={id} firstTab={TABS.find(({ key }) => key === tab)?.key} />;
}

function PartnerDetail({ id, firstTab = 'members' }: { id: string; firstTab?: TabKey }) {
  const scope = useOpenScope();
  const { storeId, canReadBooks } = scope;
  const reading = useServerData(`partner:${storeId}:${id}`, async () => {
    const [{ partner }, names] = await Promise.all([getPartner(storeId, id), readBookNames(storeId, canReadBooks)]);
    return { partner, names };
  });
  const { data } = reading;
  const [tab, setTab] = useState(firstTab);
  // What a save answers holds until the next reading.
  const [saved, setSaved] = useState<{ over: typeof data; partner: PartnerRecord } | null>(null);
  const [delivery, setDelivery] = useState<DeliveryDraft | null>(null);
  useLeaveQuestion({
    isAsked: delivery !== null,
    message: 'The delivery schedule isn’t saved yet.',
    drop: () => setDelivery(null),
  });
  const partner = saved && saved.over === data ? saved.partner : data?.partner;
  if (!data || !partner) {
    return (
      <PartnersPage title="Partner">
        <Loaded from={reading} what="the partner">
          {() => null}
        </Loaded>
      </PartnersPage>
    );
  }
  const onSaved = (next: PartnerRecord) => setSaved({ over: data, partner: next });
  const head = (
    <View style={styles.head}>
      <OutletCard partner={partner} names={data.names} onSaved={onSaved} onOpenBook={() => setTab('benefits')} />
      <TabBand<TabKey>
        label="Partner"
        tabs={TABS.filter(({ key }) => key !== 'sub-partners' || !partner.parent_partner_id)}
        active={tab}
        onChange={setTab}
      />
    </View>
  );
  return (
    <PartnersPage
      title={partner.name}
      subtitle={partnerFacts(partner)}
      actions={actionsFor(partner, scope)}
      scrollable={false}
    >
      <View role="tabpanel" aria-label={TABS.find(({ key }) => key === tab)?.label} style={styles.column}>
        {tab === 'members' ? (
          <MembersTab partner={partner} header={head} onChanged={reading.retry} />
        ) : (
          <Scrolling header={head}>
            {tab === 'benefits' ? <BenefitsTab partner={partner} names={data.names} onSaved={onSaved} /> : null}
            {tab === 'delivery' ? (
              <DeliveryTab partner={partner} draft={delivery} onDraft={setDelivery} onSaved={onSaved} />
            ) : null}
            {tab === 'sub-partners' ? <SubPartnersTab partner={partner} names={data.names} /> : null}
          </Scrolling>
        )}
      </View>
    </PartnersPage>
  );
}

function actionsFor({ id, parent_partner_id }: PartnerRecord, scope: OpenScope): PageHeaderAction[] {
  const { storeId, canUpdate, canCreate } = scope;
  const { pathname, params } = partnerHref(storeId, id);
  const actions: (PageHeaderAction | false)[] = [
    canUpdate && {
      key: 'edit',
      label: 'Edit partner',
      icon: 'create-outline',
      onPress: () => router.push({ pathname: `${pathname}/edit`, params }),
    },
    canCreate &&
      !parent_partner_id && {
        key: 'sub-partner',
        label: 'Add sub-partner',
        icon: 'git-branch-outline',
        onPress: () => router.push({ pathname: `${pathname}/sub-partner/create`, params }),
      },
    {
      key: 'preview',
      label: 'Till preview',
      icon: 'eye-outline',
      onPress: () => router.push({ pathname: '/partners/till-preview', params: { partnerId: id, storeId } }),
    },
  ];
  return actions.filter((action) => action !== false);
}

interface OutletCardProps {
  partner: PartnerRecord;
  names: BookNames;
  onSaved(partner: PartnerRecord): void;
  onOpenBook(): void;
}

function OutletCard({ partner, names, onSaved, onOpenBook }: OutletCardProps) {
  const { storeId, storeName, canUpdate } = useOpenScope();
  const warning = partnerBookOutletWarning(partner);
  // Two answers that overtake each other would leave the switch where the server doesn't have it.
  const [, run] = useOneAtATime();
  const setActive = async (isActive: boolean) => {
    onSaved({ ...partner, active_at_outlet: isActive });
    try {
      onSaved(await setPartnerAtOutlet(storeId, partner.id, isActive));
    } catch (error) {
      onSaved(partner);
      showError('Partner', partnerErrorMessage(error, 'Could not change this partner. Try again.'));
    }
  };
  const here = `Active at ${storeName ?? 'this outlet'}`;
  return (
    <Card style={styles.card}>
      {partner.is_active ? null : (
        <Banner tone="warning" title="Archived">
          Its members pay what everybody pays. Edit the partner to bring it back.
        </Banner>
      )}
      {partner.is_active && canUpdate ? (
        <SwitchRow
          label={here}
          value={partner.active_at_outlet}
          onChange={(isActive) => void run(() => setActive(isActive))}
        />
      ) : null}
      {partner.is_active && !canUpdate ? <Label>{partner.active_at_outlet ? here : 'Switched off here'}</Label> : null}
      <LinkRow icon="pricetag-outline" label={partnerBookSummary(partner, names)} onPress={onOpenBook} />
      {warning ? <Banner tone="warning">{warning}</Banner> : null}
      {partner.notices ? (
        <LinkRow
          icon="storefront-outline"
          label={partner.notices}
          hint={isShownAtTill(partner) ? 'Shown at the till' : 'Not shown at the till: no partner prices apply here'}
        />
      ) : null}
      {partner.notes ? <LinkRow icon="reader-outline" label={partner.notes} hint="Notes" /> : null}
    </Card>
  );
}

function Scrolling({ header, children }: { header: ReactNode; children: ReactNode }) {
  const paddingBottom = useTabBarSafePadding(32);
  return (
    <ScrollView keyboardShouldPersistTaps="handled" style={styles.fill} contentContainerStyle={{ paddingBottom }}>
      {header}
      <View style={styles.tab}>{children}</View>
    </ScrollView>
  );
}

function MembersTab({ partner, header, onChanged }: { partner: PartnerRecord; header: ReactNode; onChanged(): void }) {
  const { storeId, canUpdate } = useOpenScope();
  return (
    <PartnerMembersPanel
      storeId={storeId}
      partnerId={partner.id}
      partnerName={partner.name}
      canUpdate={canUpdate}
      onMembershipChanged={onChanged}
      header={
        <>
          {header}
          {partner.is_active && !partner.active_at_outlet ? (
            <Hint>Switched off here: members pay what everybody pays.</Hint>
          ) : null}
        </>
      }
    />
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  column: { flex: 1, width: '100%', maxWidth: 1208, alignSelf: 'center' },
  head: { gap: 16 },
  card: { gap: 8 },
  tab: { marginTop: 16 },
});
