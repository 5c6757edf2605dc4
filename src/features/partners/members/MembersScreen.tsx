/*
 * Lets the user pick one of the outlet's partners and shows the panel with that partner's members.
 * When the panel reports a change, the partners are read again, so that the member counts in the
 * choice follow.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { Banner, EmptyState } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { partnerErrorMessage, partnerMemberCountLabel, sortPartnersForList } from '@/lib/customers/partners/record';
import { listPartners } from '@/services/customers/partners';
import { PartnersPage } from '../frame/PartnersPage';
import { useOpenScope } from '../frame/scope';
import { PartnerMembersPanel } from './PartnerMembersPanel';

export function MembersScreen() {
  const { storeId, storeName, canUpdate } = useOpenScope();
  const [chosenId, setChosenId] = useState<string | null>(null);
  // Inactive partners are read too, so their members can still be seen and managed.
  const reading = useServerData(`partners-all:${storeId}`, async () =>
    sortPartnersForList(await listPartners(storeId, { includeInactive: true })),
  );
  // Undefined until there is a first result. The first partner's id is then put into state during
  // the render, and the test for an empty `chosenId` keeps that from repeating.
  const partners = reading.data;
  // One that somebody adds meanwhile doesn't take its place.
  if (!chosenId && partners?.[0]) setChosenId(partners[0].id);
  // Falls back to the first partner if a later reading no longer holds the chosen one. It is
  // undefined while loading and for an empty list, and no panel is shown then.
  const chosen = partners?.find(({ id }) => id === chosenId) ?? partners?.[0];
  // A partner below another one gets an arrow before its name, and the member count follows in
  // brackets.
  const options = partners?.map(({ id, name, parent_partner_id, member_count }) => ({
    value: id,
    label: `${parent_partner_id ? '↳ ' : ''}${name} (${partnerMemberCountLabel(member_count)})`,
  }));
  return (
    <PartnersPage
      title="Membership"
      subtitle={`${storeName ?? 'This outlet'} · Choose a partner, then add or remove its people.`}
      scrollable={false}
    >
      <View style={styles.column}>
        {reading.error && partners ? (
          <Banner tone="warning" title="Membership">
            {partnerErrorMessage(reading.error, 'Could not load partners.')}
          </Banner>
        ) : null}
        {partners ? null : (
          <Loaded from={reading} what="the partners">
            {() => null}
          </Loaded>
        )}
        {partners?.length === 0 ? (
          <EmptyState
            icon="ribbon-outline"
            title="No partners yet"
            description="Create a partner first, then add its members."
          />
        ) : null}
        {chosen && options ? (
          <>
            <FilterSelect label="Partner" fill value={chosen.id} options={options} onChange={setChosenId} />
            <PartnerMembersPanel
              key={chosen.id}
              storeId={storeId}
              partnerId={chosen.id}
              partnerName={chosen.name}
              canUpdate={canUpdate}
              onMembershipChanged={reading.retry}
            />
          </>
        ) : null}
      </View>
    </PartnersPage>
  );
}

const styles = StyleSheet.create({
  column: { flex: 1, gap: 16, width: '100%', maxWidth: 760, alignSelf: 'center' },
});
