/*
 * Draws the details of one team group: the members and invitations of an outlet, or the people who
 * wait for one. It keeps no state and calls no service; each button reports to a callback from the
 * parent, which does the work and supplies the next group. The callbacks travel as one bundle from
 * the pane to the view for the group's kind. Both views build their rows from the same card and
 * person item, so the two kinds look alike.
 */
import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { CrmListDivider, CrmListSurface, CrmStatStrip, crmCountStatItem } from '@/components/crm';
import { Banner, Button } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint } from '@/components/kit/Words';
import { DetailCard } from '@/components/split';
import { InvitationRow } from '@/components/staff/InvitationRow';
import { jobWithPacksLabel } from '@/lib/access/job-roles';
import { staffStatusBadgeLabel, staffStatusBadgeTone } from '@/lib/staff/team-list';
import type { UnassignedPerson } from '@/services/catalog/business-api-service';
import type { StaffMember } from '@/services/session/staff';
import type { TeamGroup } from './load-team';
import { groupSubtitle, shownName } from './team-groups';

/**
 * The optional callbacks double as permissions: where one is missing, its button isn't drawn. The
 * parent has to leave out what the user may not do, rather than pass a function that does nothing.
 */
export interface TeamPaneActions {
  /** The server couldn't be asked: an outlet that isn't on this device seems empty. */
  isPartial: boolean;
  onInvite?: () => void;
  /**
   * Brings up only a hint on where to remove somebody; the pane has no remove button.
   */
  mayRemove: boolean;
  /**
   * Asked for each member, because the answer depends on that person's status and role as well as
   * on the user's rights.
   */
  mayChangeJob: (member: StaffMember) => boolean;
  onChangeJob: (member: StaffMember) => void;
  onAssignUnassigned?: (person: UnassignedPerson) => void;
  onCancelInvitation?: (invitationId: string) => void;
  /** For the owner alone. */
  onToggleAdmin?: (userId: string, name: string, isAdminNow: boolean) => void;
}

/** Who works at an outlet, or waits for one, and what can be done about it. */
export function TeamDetailPane({ group, ...actions }: { group: TeamGroup } & TeamPaneActions) {
  // An error is shown above the group, not in place of it, so the rest of the pane stays usable
  // when an outlet's staff couldn't be read.
  return (
    <DetailCard>
      <View style={styles.column}>
        <View>
          <SectionHeading inCard>{group.outlet.name}</SectionHeading>
          <Hint>{groupSubtitle(group)}</Hint>
        </View>
        {group.error ? <Banner tone="danger" title={group.error} /> : null}
        {group.kind === 'unassigned' ? (
          <Unassigned people={group.unassigned} {...actions} />
        ) : (
          <Outlet group={group} {...actions} />
        )}
      </View>
    </DetailCard>
  );
}

function Unassigned({ people, onAssignUnassigned, onToggleAdmin }: { people: UnassignedPerson[] } & TeamPaneActions) {
  return (
    <PeopleCard title="Waiting for a shop" count={people.length} nobody="Nobody is waiting for a shop.">
      {people.map((person) => {
        const name = shownName(person);
        // An admin can also be without an outlet. Here the right can only be taken away: the
        // button appears for admins alone and passes true as the present state.
        const isAdmin = person.roleKey === 'admin';
        return (
          <TeamMemberItem
            key={person.merchantMemberId}
            avatarSeed={person.userId || person.username || name}
            name={name}
            phone={person.phone}
            isAdmin={isAdmin}
            job="Unassigned"
          >
            {onAssignUnassigned ? (
              <TeamActionButton
                variant="outline"
                label="Assign to outlet"
                spoken={`Assign ${name} to an outlet`}
                onPress={() => onAssignUnassigned(person)}
              />
            ) : null}
            {isAdmin && onToggleAdmin ? (
              <AdminAction name={name} isAdmin onPress={() => onToggleAdmin(person.userId, name, true)} />
            ) : null}
          </TeamMemberItem>
        );
      })}
    </PeopleCard>
  );
}

