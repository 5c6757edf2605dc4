/*
 * Shows who works at the selected outlet, with filters, a search, pending invitations and the
 * details of one person. `UsersScreen` checks the right to read staff and then mounts `Members`,
 * which gets its data through `readTeam`, from the server or from the device. The members pass
 * through the status filter and the search before they reach the list, and the selection is looked
 * up in that same result. Changes go through `useMemberActions` or the job sheet, and both end by
 * reading the team again, so the list itself is not edited in place.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { CrmListDivider, CrmStatStrip, crmCountStatItem } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { EmptyState, FilterChip } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { PageWithin } from '@/components/navigation/PageWithin';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ConfirmModal } from '@/components/overlays/ConfirmModal';
import { HorizontalCarouselScrollView, ReportScreenLayout } from '@/components/report';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit } from '@/components/split';
import { MasterList } from '@/components/split/MasterList';
import { ChangeJobSheet } from '@/components/staff/ChangeJobSheet';
import { InvitationRow } from '@/components/staff/InvitationRow';
import { jobWithPacksLabel } from '@/lib/access/job-roles';
import { isRefusal, serverOrDevice } from '@/lib/async/server-or-device';
import { phoneSearch } from '@/lib/customers/phone';
import { isOnline } from '@/lib/network';
import {
  countTeam,
  filterTeam,
  nextStaffMemberSelection,
  staffStatusBadgeLabel,
  staffStatusBadgeTone,
  TEAM_EMPTY_DETAIL_COPY,
  TEAM_EMPTY_DETAIL_TITLE,
  TEAM_KPI_CHIPS,
  TEAM_STATUS_CHIPS,
  TEAM_SUBTITLE,
  TEAM_TITLE,
  type TeamFilter,
} from '@/lib/staff/team-list';
import { textSearch } from '@/lib/values/fold';
import { type StaffMember, type StoreInvitation, staffService } from '@/services/session/staff';
import { useAuthStore } from '@/stores/auth-store';
import { useUiDensity } from '@/theme/use-type-scale';
import { AddMember } from './AddMember';
import { MemberDetail } from './MemberDetail';
import { useMemberActions } from './use-member-actions';

interface Team {
  members: StaffMember[];
  /** Null where they couldn't be read. */
  invitations: StoreInvitation[] | null;
}

/** Without an answer the device's copy of the team is shown, which nobody can change. */
async function readTeam(storeId: string, later: (team: Team) => void): Promise<Team> {
  // The device's copy comes without invitations. Null marks them as unread, where an empty list
  // would claim that nobody is invited.
  const readDevice = async () => ({ members: await staffService.listMembers(storeId), invitations: null });
  // Offline the device answers at once, without a request that would first have to fail.
  if (!(await isOnline())) return readDevice();
  const readServer = async () => {
    // The two requests run side by side. Failing invitations become null and leave the members
    // usable, while failing members make the whole reading fail. Revoked members are asked for
    // too, since the "Revoked" filter has nobody to show without them.
    const [members, invitations] = await Promise.all([
      staffService.fetchMembersFromServer(storeId, { includeRevoked: true }),
      staffService.listStoreInvitations(storeId, 'pending').catch(() => null),
    ]);
    return { members, invitations };
  };
  // A refusal is an answer, so the fallback then gives null and not the device's copy: whoever the
  // server turns away should not be shown the team from storage. Other failures fall back to the
  // device. `later` takes a server answer that comes after the device's copy was already shown.
  return serverOrDevice(readServer(), async (failure) => (isRefusal(failure) ? null : readDevice()), later);
}

/**
 * Unread invitations and an empty list both count as none.
 */
const hasInvited = ({ invitations }: Team) => Boolean(invitations?.length);

/** Who works at the open outlet, as what, and who may come in. */
export function UsersScreen() {
  const outlet = useAuthStore(({ selectedStore }) => selectedStore);
  const onBack = useSafeBackHandler();
  const { can, loading } = usePermission(outlet?.id);
  // The key mounts `Members` afresh for another outlet. Without it the search, the selection and
  // an open form would carry over from one team to the next.
  if (outlet && can('staff', 'read')) return <Members key={outlet.id} outlet={outlet} />;
  // Rights are waited for only when there is an outlet to have them at. Without one the advice to
  // open an outlet appears straight away.
  return (
    <ReportScreenLayout title={TEAM_TITLE} onBack={onBack} loading={loading && Boolean(outlet)}>
      <EmptyState
        icon="lock-closed-outline"
        title={outlet ? 'Ask the owner or a manager to see the team.' : 'Open an outlet to see its team.'}
      />
    </ReportScreenLayout>
  );
}

