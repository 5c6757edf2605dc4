/*
 * Shows an organisation's people grouped by outlet, with a list on one side and the selected
 * group's details on the other. One server reading feeds the list, the figures and the details;
 * search and selection only narrow what is drawn from it. Actions open a sheet or call the server
 * directly, and the team is read again afterwards so that the screen follows the server. What the
 * user may do is worked out here and passed down as flags and optional callbacks.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { CrmListDivider, CrmQueueRow, CrmStatStrip, crmCountStatItem } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { Button, EmptyState } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { PlaceOf, useOutletPlace } from '@/components/place';
import { ReportScreenLayout } from '@/components/report';
import { MasterDetailShell, useMasterDetailSplit } from '@/components/split';
import { ChangeJobSheet } from '@/components/staff/ChangeJobSheet';
import { mayManageMember } from '@/lib/access/suspend-rules';
import { messageOr } from '@/lib/values/error-message';
import { setMerchantAdmin } from '@/services/catalog/business-api-service';
import { type StaffMember, staffService } from '@/services/session/staff';
import { useAuthStore } from '@/stores/auth-store';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';
import { AssignToOutletSheet, HireSheet, InviteSheet } from './HireSheets';
import { loadTeam, type TeamGroup, type TeamList } from './load-team';
import { TeamDetailPane } from './TeamDetailPane';
import { countLine, groupSubtitle, peopleIn, searchGroups, shownName } from './team-groups';

const TITLE = 'Team';
const HINT = 'Hire to the organisation (Unassigned) or invite straight to an outlet. Assign per shop.';

/**
 * One value holds whichever sheet is open, so two can't be open together. The kinds with an
 * outletId also decide the place that the sheet is drawn in.
 */
type OpenSheet =
  | { kind: 'hire' }
  | { kind: 'invite'; outletId: string | null }
  | { kind: 'job'; member: StaffMember; outletId: string }
  | { kind: 'assign'; person: { userId: string; name: string } };

/** Everybody who works for the organisation, by outlet. */
export function MerchantTeamScreen() {
  const onBack = useSafeBackHandler();
  const { merchantId, loading } = useActiveMerchantId();
  const rights = useMerchantRights();
  // The key remounts Team when the organisation changes, so search, selection, open sheet and
  // saved job don't carry over to another one. Rights are checked before mounting, so no team is
  // read for somebody who may not see it.
  if (merchantId && rights.can('staff', 'read')) return <Team key={merchantId} merchantId={merchantId} />;
  // Without an organisation the text speaks of missing outlets; with one, the missing thing is the
  // right to read staff.
  return (
    <ReportScreenLayout title={TITLE} onBack={onBack} loading={loading || rights.loading}>
      <EmptyState
        icon="people-outline"
        title={merchantId ? 'Ask the owner or a manager to see the team.' : 'No outlets for this organisation yet.'}
      />
    </ReportScreenLayout>
  );
}

/**
 * An unread list and an empty one both count as no invitations, because undefined and a length of
 * 0 are equally falsy.
 */
const hasInvited = ({ groups }: TeamList) => groups.some(({ pendingInvitations }) => pendingInvitations?.length);

/** A member shows a new job at once, without another reading. */
const withMember = (groups: readonly TeamGroup[], changed: StaffMember | null): TeamGroup[] =>
  groups.map((group) => ({
    ...group,
    members: group.members.map((member) =>
      changed?.memberId === member.memberId ? { ...member, role: changed.role, packs: changed.packs } : member,
    ),
  }));

