/*
 * Lists, adds and removes the members of a partner. A member row points to a customer, to a
 * customer profile or to both, and recordOf draws the shown name from whichever exists. Adding
 * resolves the body to a person first, then weighs that person's other memberships, and only then
 * ends the old ones and adds the new one in a single change. Removing marks the row with
 * deleted_at.
 */
import { atNamedOutlet, findOwnRow, ownRow } from '../../../auth/access';
import { addMember, membershipsOf, membersOf, type Person, personOfCustomer } from '../../../books/customers/partners';
import type { Row } from '../../../data/rows';
import { badRequest, conflict, notFound } from '../../../http/errors';
import { optionalFlag, optionalText } from '../../../http/input';
import { byName } from '../../../http/query';
import type { Call, Router } from '../../../http/router';
import type { Services } from '../../../services';
import { atPartner } from './records';

export function partnerMemberCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  const path = '/stores/:storeId/partners/:partnerId/members';

  // The customer's name wins over the profile's. The phone comes from the customer alone, so a
  // member known only by profile shows none.
  function recordOf(member: Row) {
    const customer = member.customer_id ? store.get('customers', String(member.customer_id)) : undefined;
    const profile = member.profile_id ? store.get('customer_profiles', String(member.profile_id)) : undefined;
    return {
      id: member.id,
      customer_id: member.customer_id ?? null,
      profile_id: member.profile_id ?? null,
      name: customer?.name ?? profile?.display_name ?? 'Unnamed customer',
      phone: customer?.phone ?? null,
    };
  }

  function personIn({ body }: Call, outlet: Parameters<typeof findOwnRow>[1]): Person {
    const [customerId, profileId] = [optionalText(body, 'customer_id'), optionalText(body, 'profile_id')];
    // When both ids are sent, the customer decides and the profile id is not looked at.
    if (customerId) {
      const customer = findOwnRow(store, outlet, 'customers', customerId);
      // A deleted customer is treated like one that was never received.
      if (customer && !customer.deleted_at) return personOfCustomer(customer, outlet.merchant_id);
      throw notFound('This customer hasn’t reached the server yet. Sync, then try again.');
    }
    if (!profileId) throw badRequest('Choose a customer.', { errors: { customer_id: 'required' } });
    const profile = ownRow(store, outlet, 'customer_profiles', profileId, 'customer');
    return { merchant_id: outlet.merchant_id, customer_id: null, profile_id: String(profile.id) };
  }

  routes.get(path, (call) => {
    const { partner } = atPartner(services, call, 'partners:read');
    return { data: { members: membersOf(store, partner.id).map(recordOf).sort(byName) } };
  });

  routes.post(path, (call) => {
    const { outlet, partner, user } = atPartner(services, call, 'partners:update');
    const person = personIn(call, outlet);
    const { body } = call;
    const moves = optionalFlag(body, 'move') ?? false;
    const from = optionalText(body, 'move_from_partner_id');
    const others = membershipsOf(store, person).filter((row) => row.partner_id !== partner.id);
    // Moving without naming a partner ends all other memberships; with move_from_partner_id it
    // ends only that one. Without move nothing ends.
    const leaving = moves ? others.filter((row) => !from || row.partner_id === from) : [];
    // One membership elsewhere that would remain. For somebody in A and B who moves from A to C,
    // leaving holds A and this is B.
    const left = others.find((row) => !leaving.includes(row));
    // All memberships minus those elsewhere: in A and C while adding to C, that is 2 against 1, so
    // the person is in already.
    const isMember = membershipsOf(store, person).length > others.length;
    // A second membership must be confirmed with keep_both. Somebody who is a member here already
    // is let through, so that repeating the request raises no question.
    if (left && !isMember && !optionalFlag(body, 'keep_both')) {
      const current = store.get('partners', String(left.partner_id));
      throw conflict(`This customer belongs to ${current?.name} already.`, {
        code: 'PARTNER_MEMBERSHIP_EXISTS',
        current_partner_id: String(left.partner_id),
        current_partner_name: String(current?.name),
      });
    }
    const { member, created } = store.change({ userId: user.id }, (write) => {
      // Old memberships end before the new one is added, within the same change, so a move is not
      // left half done between two changes.
      for (const { id } of leaving) write.put('partner_members', { id, deleted_at: now().toISOString() });
      return addMember(write, store, partner, person);
    });
    return { data: { created, member: recordOf(member) } };
  });

  routes.delete(`${path}/:memberId`, (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'partners:update');
    const member = findOwnRow(store, outlet, 'partner_members', call.params.memberId);
    // A member of another partner is not removed through this path. That case, like an unknown or
    // already removed member, gets an empty success.
    if (!member || member.deleted_at || member.partner_id !== call.params.partnerId) return {};
    const deleted_at = now().toISOString();
    store.change({ userId: user.id }, (write) => write.put('partner_members', { id: member.id, deleted_at }));
    return {};
  });
}
