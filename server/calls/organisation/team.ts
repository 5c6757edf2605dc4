/*
 * Shows who works for an organisation, adds people to it, and lets its owner choose
 * administrators. A person can belong in two ways: through an active membership at one of its
 * outlets, which `worksFor` looks for, or through a membership of the organisation itself, which
 * `hiredBy` looks up. The calls check both, since somebody hired may have no outlet yet. Writes go
 * through a single store change each, made under the caller's id.
 */
import { atMerchant, outletsAllowing, roleInMerchant } from '../../auth/access';
import { setPasscode } from '../../auth/credentials';
import { hire, hiredBy, isStrangerTo, setAdmin } from '../../auth/organisation-members';
import { samePhone } from '../../auth/phone';
import { isOrgAdmin } from '../../auth/roles';
import { personOf } from '../../books/person';
import type { MemberRow, Row, StoreRow, UserRow } from '../../data/rows';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import { type Input, optionalFlag, optionalText, requiredText, sixDigits } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';
import { newUser } from '../team/staff';

/** Everybody who works for the organisation, also who has no outlet yet. */
export function teamCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  // The role at the outlet and the administrator's role are separate: `role` is the member's own,
  // and `orgRoleKey` is set only for an administrator.
  const memberOf = (member: MemberRow) => ({
    ...personOf(store, member.user_id),
    email: store.get('users', member.user_id)?.email ?? null,
    memberId: member.id,
    storeId: member.store_id,
    role: member.role,
    orgRoleKey: isOrgAdmin(member) ? 'admin' : null,
    status: member.status,
    packs: member.packs ?? [],
  });

  function invitationsTo(outlet: StoreRow) {
    // An invitation is still open at the very moment it expires. One without a readable expiry
    // date compares as false and is not shown.
    const isOpen = (row: Row) =>
      row.status === 'pending' && Date.parse(String(row.expires_at)) >= now().getTime() && !row.deleted_at;
    return store
      .ofOutlet('store_invitations', outlet.id)
      .filter(isOpen)
      .map((row) => ({ ...row, invitee: personOf(store, row.invitee_user_id) }));
  }

  /** Who belongs to the organisation and to none of its outlets. */
  function unassignedOf(merchantId: string) {
    const outlets = new Set(store.all('stores').flatMap((row) => (row.merchant_id === merchantId ? row.id : [])));
    // Only active memberships count as a place. Somebody whose last one here was ended shows up as
    // unassigned again, as long as the organisation's own membership is active.
    const placed = new Set(
      store.all('store_members').flatMap((row) => (outlets.has(row.store_id) && row.is_active ? row.user_id : [])),
    );
    return store
      .all('merchant_members')
      .filter((row) => row.merchant_id === merchantId && row.is_active && !placed.has(String(row.user_id)))
      .map((row) => ({ ...personOf(store, row.user_id), merchantMemberId: row.id, roleKey: row.role_key }));
  }

  routes.get('/merchants/:merchantId/team', (call) => {
    const { outlet: home, user } = atMerchant(services, call, 'staff:read');
    // Members are listed only for outlets where the caller may read staff, while `unassigned`
    // below covers the whole organisation.
    const outlets = outletsAllowing(store, user.id, home.merchant_id, 'staff:read');
    return {
      outlets: outlets.map((outlet) => ({
        id: outlet.id,
        name: outlet.name,
        storeCode: outlet.store_code ?? null,
        members: store
          .ofOutlet('store_members', outlet.id)
          .filter((member) => member.status !== 'revoked')
          .map(memberOf),
        pendingInvitations: invitationsTo(outlet),
      })),
      unassigned: unassignedOf(home.merchant_id),
    };
  });

  routes.post('/merchants/:merchantId/team', (call) => {
    const { outlet: home, user: by } = atMerchant(services, call, 'staff:create');
    const { body } = call;
    const merchantId = home.merchant_id;
    const userId = optionalText(body, 'userId');
    // Without a user id the phone number is required, and it is first used to look for an existing
    // account, so that nobody gets a second one.
    const phone = userId ? undefined : requiredText(body, 'phone');
    const known = userId
      ? store.get('users', userId)
      : store.all('users').find((row) => phone && samePhone(row.phone, phone));
    if (userId && !known) throw notFound('There is no such account.');
    // Has to come before the check for somebody hired: a person with an outlet is a conflict, one
    // still waiting for an outlet gets the earlier answer again.
    if (known && worksFor(merchantId, known)) {
      throw conflict('This person works for the organisation already.', { code: 'ALREADY_MEMBER' });
    }
    // Hired already, and still waiting for a shop: the first answer got lost.
    const hired = known && hiredBy(store, merchantId, known.id);
    if (hired)
      return { member: { ...personOf(store, hired.user_id), merchantMemberId: hired.id, roleKey: hired.role_key } };
    // Account, passcode and membership are made in one change, so that they belong together.
    const member = store.change({ userId: by.id }, (write) => {
      // For an existing account the names in the request are not read, and the next line leaves
      // its passcode alone. Both are needed only for a new one.
      const user = known ?? write.put('users', readPerson(body, phone, home.country_code));
      if (!known) setPasscode(write, services, user.id, sixDigits(body, 'passcode'), by.id);
      return hire(write, { merchantId, userId: user.id, by: by.id }, !known);
    });
    return { member: { ...personOf(store, member.user_id), merchantMemberId: member.id, roleKey: member.role_key } };
  });

  routes.put('/merchants/:merchantId/admins/:userId', (call) => {
    const { outlet: home, user: by } = atMerchant(services, call, 'staff:update');
    const merchantId = home.merchant_id;
    const isAdmin = optionalFlag(call.body, 'is_admin');
    if (isAdmin === undefined) throw badRequest('Say whether this person is an administrator.');
    // The right to update staff is not enough here: the caller's role in this organisation has to
    // be owner.
    if (roleInMerchant(store, by.id, merchantId) !== 'owner') {
      throw forbidden('Only the owner can choose administrators.', { permission: 'staff:update' });
    }
    const person = store.get('users', String(call.params.userId));
    if (!person || !(worksFor(merchantId, person) || hiredBy(store, merchantId, person.id))) {
      throw notFound('This person does not work for the organisation.');
    }
    // Asked before the roles are compared, so an account that counts as a stranger is refused even
    // if the request would change nothing.
    if (isStrangerTo(store, merchantId, person.id))
      throw conflict('This person has an account of their own. They first accept an invitation to an outlet.');
    const role = roleInMerchant(store, person.id, merchantId);
    if (role === 'owner') throw conflict('The owner may do everything already.');
    // Writes only if the wish differs from the present role. Naming an administrator twice
    // therefore gives the same answer with a single write.
    if (isAdmin !== (role === 'admin')) {
      store.change({ userId: by.id }, (write) =>
        setAdmin(write, store, { merchantId, userId: person.id, by: by.id }, isAdmin),
      );
    }
    return { userId: person.id, orgRoleKey: isAdmin ? 'admin' : null };
  });

  // Declared below the calls that use it, which works because they run only after `teamCalls` has
  // finished. Without a country at the caller's outlet the new account gets GH.
  const readPerson = (body: Input, phone: string | undefined, country: unknown) =>
    newUser(now(), phone, undefined, {
      first_name: requiredText(body, 'firstName'),
      last_name: requiredText(body, 'lastName'),
      country_code: String(country ?? 'GH'),
    });

  // True only for an active membership at an outlet of this organisation. Somebody hired without
  // an outlet gives false, which is why callers ask `hiredBy` as well.
  const worksFor = (merchantId: string, user: UserRow) =>
    store
      .all('store_members')
      .some(
        (row) =>
          row.user_id === user.id && row.is_active && store.get('stores', row.store_id)?.merchant_id === merchantId,
      );
}