function Team({ merchantId }: { merchantId: string }) {
  const colors = useThemeColor();
  const onBack = useSafeBackHandler();
  const { can } = useMerchantRights();
  const isSplit = useMasterDetailSplit();
  // Both fit beside each other on a phone.
  const buttonSize = useResponsive().isMobile ? 'sm' : 'md';
  // The organisation is part of the key, so two organisations don't share a reading. The later
  // callback goes on to loadTeam, which can use it to deliver a team after its first answer.
  const reading = useServerData<TeamList>(
    `merchant-team:${merchantId}`,
    (_, later) => loadTeam(merchantId, later),
    [],
    hasInvited,
  );
  const [search, setSearch] = useState('');
  // The id is kept rather than the group, because each reading and each patch builds new group
  // objects.
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [sheet, setSheet] = useState<OpenSheet | null>(null);
  // Hire and assign carry no outletId, and an invitation from the header has a null one, so these
  // get the place for null. Invite and job sheets opened from a group get that outlet's place. The
  // person form reads its country code from the place around it.
  const place = useOutletPlace(sheet && 'outletId' in sheet ? sheet.outletId : null);
  // Keeps the saved member together with the reading that it was saved on, so that the patch can
  // expire by itself.
  const [changed, setChanged] = useState<{ in: TeamList | undefined; member: StaffMember } | null>(null);

  // The patch applies only while the same reading is on screen. A job saved on reading A alters
  // A's rows; once reading B arrives, changed.in no longer equals reading.data and the server's
  // own role and packs show.
  const groups = withMember(
    reading.data?.groups ?? [],
    changed?.in === reading.data ? (changed?.member ?? null) : null,
  );
  // Taken from all groups rather than the search result, so typing in the search box doesn't
  // shorten the choice of outlets in a sheet. The Unassigned group is left out because nobody can
  // be invited to it.
  const outlets = groups.filter(({ kind }) => kind === 'outlet').map(({ outlet }) => outlet);
  const shown = searchGroups(groups, search);
  // Looked up among the shown groups: a search that hides the selected group also empties the
  // detail pane. The id stays, so clearing the search brings the group back.
  const selected = shown.find(({ outlet }) => outlet.id === selectedId);
  const mayHire = can('staff', 'create');
  // useAuthStore is a hook, so this object must be built on every render and not behind a
  // condition.
  const actor = { canRemoveStaff: can('staff', 'delete'), actorUserId: useAuthStore(({ user }) => user?.id ?? null) };
  const closeSheet = () => setSheet(null);
  // Serves as onDone for the sheets: the sheet goes first, then the team is fetched again.
  const reload = () => {
    closeSheet();
    reading.retry();
  };
  // A failure of work ends as an alert and doesn't reach the caller, which is why cancelling an
  // invitation can drop the promise with void.
  const run = async (work: () => Promise<unknown>, title: string) => {
    try {
      await work();
    } catch (error) {
      showAlert(title, messageOr(error, 'Something went wrong.'));
    }
    // After a refusal too: a colleague, or the person, was first.
    reading.retry();
  };
  // Here isAdminNow is the state before the change, and the server is sent its opposite: for an
  // admin it is true, the question is about removal, and setMerchantAdmin gets false. A declined
  // question changes nothing and causes no new reading.
  const toggleAdmin = async (userId: string, name: string, isAdminNow: boolean) => {
    const isSure = isAdminNow
      ? await confirm(`Remove ${name} as admin?`, 'They keep their job, and lose what only admins may do.', {
          confirmText: 'Remove admin',
          destructive: true,
        })
      : await confirm(`Make ${name} an admin?`, 'Admins may do everything at every outlet, except close one.', {
          confirmText: 'Make admin',
        });
    if (isSure) await run(() => setMerchantAdmin(merchantId, userId, !isAdminNow), 'Could not change this admin');
  };

  // With large text the figures fill a phone: above the list they would leave it no room.
  const isTall = useUiDensity().stackTitleAndPrice && !isSplit;
  // Counted over all groups, so a search leaves the figures alone. The same element goes either
  // into the list's header, where it scrolls away, or above the list, depending on isTall.
  const figures = groups.length > 0 ? <Figures groups={groups} /> : null;
  // The selection isn't part of data, so extraData tells FlatList that the rows depend on it too.
  // On a phone no row is marked as selected, as isSplit is part of that test.
  const list = (
    <FlatList
      data={shown}
      extraData={selectedId}
      keyExtractor={({ outlet }) => outlet.id}
      keyboardShouldPersistTaps="handled"
      refreshing={reading.isRefreshing}
      onRefresh={reading.retry}
      ItemSeparatorComponent={CrmListDivider}
      ListHeaderComponent={
        <>
          {isTall ? <View style={styles.figures}>{figures}</View> : null}
          <View style={styles.countLine}>
            <AppText variant="sm" weight="semiBold" style={{ color: colors.neutral }}>
              {countLine(shown, search.trim() !== '')}
            </AppText>
            {isSplit ? <Hint>Select a row for details</Hint> : null}
          </View>
        </>
      }
      ListEmptyComponent={
        search.trim() ? (
          <EmptyState icon="search-outline" title="No person or outlet matches" />
        ) : (
          <EmptyState icon="storefront-outline" title="No outlets for this organisation yet." />
        )
      }
      renderItem={({ item }) => (
        <CrmQueueRow
          title={item.outlet.name}
          subtitle={groupSubtitle(item)}
          subtitleWraps
          avatarSeed={item.outlet.id || item.outlet.name}
          showChevron
          trailingDisplay={String(peopleIn(item))}
          selected={isSplit && item === selected}
          onPress={() => setSelectedId(item.outlet.id)}
        />
      )}
    />
  );
  // The layout's own scrolling is off because the FlatList scrolls itself; inside another vertical
  // scroller it would lose its windowing. The sheets stand beside Loaded rather than within it, so
  // they don't depend on what it draws.
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle={HINT}
      onBack={onBack}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search outlets or staff…"
      headerExtension={
        <View style={styles.head}>
          {mayHire ? (
            <View style={styles.buttons}>
              <Button size={buttonSize} title="Hire to organisation" onPress={() => setSheet({ kind: 'hire' })} />
              <Button
                size={buttonSize}
                title="Invite to outlet"
                variant="outline"
                disabled={outlets.length === 0}
                onPress={() => setSheet({ kind: 'invite', outletId: null })}
              />
            </View>
          ) : null}
          {isTall ? null : figures}
        </View>
      }
      scrollable={false}
    >
      <Loaded from={reading} what="the team">
        {({ canAppointAdmin, isPartial }) => (
          <MasterDetailShell
            framed
            master={list}
            hasSelection={Boolean(selected)}
            detail={
              selected && (
                <TeamDetailPane
                  key={selected.outlet.id}
                  group={selected}
                  isPartial={isPartial}
                  onInvite={mayHire ? () => setSheet({ kind: 'invite', outletId: selected.outlet.id }) : undefined}
                  mayRemove={actor.canRemoveStaff}
                  mayChangeJob={(member) =>
                    can('staff', 'update') && member.status === 'active' && mayManageMember(actor, member)
                  }
                  onChangeJob={(member) => setSheet({ kind: 'job', member, outletId: selected.outlet.id })}
                  onAssignUnassigned={
                    mayHire && outlets.length > 0
                      ? (person) =>
                          setSheet({ kind: 'assign', person: { userId: person.userId, name: shownName(person) } })
                      : undefined
                  }
                  onCancelInvitation={
                    mayHire
                      ? (id) =>
                          void run(
                            () => staffService.cancelInvitation(selected.outlet.id, id),
                            'Could not cancel the invitation',
                          )
                      : undefined
                  }
                  onToggleAdmin={canAppointAdmin ? (...person) => void toggleAdmin(...person) : undefined}
                />
              )
            }
            emptyDetail={
              <EmptyState
                icon="people-outline"
                title="Select a group"
                description="Choose an outlet to review staff, or Unassigned to hire and assign people to a shop."
              />
            }
            page={{ title: TITLE, onClose: () => setSelectedId(null) }}
          />
        )}
      </Loaded>
      <PlaceOf place={place}>
        {sheet?.kind === 'hire' ? <HireSheet merchantId={merchantId} onClose={closeSheet} onDone={reload} /> : null}
        {sheet?.kind === 'invite' ? (
          <InviteSheet outlets={outlets} outletId={sheet.outletId} onClose={closeSheet} onDone={reload} />
        ) : null}
        {sheet?.kind === 'assign' ? (
          <AssignToOutletSheet outlets={outlets} person={sheet.person} onClose={closeSheet} onDone={reload} />
        ) : null}
        {sheet?.kind === 'job' ? (
          <ChangeJobSheet
            storeId={sheet.outletId}
            merchantId={merchantId}
            member={sheet.member}
            word="job"
            onClose={closeSheet}
            onSaved={(member) => {
              // Stored before the reload, with the reading that is on screen now, so the row shows
              // the new job while the next reading is on its way.
              setChanged({ in: reading.data, member });
              reload();
            }}
          />
        ) : null}
      </PlaceOf>
    </ReportScreenLayout>
  );
}