function Outlet({ group, ...actions }: { group: TeamGroup } & TeamPaneActions) {
  const { onInvite, mayChangeJob, onChangeJob, onCancelInvitation, onToggleAdmin, isPartial, mayRemove } = actions;
  const { members, pendingInvitations } = group;
  // For drawing, an unread list is treated as empty and the Invited card is left out. The figure
  // below uses pendingInvitations itself, so there unread stays null and isn't shown as 0.
  const invited = pendingInvitations ?? [];
  // Whoever isn't active is counted as suspended, whatever the status says: 5 members with 3
  // active give 2 suspended.
  const active = members.filter(({ status }) => status === 'active').length;
  return (
    <>
      <CrmStatStrip
        items={[
          crmCountStatItem('active', 'Active', active),
          crmCountStatItem('suspended', 'Suspended', members.length - active),
          crmCountStatItem('invited', 'Invited', pendingInvitations?.length ?? null),
        ]}
      />
      {onInvite ? <Button title="Invite to this outlet" variant="outline" onPress={onInvite} /> : null}
      {mayRemove && members.length > 0 ? (
        <Hint>Whoever leaves is removed at the outlet itself: open it, then Team, Members.</Hint>
      ) : null}
      <PeopleCard
        title="Team"
        count={members.length}
        nobody={isPartial ? 'Connect to see who works here.' : 'Nobody works here yet.'}
      >
        {members.map((member) => {
          const name = shownName(member);
          // orgRole holds for the whole organisation, while role is the job at this outlet, so
          // somebody can be a manager here and an admin as well.
          const isAdmin = member.orgRole === 'admin';
          // An owner gets no admin button. Of the others, an admin can lose the right whatever
          // their job, but only a manager can be given it; a non-admin in another job has no
          // button.
          const isOwner = member.role === 'owner';
          return (
            <TeamMemberItem
              key={member.memberId}
              avatarSeed={member.userId || member.memberId}
              name={name}
              phone={member.phone}
              isAdmin={isAdmin}
              job={jobWithPacksLabel(member.role || 'member', member.packs)}
              status={member.status}
            >
              {mayChangeJob(member) ? (
                <TeamActionButton
                  label="Change role"
                  spoken={`Change role for ${name}`}
                  onPress={() => onChangeJob(member)}
                />
              ) : null}
              {onToggleAdmin && !isOwner && (isAdmin || member.role === 'manager') ? (
                <AdminAction
                  name={name}
                  isAdmin={isAdmin}
                  onPress={() => onToggleAdmin(member.userId, name, isAdmin)}
                />
              ) : null}
            </TeamMemberItem>
          );
        })}
      </PeopleCard>
      {invited.length > 0 ? (
        <PeopleCard title="Invited" count={invited.length} nobody="">
          {invited.map((invitation) => (
            <InvitationRow
              key={invitation.id}
              invitation={invitation}
              onCancel={onCancelInvitation && (() => onCancelInvitation(invitation.id))}
            />
          ))}
        </PeopleCard>
      ) : null}
    </>
  );
}

interface PeopleCardProps {
  title: string;
  count: number;
  /**
   * Shown only when there are no rows. The Invited card can pass an empty text because it is drawn
   * only with at least one invitation.
   */
  nobody: string;
  /**
   * Elements rather than any node, because the card reads each row's key.
   */
  children: ReactElement[];
}

/**
 * The wrapping View is the direct child of the list, so it has to carry the row's own key for
 * React to follow a row when others come or go. The divider goes above each row but the first: 3
 * rows have 2 dividers.
 */
function PeopleCard({ title, count, nobody, children }: PeopleCardProps) {
  return (
    <View style={styles.section}>
      <SectionHeading level={3}>{`${title} · ${count}`}</SectionHeading>
      {children.length === 0 ? <Hint>{nobody}</Hint> : null}
      {children.length > 0 ? (
        <CrmListSurface>
          {children.map((row, index) => (
            <View key={row.key}>
              {index > 0 ? <CrmListDivider /> : null}
              {row}
            </View>
          ))}
        </CrmListSurface>
      ) : null}
    </View>
  );
}

interface TeamMemberItemProps {
  avatarSeed: string;
  name: string;
  phone: string | null;
  isAdmin: boolean;
  job: string;
  /**
   * Left out for people without an outlet, who then count as active and get no status badge.
   */
  status?: string;
  children: ReactNode;
}

/**
 * Empty parts drop out before joining, so a person without a phone shows the job alone, with no
 * trailing dot.
 */
function TeamMemberItem({ avatarSeed, name, phone, isAdmin, job, status = 'active', children }: TeamMemberItemProps) {
  return (
    <View>
      <AvatarListRow
        variant="inset"
        title={name}
        titleBadge={isAdmin ? 'Admin' : undefined}
        subtitle={[job, phone].filter(Boolean).join(' · ')}
        avatarSeed={avatarSeed}
        trailingBadge={status === 'active' ? undefined : staffStatusBadgeLabel(status)}
        badgeTone={staffStatusBadgeTone(status)}
      />
      <View style={styles.actions}>{children}</View>
    </View>
  );
}

interface TeamActionButtonProps {
  label: string;
  /**
   * Read out instead of the label. The same label repeats from row to row, so this one names the
   * person.
   */
  spoken: string;
  variant?: 'secondary' | 'outline';
  onPress(): void;
}

const TeamActionButton = ({ label, spoken, variant = 'secondary', onPress }: TeamActionButtonProps) => (
  <Button size="sm" title={label} accessibilityLabel={spoken} variant={variant} onPress={onPress} />
);

/**
 * Shows the opposite of the present state as its action. Whether the user may do it is settled by
 * the caller before this is drawn.
 */
const AdminAction = ({ name, isAdmin, onPress }: { name: string; isAdmin: boolean; onPress(): void }) => (
  <TeamActionButton
    variant={isAdmin ? 'secondary' : 'outline'}
    label={isAdmin ? 'Remove admin' : 'Make admin'}
    spoken={isAdmin ? `Remove admin from ${name}` : `Make ${name} an admin`}
    onPress={onPress}
  />
);

const styles = StyleSheet.create({
  column: { gap: 16 },
  section: { gap: 8 },
  actions: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, paddingLeft: 66, paddingRight: 14, paddingBottom: 8 },
});
