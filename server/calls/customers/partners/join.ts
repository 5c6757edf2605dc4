/*
 * Serves the public side of an invitation: show it, text a code to a phone, and join with that
 * code. Each route starts with openInvite, which finds the invitation by its token and yields the
 * outlet and partner that the rest works with. The code is sent and confirmed under the same
 * purpose and the same form of the number, so both routes must use phoneIn. Joining ends in a
 * membership or, where approval is needed, in a pending request.
 */
import { randomUUID } from 'node:crypto';
import { formatPhoneForStorage } from '../../../../src/lib/customers/phone';
import { requiredPhone, samePhone } from '../../../auth/phone';
import {
  customerWithPhone,
  hasPlaceLeft,
  INVITES,
  inviteStatus,
  JOIN_REQUESTS,
  joinByInvite,
  waitingOf,
} from '../../../books/customers/partner-invites';
import { isOn, membershipsOf, personOfCustomer } from '../../../books/customers/partners';
import type { Row } from '../../../data/rows';
import { conflict, notFound } from '../../../http/errors';
import { type Input, requiredName, requiredText } from '../../../http/input';
import type { Call, Router } from '../../../http/router';
import type { Services } from '../../../services';

/**
 * The keys are the statuses that inviteStatus gives for an invitation that is not active, so a new
 * status needs its text here.
 */
const CLOSED = {
  disabled: 'This invitation was switched off.',
  expired: 'This invitation has expired.',
  used_up: 'This invitation has been used up.',
};

/** One number for the text and for whoever joins, however it is typed. */
const phoneIn = ({ country_code }: Row, input: Input) =>
  formatPhoneForStorage(requiredPhone(input, 'phone'), String(country_code ?? ''));

/** What the page behind an invitation link asks. Nobody here is signed in: a text to their phone says who they are. */
export function partnerJoinCalls(routes: Router, services: Services): void {
  const { store, codes, now } = services;
  const path = '/marketplace/partner-invites/:token';

  function openInvite({ params }: Call) {
    const invite = store.having(INVITES, 'token', params.token ?? '')[0];
    const outlet = invite && store.get('stores', String(invite.store_id));
    const partner = invite && store.get('partners', String(invite.partner_id));
    // An unknown token, a missing outlet and a partner that is off get the same answer, which
    // doesn't tell them apart.
    if (!invite || !outlet || !isOn(partner)) throw notFound('There is no such invitation.');
    // Without a sign-in the merchant is known only from the invitation, so this has to follow the
    // lookup by token.
    store.confineTo(outlet.merchant_id);
    const status = inviteStatus(invite, now());
    // Lets used_up through on purpose of the join route: whoever took the last place must still be
    // able to learn that they are in. The routes ask hasPlaceLeft themselves.
    if (status !== 'active' && status !== 'used_up') throw conflict(CLOSED[status], { code: 'INVITE_CLOSED' });
    return { invite, outlet, partner };
  }

  const aboutOf = ({ invite, outlet, partner }: ReturnType<typeof openInvite>) => ({
    partner_name: partner.name,
    store_name: outlet.name,
    requires_approval: Boolean(invite.requires_approval),
  });

  const full = () => conflict(CLOSED.used_up, { code: 'INVITE_CLOSED' });

  routes.get(path, (call) => {
    const open = openInvite(call);
    if (!hasPlaceLeft(store, open.invite)) throw full();
    return aboutOf(open);
  });

  routes.post(`${path}/code`, (call) => {
    codes.send('partner-invite', phoneIn(openInvite(call).outlet, call.body));
    return {};
  });

  // The answer may be lost, so whoever comes again is told how they stand, and takes no second place.
  routes.post(`${path}/join`, (call) => {
    const open = openInvite(call);
    const { invite, outlet, partner } = open;
    const name = requiredName(call.body, 'name');
    const phone = phoneIn(outlet, call.body);
    // Comes before any lookup by phone, so that only the holder of the number learns whether it is
    // a member or waiting.
    codes.confirm('partner-invite', phone, requiredText(call.body, 'code'), { servesAgain: true });
    const customer = customerWithPhone(store, outlet.id, phone);
    const memberships = customer ? membershipsOf(store, personOfCustomer(customer, outlet.merchant_id)) : [];
    // Membership and waiting are checked before the places. With a limit of 5, the fifth person
    // who sends the request again hears “joined” and not that the invitation is used up.
    if (memberships.some((row) => row.partner_id === partner.id)) return { ...aboutOf(open), status: 'joined' };
    if (waitingOf(store, invite).some((row) => samePhone(row.phone, phone))) {
      return { ...aboutOf(open), status: 'waiting' };
    }
    if (!hasPlaceLeft(store, invite)) throw full();
    if (!invite.requires_approval) {
      store.change({}, (write) => joinByInvite(write, store, open, { name, phone }));
      return { ...aboutOf(open), status: 'joined' };
    }
    // Nobody is a member yet: the request keeps name and phone, from which the person is joined
    // once staff approve.
    const request = { id: randomUUID(), store_id: outlet.id, invite_id: invite.id, partner_id: partner.id };
    store.change({}, (write) => write.put(JOIN_REQUESTS, { ...request, name, phone, status: 'pending' }));
    return { ...aboutOf(open), status: 'waiting' };
  });
}
