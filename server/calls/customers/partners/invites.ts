/*
 * Lets staff create, list and switch off invitation links, and decide the requests that came in
 * through them. Invitations and requests are rows of an outlet, and inviteOf and requestOf turn
 * them into answers, with names and status looked up at the time of reading. A request starts as
 * pending and is decided once. Approving it goes through joinByInvite and marks the request in the
 * same change.
 */
import { randomBytes, randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { atNamedOutlet, ownRow, type Right } from '../../../auth/access';
import {
  customerWithPhone,
  INVITES,
  inviteStatus,
  JOIN_REQUESTS,
  joinByInvite,
  waitingOf,
} from '../../../books/customers/partner-invites';
import { membershipsOf, personOfCustomer } from '../../../books/customers/partners';
import { personOf } from '../../../books/person';
import type { Row } from '../../../data/rows';
import { conflict } from '../../../http/errors';
import { optionalCents, optionalFlag, optionalName } from '../../../http/input';
import { joinPageUrl } from '../../../http/join-page';
import type { Call, Router } from '../../../http/router';
import type { Services } from '../../../services';

const MAY_INVITE: Right = ['partners:create', 'partners:update'];
const DAY = 86_400_000;
/** Requests that were decided are shown so long. */
const RECENT = 30;

/**
 * Compares the times as text, which gives the right order as long as they share one sortable
 * format, such as that of toISOString.
 */
const newestFirst = (a: Row, b: Row) => (String(a.created_at) < String(b.created_at) ? 1 : -1);

/** Links by which people join a partner, and the requests of those who wait to be let in. */
export function partnerInviteCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  const path = '/stores/:storeId/partners';

  // The partner may be missing, so callers read its name with a fallback.
  const partnerOf = (row: Row) => store.get('partners', String(row.partner_id));

  // Status and the number of waiting requests are computed on each read, so an invitation turns
  // expired without anything being written. The address contains the token, which is all that
  // somebody needs to open the invitation.
  const inviteOf = (invite: Row, request: IncomingMessage) => ({
    id: invite.id,
    partner_id: invite.partner_id,
    partner_name: partnerOf(invite)?.name ?? '',
    label: invite.label ?? null,
    requires_approval: Boolean(invite.requires_approval),
    expires_at: invite.expires_at ?? null,
    max_uses: invite.max_uses ?? null,
    use_count: Number(invite.use_count ?? 0),
    pending_requests: waitingOf(store, invite).length,
    status: inviteStatus(invite, now()),
    url: joinPageUrl(request, String(invite.token)),
  });

  routes.get(`${path}/invites`, (call) => {
    const { outlet } = atNamedOutlet(services, call, 'partners:read');
    // Copied before sorting, because sort works in place and would otherwise reorder the store's
    // own list.
    const invites = [...store.ofOutlet(INVITES, outlet.id)].sort(newestFirst);
    return { data: { invites: invites.map((row) => inviteOf(row, call.request)) } };
  });

  routes.post(`${path}/invites`, (call) => {
    const { outlet, user } = atNamedOutlet(services, call, MAY_INVITE);
    const { body } = call;
    const partner = ownRow(store, outlet, 'partners', body.partner_id, 'partner');
    // Only an explicit false counts as archived; a partner without the field can be invited to.
    if (partner.is_active === false) throw conflict(`${partner.name} is archived.`, { code: 'PARTNER_ARCHIVED' });
    // Without a number of days the invitation never expires. With 7, it ends 7 × 86,400,000 =
    // 604,800,000 ms from now, to the millisecond and not at the end of a day.
    const days = optionalCents(body, 'expires_in_days', { min: 1, max: 365 });
    // The token is made of 12 random bytes, written as 16 characters that fit into a URL
    // unescaped. It is separate from the id, which the staff routes use.
    const invite = {
      id: randomUUID(),
      store_id: outlet.id,
      partner_id: partner.id,
      token: randomBytes(12).toString('base64url'),
      label: optionalName(body, 'label') ?? null,
      requires_approval: optionalFlag(body, 'requires_approval') ?? false,
      expires_at: days ? new Date(now().getTime() + days * DAY).toISOString() : null,
      max_uses: optionalCents(body, 'max_uses', { min: 1, max: 100_000 }) ?? null,
      use_count: 0,
      created_by: user.id,
    };
    const made = store.change({ userId: user.id }, (write) => write.put(INVITES, invite));
    return { data: inviteOf(made, call.request) };
  });

  routes.post(`${path}/invites/:inviteId/disable`, (call) => {
    const { outlet, user } = atNamedOutlet(services, call, MAY_INVITE);
    const invite = ownRow(store, outlet, INVITES, call.params.inviteId, 'invitation');
    // Switching off twice keeps the first time.
    const disabled_at = invite.disabled_at ?? now().toISOString();
    const off = store.change({ userId: user.id }, (write) => write.put(INVITES, { id: invite.id, disabled_at }));
    return { data: inviteOf(off, call.request) };
  });

  function requestOf(request: Row) {
    // The customer is looked up by phone at the time of reading, so staff see whether the number
    // already belongs to somebody they know, even if that customer was added after the request.
    const customer = customerWithPhone(store, String(request.store_id), request.phone);
    const outlet = store.get('stores', String(request.store_id));
    // Without a known customer there is nobody whose memberships could be looked up, so the list
    // is empty.
    const others = customer && outlet ? membershipsOf(store, personOfCustomer(customer, outlet.merchant_id)) : [];
    return {
      id: request.id,
      partner_id: request.partner_id,
      partner_name: partnerOf(request)?.name ?? '',
      invite_label: store.get(INVITES, String(request.invite_id))?.label ?? null,
      name: request.name,
      phone: request.phone,
      customer_name: customer?.name ?? null,
      other_partners: others.filter((row) => row.partner_id !== request.partner_id).map((row) => partnerOf(row)?.name),
      status: request.status,
      created_at: request.created_at,
      decided_at: request.decided_at ?? null,
      decided_by_name: request.decided_by ? personOf(store, request.decided_by).displayName : null,
    };
  }

  routes.get(`${path}/join-requests`, (call) => {
    const { outlet } = atNamedOutlet(services, call, 'partners:read');
    // Those who wait come first with the oldest on top, then the decided ones with the newest on
    // top. Requests from 9:00 and 10:00 that still wait are shown in that order, before all
    // decided ones. Only the decided are cut to 30, so nobody who waits drops out of sight.
    const all = [...store.ofOutlet(JOIN_REQUESTS, outlet.id)].sort(newestFirst);
    const waiting = all.filter(({ status }) => status === 'pending');
    const decided = all.filter(({ status }) => status !== 'pending').slice(0, RECENT);
    return { data: { requests: [...waiting.reverse(), ...decided].map(requestOf) } };
  });

  // Builds the handler for one of the two decisions, so that both follow the same checks.
  const decide = (status: 'approved' | 'rejected') => (call: Call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'partners:update');
    const request = ownRow(store, outlet, JOIN_REQUESTS, call.params.requestId, 'request');
    // Deciding the same way again returns the request as it stands. This must come before the next
    // check, which would refuse it as decided.
    if (request.status === status) return { data: requestOf(request) };
    if (request.status !== 'pending') {
      throw conflict(`This request was ${request.status} already.`, { code: 'REQUEST_DECIDED' });
    }
    const invite = ownRow(store, outlet, INVITES, request.invite_id, 'invitation');
    const partner = ownRow(store, outlet, 'partners', request.partner_id, 'partner');
    // Joining and marking the request belong to one change, so that no request is marked approved
    // apart from the membership it stands for. Rejecting only marks it.
    const decided = store.change({ userId: user.id }, (write) => {
      const person = { name: String(request.name), phone: String(request.phone) };
      if (status === 'approved') joinByInvite(write, store, { invite, partner, outlet }, person);
      return write.put(JOIN_REQUESTS, {
        id: request.id,
        status,
        decided_by: user.id,
        decided_at: now().toISOString(),
      });
    });
    return { data: requestOf(decided) };
  };
  routes.post(`${path}/join-requests/:requestId/approve`, decide('approved'));
  routes.post(`${path}/join-requests/:requestId/reject`, decide('rejected'));
}