/**
 * People are counted by userId across outlets, so somebody with two jobs counts once: outlets with
 * users 1, 2 and 2, 3 give 3, not 4.
 */
function Figures({ groups }: { groups: readonly TeamGroup[] }) {
  const people = new Set(groups.flatMap(({ members }) => members.map(({ userId }) => userId)));
  // A team put together from single outlets has no Unassigned group, and then the number is null,
  // for unknown, rather than 0.
  const waiting = groups.find(({ kind }) => kind === 'unassigned')?.unassigned.length ?? null;
  // The Unassigned group must be left out, since it carries no invitation list and would make the
  // total below unknown each time.
  const invitations = groups.filter(({ kind }) => kind === 'outlet').map((group) => group.pendingInvitations);
  // One outlet whose invitations couldn't be read makes the sum unknown: lists of 2 and 0 give 2,
  // but a list of 2 beside a missing one gives null.
  const invited = invitations.includes(undefined) ? null : invitations.flat().length;
  return (
    <CrmStatStrip
      items={[
        crmCountStatItem('people', 'In shops', people.size),
        crmCountStatItem('waiting', 'Unassigned', waiting),
        crmCountStatItem('invited', 'Invited', invited),
      ]}
    />
  );
}

const styles = StyleSheet.create({
  head: { gap: 12 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  figures: { padding: 12, paddingBottom: 0 },
  countLine: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    gap: 8,
    paddingHorizontal: 14,
    paddingVertical: 12,
  },
});