interface MembersProps {
  /**
   * Only the id is required. A missing merchant becomes null below, and the country is handed to
   * the form for adding somebody.
   */
  outlet: { id: string; merchant_id?: string | null; country_code?: string | null };
}

/**
 * Mounted only after the right to read staff is established, so it asks just for the further right
 * to add people.
 */
function Members({ outlet }: MembersProps) {
  const { id: storeId, merchant_id: merchantId = null } = outlet;
  const onBack = useSafeBackHandler();
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const mayAdd = usePermission(storeId).can('staff', 'create');
  // The outlet is part of the key, so the teams of two outlets are kept apart.
  const reading = useServerData<Team>(`team:${storeId}`, (_, later) => readTeam(storeId, later), [], hasInvited);
  const [isAdding, setIsAdding] = useState(false);
  const [filter, setFilter] = useState<TeamFilter>('all');
  const [search, setSearch] = useState('');
  // An id and not the member, so that the details follow the newest reading of that person.
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // The member and not an id: the sheet stays open on the same person even if a new reading or a
  // filter takes them out of the list.
  const [inJobForm, setInJobForm] = useState<StaffMember | null>(null);
  // Shown until the list has been read again.
  const [changed, setChanged] = useState<{ in: Team | undefined; member: StaffMember } | null>(null);

  // Used both after adding and after restoring somebody, because either can be done from the add
  // form and either changes the list.
  const leaveForm = () => {
    setIsAdding(false);
    reading.retry();
  };
  const actions = useMemberActions({ storeId, onChanged: reading.retry, onRestored: leaveForm });

  const team = reading.data;
  // Puts the member just saved in place of the one read before. The comparison is by object, so it
  // holds only for the very reading that was on screen at the time. If a cashier is saved as a
  // manager, the row says manager at once, and when a new reading arrives `changed.in` no longer
  // equals `team` and the server's version is used.
  const members = (team?.members ?? []).map((member) =>
    changed && changed.in === team && changed.member.memberId === member.memberId ? changed.member : member,
  );
  const invitations = team?.invitations ?? [];
  // Both searches turn the text into a test once per render, which is then applied to each member.
  const [hasText, hasNumber] = [textSearch(search), phoneSearch(search)];
  // A match in either test is enough. The missing phone becomes empty text, since the template
  // would otherwise write "null" and let that word be found.
  const isFound = ({ displayName, username, phone }: StaffMember) =>
    hasText(`${displayName} ${username} ${phone ?? ''}`) || hasNumber(phone);
  const shown = filterTeam(members, filter).filter(isFound);
  // Looked up among those shown, so a member hidden by the search or the filter has no open
  // details. The id itself is kept while they are hidden by the search, and the details return
  // with them.
  const selected = shown.find(({ memberId }) => memberId === selectedId);
  const showOnly = (next: TeamFilter) => {
    setFilter(next);
    // Whoever was removed would open by themselves. Not before: the device's copy, which stands in for a slow answer,
    // lacks them for a moment.
    if (!selected) setSelectedId(null);
  };
  // Counts cover the whole team, whatever the search or filter hides. With invitations null, the
  // length used here is 0 and would be shown as such, so `pending` is overwritten with null. An
  // invitations list that was read and is empty is still truthy, and its 0 stays.
  const counts = { ...countTeam(members, invitations.length), ...(!team?.invitations && { pending: null }) };
  // With large text the figures fill a phone: above the list they would leave it no room.
  const isTall = useUiDensity().stackTitleAndPrice && !isSplit;
  // No figures before a team is there, as zeros would look like a real count.
  const figures = team ? (
    <CrmStatStrip items={TEAM_KPI_CHIPS.map(({ key, label }) => crmCountStatItem(key, label, counts[key]))} />
  ) : null;
  // Drawn in both branches below, since a question can come from the add form as well as from a
  // member's details.
  const question = actions.question ? <ConfirmModal {...actions.question} /> : null;

  // This return has to stay below the hooks above, which must run in the same order on each
  // render. The filter, search and selection live in this component, so they are still there when
  // the form closes.
  if (isAdding) {
    return (
      <PageWithin onClose={() => setIsAdding(false)}>
        <AddMember
          storeId={storeId}
          countryCode={outlet.country_code}
          onRestore={actions.askRestore}
          onAdded={leaveForm}
        />
        {question}
      </PageWithin>
    );
  }
  return (
    <ReportScreenLayout
      title={TEAM_TITLE}
      subtitle={TEAM_SUBTITLE}
      onBack={onBack}
      actions={
        mayAdd
          ? [
              {
                key: 'add',
                label: 'Add team member',
                icon: 'person-add-outline',
                primary: true,
                // The form takes the place of the list instead of opening a route of its own.
                onPress: () => setIsAdding(true),
              },
            ]
          : []
      }
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search name or phone"
      headerExtension={
        <View style={styles.head}>
          <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>
            {TEAM_STATUS_CHIPS.map(({ key, label }) => (
              <FilterChip key={key} label={label} selected={key === filter} onPress={() => showOnly(key)} />
            ))}
          </HorizontalCarouselScrollView>
          {isTall ? null : figures}
        </View>
      }
      scrollable={false}
    >
      <Loaded from={reading} what="the team">
        {() => (
          <MasterDetailShell
            {...PATTERN_B}
            framed
            master={
              <MasterList
                data={shown}
                extraData={selectedId}
                keyExtractor={({ memberId }) => memberId}
                refreshing={reading.isRefreshing}
                onRefresh={reading.retry}
                ItemSeparatorComponent={CrmListDivider}
                ListHeaderComponent={isTall ? <View style={styles.figures}>{figures}</View> : null}
                ListEmptyComponent={<EmptyState icon="people-outline" title="Nobody here" />}
                ListFooterComponent={
                  filter === 'all' && invitations.length > 0 ? (
                    <View style={styles.invited}>
                      <SectionHeading>Invited</SectionHeading>
                      {invitations.map((invitation) => (
                        <InvitationRow
                          key={invitation.id}
                          invitation={invitation}
                          onCancel={mayAdd ? () => void actions.cancelInvitation(invitation.id) : undefined}
                        />
                      ))}
                    </View>
                  ) : null
                }
                renderItem={({ item }) => (
                  <AvatarListRow
                    variant="inset"
                    title={item.displayName}
                    titleBadge={item.orgRole === 'admin' ? 'Admin' : undefined}
                    subtitle={jobWithPacksLabel(item.role, item.packs)}
                    avatarSeed={item.userId}
                    trailingBadge={item.status === 'active' ? undefined : staffStatusBadgeLabel(item.status)}
                    badgeTone={staffStatusBadgeTone(item.status)}
                    selected={item.memberId === selectedId}
                    onPress={() => setSelectedId(nextStaffMemberSelection(selectedId, item.memberId))}
                  />
                )}
              />
            }
            hasSelection={Boolean(selected)}
            detail={
              selected && (
                <MemberDetail
                  key={selected.memberId}
                  member={selected}
                  actions={actions}
                  onChangeJob={() => setInJobForm(selected)}
                />
              )
            }
            emptyDetail={
              <EmptyState icon="people-outline" title={TEAM_EMPTY_DETAIL_TITLE} description={TEAM_EMPTY_DETAIL_COPY} />
            }
            page={{ title: 'Team member', onClose: () => setSelectedId(null) }}
          />
        )}
      </Loaded>
      {inJobForm ? (
        <ChangeJobSheet
          storeId={storeId}
          merchantId={merchantId}
          member={inJobForm}
          word="role"
          onClose={() => setInJobForm(null)}
          onSaved={(member) => {
            setInJobForm(null);
            // `team` is the reading on screen while saving, which ties the replacement to it.
            // Reading again then brings the list that ends the replacement.
            setChanged({ in: team, member });
            reading.retry();
          }}
        />
      ) : null}
      {question}
      {actions.vanSheet}
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({
  head: { gap: 12 },
  figures: { padding: 12 },
  chips: { flexDirection: 'row', gap: 8 },
  invited: { gap: 4, paddingTop: 24, paddingHorizontal: 14 },
});
