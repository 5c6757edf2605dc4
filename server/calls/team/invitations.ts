/*
 * Carries an invitation from being sent to its end: a member with the right to add staff writes it
 * for an existing account, and the invitee accepts or declines it, or the outlet cancels it.
 * Acceptance turns it into a membership, with a passcode and, for an agent, perhaps a van. The
 * stored status says 'pending' until somebody acts, so the code asks `statusOf` wherever expiry
 * matters. The invitee's calls that act on a pending invitation go through `mine`, which checks
 * whose it is and whether it is still open.
 */
import { randomUUID } from 'node:crypto';
import { atOutlet, signedIn } from '../../auth/access';
import { checkPasscode, setPasscode } from '../../auth/credentials';
import { may } from '../../auth/roles';
import { giveInvitedVan } from '../../books/field/vans';
import { joinWithAccount } from '../../books/outlets';
import { accessEnd } from '../../books/past-access';
import { personOf } from '../../books/person';
import type { Row } from '../../data/rows';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import { requiredText, sixDigits } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { refuseEarlierMember } from '../outlets/outlets';
import { jobFrom } from './staff';

const VALID_DAYS = 7;

/** Invitations to an outlet's team, for people who have an account already. */
export function invitationCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  // Expiry is worked out on reading and never written, so a lapsed row still says 'pending' in the
  // store. Only pending ones can lapse: an accepted invitation stays accepted after its date. At
  // the exact moment of `expires_at` it is still open.
  const statusOf = (invitation: Row): string =>
    invitation.status === 'pending' && Date.parse(String(invitation.expires_at)) < now().getTime()
      ? 'expired'
      : String(invitation.status);
  // Filters by the worked-out status, so asking for 'pending' leaves out lapsed invitations and
  // 'expired' finds them. Without a wanted status all rows pass.
  const withStatus = (rows: Row[], wanted: string | null) => rows.filter((row) => !wanted || statusOf(row) === wanted);

  routes.get('/stores/:storeId/invitations', (call) => {
    const { outlet } = atOutlet(services, call, String(call.params.storeId));
    const rows = withStatus(store.ofOutlet('store_invitations', outlet.id), call.query.get('status'));
    return {
      invitations: rows.map((row) => ({
        ...row,
        status: statusOf(row),
        invitee: personOf(store, row.invitee_user_id),
      })),
    };
  });

  routes.post('/stores/:storeId/invitations', (call) => {
    const { outlet, member, user } = atOutlet(services, call, String(call.params.storeId));
    if (!may(member, 'staff:create')) throw forbidden('Your role does not allow this.', { permission: 'staff:create' });
    const invitee = store.get('users', requiredText(call.body, 'userId'));
    if (!invitee) throw notFound('There is no such account.');
    // Any membership row of this person counts, also one whose access has ended, so that nobody
    // gets a second row by invitation.
    const earlier = store.ofOutlet('store_members', outlet.id).find((row) => row.user_id === invitee.id);
    if (earlier) refuseEarlierMember(earlier);
    // A lapsed, declined or cancelled invitation does not stand in the way of a new one.
    const open = withStatus(store.ofOutlet('store_invitations', outlet.id), 'pending');
    if (open.some((row) => row.invitee_user_id === invitee.id)) {
      throw conflict('This person has an open invitation already.', { code: 'ALREADY_INVITED' });
    }
    // Seven days of 86,400,000 milliseconds are 604,800,000: sent on 1 March at noon UTC, it ends
    // on 8 March at noon UTC.
    const expires = new Date(now().getTime() + VALID_DAYS * 86_400_000).toISOString();
    // The role is settled now, with the inviter's own membership at hand, and acceptance uses it
    // as stored. The wish for a van is just kept, and no van exists until then.
    const invitation = store.change({ userId: user.id }, (write) =>
      write.put('store_invitations', {
        id: randomUUID(),
        store_id: outlet.id,
        invitee_user_id: invitee.id,
        inviter_user_id: user.id,
        role: jobFrom(call.body, { outlet, member }),
        field_stock: call.body.field_stock ?? null,
        status: 'pending',
        expires_at: expires,
      }),
    );
    return { invitation };
  });

  routes.delete('/stores/:storeId/invitations/:invitationId', (call) => {
    const { outlet, member } = atOutlet(services, call, String(call.params.storeId));
    if (!may(member, 'staff:create')) throw forbidden('Your role does not allow this.', { permission: 'staff:create' });
    const invitation = store.get('store_invitations', String(call.params.invitationId));
    // An invitation of another outlet gets the same answer as one that does not exist.
    if (!invitation || invitation.store_id !== outlet.id) throw notFound('There is no such invitation.');
    // Cancelling would not take back the membership that acceptance created, so it is refused from
    // then on.
    if (invitation.status === 'accepted') throw conflict('This person has accepted it, and is on the team now.');
    settle(invitation, 'cancelled');
    return { ok: true };
  });

  routes.get('/users/me/invitations', (call) => {
    const { user } = signedIn(services, call);
    // Invitations are filed by outlet, and the invitee may have them from several, so all of them
    // are searched.
    const mine = store.all('store_invitations').filter((row) => row.invitee_user_id === user.id);
    return { invitations: withStatus(mine, call.query.get('status')).map(asInviteeSees) };
  });

  routes.post('/stores/invitations/:invitationId/accept', (call) => {
    const { user } = signedIn(services, call);
    // Read without `mine`, which would refuse an accepted invitation and with it a repeated
    // request. The repeat is answered with the existing member as long as that membership has not
    // ended, and writes nothing.
    const known = store.get('store_invitations', String(call.params.invitationId));
    const earlier = store.ofOutlet('store_members', String(known?.store_id)).find((row) => row.user_id === user.id);
    // Sent again after a lost answer.
    if (known?.invitee_user_id === user.id && known.status === 'accepted' && earlier && !accessEnd(earlier))
      return {
        member: earlier,
        store: { id: known.store_id, name: store.get('stores', String(known.store_id))?.name },
      };
    const invitation = mine(call);
    const storeId = String(invitation.store_id);
    if (earlier) refuseEarlierMember(earlier);
    // There are three cases. Whoever has a passcode can keep it by `useDefaultPasscode`, or must
    // enter the one they have. Whoever has none must send six digits, which become their passcode
    // in the change below.
    const hasPasscode = store.get('user_passcodes', user.id) !== undefined;
    if (call.body.useDefaultPasscode === true) {
      if (!hasPasscode) throw badRequest('You have no passcode yet. Choose one.', { code: 'PASSCODE_REQUIRED' });
    } else if (hasPasscode) {
      checkPasscode(services, user, sixDigits(call.body, 'passcode'));
    }
    // Passcode, accepted status and membership belong to one change, as a status without its
    // member would leave the person outside with an invitation that can no longer be used.
    const member = store.change({ userId: user.id }, (write) => {
      if (!hasPasscode) setPasscode(write, services, user.id, sixDigits(call.body, 'passcode'), user.id);
      write.put('store_invitations', { id: invitation.id, status: 'accepted' });
      const by = String(invitation.inviter_user_id);
      const role = String(invitation.role);
      const joined = joinWithAccount(write, store, { storeId, userId: user.id, role, invitedBy: by });
      // Only an agent gets a van, and only if the invitation asked for one. It comes after joining
      // because it needs the new member.
      if (role === 'agent' && invitation.field_stock) giveInvitedVan(write, store, joined, invitation.field_stock);
      return joined;
    });
    return { member, store: { id: storeId, name: store.get('stores', storeId)?.name } };
  });

  routes.post('/stores/invitations/:invitationId/decline', (call) => {
    settle(mine(call), 'declined');
    return { ok: true };
  });

  // Gives the caller's own invitation if it is still open. Somebody else's is reported as not
  // found, just like an unknown id, while a lapsed or settled one is a conflict that names its
  // status.
  function mine(call: Call): Row {
    const { user } = signedIn(services, call);
    const invitation = store.get('store_invitations', String(call.params.invitationId));
    if (invitation?.invitee_user_id !== user.id) throw notFound('There is no such invitation.');
    if (statusOf(invitation) !== 'pending') throw conflict(`This invitation is ${statusOf(invitation)}.`);
    return invitation;
  }

  // Does not look at the present status: its callers have to check first whether the step is
  // allowed.
  function settle(invitation: Row, status: string): void {
    store.change({}, (write) => write.put('store_invitations', { id: invitation.id, status }));
  }

  // Picks its fields one by one, where the outlet's list passes on the whole row. The invitee thus
  // sees the inviter's names but not their user id, nor the wish for a van. If the inviter's
  // account is not found, that part is left undefined.
  function asInviteeSees(invitation: Row) {
    const inviter = store.get('users', String(invitation.inviter_user_id));
    return {
      id: invitation.id,
      store: { id: invitation.store_id, name: store.get('stores', String(invitation.store_id))?.name },
      inviter: inviter && { firstName: inviter.first_name, lastName: inviter.last_name, username: inviter.username },
      role: invitation.role,
      status: statusOf(invitation),
      expiresAt: invitation.expires_at,
    };
  }
}
