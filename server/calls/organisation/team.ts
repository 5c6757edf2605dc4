import { atMerchant, outletsAllowing } from '../../auth/access';
import { setPasscode } from '../../auth/credentials';
import { hire, hiredBy } from '../../auth/organisation-members';
import { samePhone } from '../../auth/phone';
import { isOrgAdmin } from '../../auth/roles';
import type { MemberRow, Row, StoreRow, UserRow } from '../../data/rows';
import { conflict, notFound } from '../../http/errors';
import { optionalText, requiredText, sixDigits } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';
import { newUser } from '../staff';

/** Everybody who works for the organisation, also who has no outlet yet. */
export function teamCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  const personOf = (userId: unknown) => {
    const user = store.get('users', String(userId));
    const name = [user?.first_name, user?.last_name].filter(Boolean).join(' ').trim();
    return {
      userId,
      username: user?.username ?? null,
      displayName: name || user?.username || 'Staff Member',
      phone: user?.phone ?? null,
      email: user?.email ?? null,
    };
  };

  const memberOf = (member: MemberRow) => ({
    ...personOf(member.user_id),
    memberId: member.id,
    storeId: member.store_id,
    role: member.role,
    orgRoleKey: isOrgAdmin(member) ? 'admin' : null,
    status: member.status,
  });

  function invitationsTo(outlet: StoreRow) {
    const isOpen = (row: Row) =>
      row.status === 'pending' && Date.parse(String(row.expires_at)) >= now().getTime() && !row.deleted_at;
    return store
      .ofOutlet('store_invitations', outlet.id)
      .filter(isOpen)
      .map((row) => ({ ...row, invitee: personOf(row.invitee_user_id) }));
  }

  /** Who belongs to the organisation and to none of its outlets. */
  function unassignedOf(merchantId: string) {
    const outlets = new Set(store.all('stores').flatMap((row) => (row.merchant_id === merchantId ? row.id : [])));
    const placed = new Set(
      store.all('store_members').flatMap((row) => (outlets.has(row.store_id) && row.is_active ? row.user_id : [])),
    );
    return store
      .all('merchant_members')
      .filter((row) => row.merchant_id === merchantId && row.is_active && !placed.has(String(row.user_id)))
      .map((row) => ({ ...personOf(row.user_id), merchantMemberId: row.id, roleKey: row.role_key }));
  }

  routes.get('/merchants/:merchantId/team', (call) => {
    const { store: home, user } = atMerchant(services, call, 'staff:read');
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
    const { store: home, user: by } = atMerchant(services, call, 'staff:create');
    const { body } = call;
    const merchantId = home.merchant_id;
    const userId = optionalText(body, 'userId');
    const phone = userId ? undefined : requiredText(body, 'phone');
    const known = userId
      ? store.get('users', userId)
      : store.all('users').find((row) => phone && samePhone(row.phone, phone));
    if (userId && !known) throw notFound('There is no such account.');
    if (known && worksFor(merchantId, known)) {
      throw conflict('This person works for the organisation already.', { code: 'ALREADY_MEMBER' });
    }
    // Hired already, and still waiting for a shop: the first answer got lost.
    const hired = known && hiredBy(store, merchantId, known.id);
    if (hired) return { member: { ...personOf(hired.user_id), merchantMemberId: hired.id, roleKey: hired.role_key } };
    const member = store.change({ userId: by.id }, (write) => {
      const user = known ?? write.put('users', readPerson(body, phone));
      if (!known) setPasscode(write, services, user.id, sixDigits(body, 'passcode'), by.id);
      return hire(write, { merchantId, userId: user.id, by: by.id }, !known);
    });
    return { member: { ...personOf(member.user_id), merchantMemberId: member.id, roleKey: member.role_key } };
  });

  const readPerson = (body: Parameters<typeof requiredText>[0], phone: string | undefined) =>
    newUser(now(), phone, undefined, {
      first_name: requiredText(body, 'firstName'),
      last_name: requiredText(body, 'lastName'),
    });

  const worksFor = (merchantId: string, user: UserRow) =>
    store
      .all('store_members')
      .some(
        (row) =>
          row.user_id === user.id && row.is_active && store.get('stores', row.store_id)?.merchant_id === merchantId,
      );
}
