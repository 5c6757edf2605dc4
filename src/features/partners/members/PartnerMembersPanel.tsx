/*
 * Shows one partner's members and, for those who may update, a search by which to add customers.
 * Members come from the server, search hits from the data on this device. Adding and removing run
 * through the dialogs, whose `onSuccess` changes the rows here and then tells the parent. Search
 * and heading are the list's header, and the loading and empty states stand in for its rows, so
 * everything scrolls as one.
 */
import { type ReactNode, useState } from 'react';
import { FlatList, Platform, StyleSheet, View } from 'react-native';
import { CrmQueueRow, CrmSurfaceRow } from '@/components/crm';
import { Loaded, useLocalData, useServerData } from '@/components/data';
import { useChangedList } from '@/components/data/use-changed-list';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Card, EmptyState } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { SearchField } from '@/components/report';
import { listPartnerMembers } from '@/services/customers/partners';
import { type MemberCandidate, searchMerchantProfilesForPartner } from '@/services/customers/partners/search-members';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { confirmRemovePartnerMember, runAddPartnerMemberWithDialogs } from './member-dialogs';

interface PartnerMembersPanelProps {
  storeId: string;
  partnerId: string;
  partnerName: string;
  canUpdate: boolean;
  onMembershipChanged(): void;
  /** Scrolls away with the members. */
  header?: ReactNode;
}

/** One partner's people. Keyed by the partner: another one starts afresh. */
export function PartnerMembersPanel(props: PartnerMembersPanelProps) {
  const { storeId, partnerId, partnerName, canUpdate, onMembershipChanged, header } = props;
  const paddingBottom = useTabBarSafePadding(32);
  // Store and partner are both in the key, because the members belong to that pair.
  const reading = useServerData(`partner-members:${storeId}:${partnerId}`, () =>
    listPartnerMembers(storeId, partnerId),
  );
  // The list, its count and the "Member" mark on search hits all use these rows, so an add or a
  // removal shows in all three without another read.
  const [members, change] = useChangedList(reading.data);
  const partner = { storeId, partnerId, partnerName };

  // Returns the promise of the first attempt, which `AddMembers` needs for its `run`.
  const add = (hit: MemberCandidate) =>
    runAddPartnerMemberWithDialogs({
      ...partner,
      customerId: hit.local_customer_id,
      profileId: hit.profile_id,
      customerDisplayName: hit.display_name,
      onSuccess({ member }) {
        // Drops a row with the same member id before putting the new one on top. Somebody who is
        // already listed thus moves up instead of appearing twice under one list key.
        change((rows) => [member, ...rows.filter(({ id }) => id !== member.id)]);
        onMembershipChanged();
      },
    });
  const remove = ({ id, name }: (typeof members)[number]) =>
    confirmRemovePartnerMember({
      ...partner,
      memberId: id,
      customerDisplayName: name,
      onSuccess() {
        // Filters the rows handed in and not those of the render that opened the dialog, as others
        // may have come or gone while the question stood.
        change((rows) => rows.filter((row) => row.id !== id));
        onMembershipChanged();
      },
    });

  return (
    <FlatList
      data={members}
      keyExtractor={({ id }) => id}
      keyboardShouldPersistTaps="handled"
      // A browser counts every scroll as a drag, also the one that brings the search into view.
      keyboardDismissMode={Platform.select({ web: 'none', default: 'on-drag' })}
      style={styles.list}
      contentContainerStyle={{ paddingBottom }}
      ListHeaderComponent={
        <View style={styles.head}>
          {header}
          {canUpdate ? (
            <AddMembers
              storeId={storeId}
              isMember={(hit) => members.some((row) => row.customer_id === hit.id)}
              onAdd={add}
            />
          ) : null}
          <SectionHeading>{reading.data ? `Members (${members.length})` : 'Members'}</SectionHeading>
        </View>
      }
      ListEmptyComponent={
        <Loaded from={reading} what="the members">
          {() => (
            <EmptyState
              icon="people-outline"
              title={canUpdate ? 'No members yet. Search for a customer above.' : 'No members yet.'}
            />
          )}
        </Loaded>
      }
      renderItem={({ item, index }) => (
        <CrmSurfaceRow isFirst={index === 0} isLast={index === members.length - 1}>
          <CrmQueueRow
            title={item.name}
            subtitle={item.phone ?? undefined}
            avatarSeed={item.id}
            {...(canUpdate && { actionLabel: 'Remove', onAction: () => remove(item) })}
          />
        </CrmSurfaceRow>
      )}
    />
  );
}

/**
 * `isMember` is answered from the parent's rows, so a hit turns from "Add" to "Member" once its
 * row is there.
 */
interface AddMembersProps {
  storeId: string;
  isMember(hit: MemberCandidate): boolean;
  onAdd(hit: MemberCandidate): Promise<void>;
}

function AddMembers({ storeId, isMember, onAdd }: AddMembersProps) {
  // The search reads what this device holds, so it is offered only when the partner's outlet is
  // also the one open here.
  const isOpenOutlet = useAuthStore(openStoreIdOf) === storeId;
  const [query, setQuery] = useState('');
  // One guard for all hits: while an add is running, a press on any other "Add" does nothing.
  const [isAdding, run] = useOneAtATime();
  // Spaces at the ends don't count, neither for the length nor for the key. " a " is one character
  // and gets a null key; "an" is searched for.
  const wanted = query.trim();
  const hits = useLocalData(
    wanted.length >= 2 ? `member-hits:${storeId}:${wanted}` : null,
    ['customers', 'customer_profiles'],
    () => searchMerchantProfilesForPartner(storeId, wanted),
  );
  // Stands after the hooks, since React needs them called in the same order on each render,
  // whichever outlet is open.
  if (!isOpenOutlet) return <Hint>Open this outlet on this device to add its customers as members.</Hint>;
  return (
    <Card style={styles.add}>
      <SectionHeading inCard>Add a member</SectionHeading>
      <Hint>Customers of this outlet, by name or phone number.</Hint>
      <SearchField value={query} onChangeText={setQuery} placeholder="Search customers" />
      {hits.data?.map((hit) => (
        <CrmQueueRow
          key={hit.id}
          title={hit.display_name}
          subtitle={hit.phone ?? undefined}
          avatarSeed={hit.id}
          {...(isMember(hit)
            ? { statusLabel: 'Member' }
            : { actionLabel: 'Add', onAction: () => void (isAdding || run(() => onAdd(hit))) })}
        />
      ))}
      {hits.data?.length === 0 ? <Hint>No customer matches.</Hint> : null}
    </Card>
  );
}

const styles = StyleSheet.create({
  list: { flex: 1 },
  head: { gap: 16, marginBottom: 8 },
  add: { gap: 8 },
});
