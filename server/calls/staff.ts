/*
 * Registers the calls that list an outlet's team, take people on, suspend, revoke and restore
 * them, and change their jobs and passcodes. A call about another member goes through onMember,
 * which settles both the caller's right and the target before the handler does its own checks and
 * writes. Changes of status end in setStatus and changes of job in changeJob; both refuse the
 * owner, since onMember lets an owner through to their own row. Joining runs through addPerson,
 * which takes either an account with the same phone or a new one from newUser. Writes are made
 * under the id of the person who acts.
 */
import { randomUUID } from 'node:crypto';
import { type AtOutlet, asMember, atNamedOutlet, atOutlet, signedIn } from '../auth/access';
import { checkPasscode, setPasscode } from '../auth/credentials';
import { isStrangerTo, passcodeFor } from '../auth/passcode-sharing';
import { samePhone } from '../auth/phone';
import { grantOf, isOrgAdmin, JOB_KEYS } from '../auth/roles';
import { endOtherSessions } from '../auth/sessions';
import { joinTeam } from '../books/outlets';
import { assignVan, refuseLoadedVan, vanOf } from '../books/vans';
import type { MemberRow, MemberStatus, Row, UserRow } from '../data/rows';
import type { Writer } from '../data/store';
import { badRequest, forbidden, notFound } from '../http/errors';
import { type Input, optionalText, requiredText, sixDigits } from '../http/input';
import type { Call, Router } from '../http/router';
import type { Services } from '../services';
import { refuseEarlierMember } from './outlets';

/** An outlet's team: who works there, in which job, and with which passcode. */
export function staffCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  // Listing and joining answer in this one shape. What of the passcode the caller gets is decided
  // by passcodeFor, not here.
  const entryOf = (member: MemberRow) => ({
    member: { ...member, user: store.get('users', member.user_id) },
    passcode: passcodeFor(store, member),
  });

  /** The outlet of the call and the member it is about, once the caller may do this to them. */
  function onMember(call: Call, permission: string): AtOutlet & { target: MemberRow } {
    const at = allowed(call, permission);
    const target = store.get('store_members', String(call.params.memberId));
    // The member id comes from the path, so its outlet is compared too. A member of another outlet
    // gives the same answer as an id that doesn't exist.
    if (!target || target.store_id !== at.store.id) throw notFound('There is no such team member.');
    // Owners and managers may act on their own row, which lets them change their own passcode
    // here. Status and job of an owner are still refused later, by refuseOwner.
    const isSelf = target.user_id === at.user.id;
    if (target.role === 'owner' && !isSelf) throw forbidden('Nobody can change the owner.', { permission });
    // One manager can't act on another. An org admin counts as head here, just as the owner does.
    if (target.role === 'manager' && !isSelf && !isHead(at.member)) {
      throw forbidden('Only the owner can change a manager.', { permission });
    }
    return { ...at, target };
  }

  const allowed = (call: Call, permission: string) => atNamedOutlet(services, call, permission);

  routes.get('/stores/:storeId/staff', (call) => {
    const { store: outlet } = atOutlet(services, call, String(call.params.storeId));
    // Any value other than the exact text "true" leaves suspended members out. Revoked ones aren't
    // listed either way.
    const withSuspended = call.query.get('include_suspended') === 'true';
    const members = store
      .ofOutlet('store_members', outlet.id)
      .filter((member) => member.status === 'active' || (withSuspended && member.status === 'suspended'));
    return { members: members.map(entryOf) };
  });

  routes.get('/stores/:storeId/staff/me/permissions', (call) =>
    grantOf(asMember(services, call, String(call.params.storeId)).member),
  );

  // The row is found by user id whatever its status, so a suspended or revoked person can still
  // learn their state and its date here. An unknown outlet answers the same as one without a row
  // for them.
  routes.get('/stores/:storeId/staff/me/status', (call) => {
    const { user } = signedIn(services, call);
    const outlet = store.get('stores', String(call.params.storeId));
    const member = outlet && store.ofOutlet('store_members', outlet.id).find((row) => row.user_id === user.id);
    if (!member) throw forbidden('You are not on the team of this outlet.', { reason: 'not_member' });
    return {
      status: member.status,
      storeName: outlet?.name,
      suspendedAt: member.suspended_at ?? null,
      revokedAt: member.revoked_at ?? null,
    };
  });

  routes.post('/stores/:storeId/staff', (call) => {
    const { store: outlet, user, member } = allowed(call, 'staff:create');
    // The first word is the first name and the rest the last name: "Ama Serwaa Mensah" gives "Ama"
    // and "Serwaa Mensah". A single word leaves the last name null.
    const [firstName, ...rest] = requiredText(call.body, 'displayName').split(/\s+/);
    // jobFrom runs while the arguments are worked out, so a job that the caller may not give fails
    // before an account is made.
    const { added } = addPerson(call.body, outlet.id, user, jobFrom(call.body, member), {
      first_name: firstName ?? null,
      last_name: rest.join(' ') || null,
    });
    return entryOf(added);
  });

  routes.post('/stores/:storeId/staff/create-member', (call) => {
    const { store: outlet, user, member } = allowed(call, 'staff:create');
    const { added, isKnown } = addPerson(call.body, outlet.id, user, jobFrom(call.body, member), {
      first_name: requiredText(call.body, 'firstName'),
      last_name: requiredText(call.body, 'lastName'),
    });
    // Tells the caller that an existing account was used, in which case the names and passcode
    // they typed were not stored.
    return { ...entryOf(added), reusedExistingUser: isKnown };
  });

  // Finds or makes the account, then puts it on the team. The lookups come before store.change,
  // and the account, its passcode and the membership are written inside one change.
  function addPerson(body: Input, storeId: string, by: UserRow, role: string, name: Row) {
    const phone = optionalText(body, 'phone');
    const passcode = sixDigits(body, 'passcode');
    // Without a phone there is nothing to match on, so a new account is made.
    const known = phone ? store.all('users').find((row) => samePhone(row.phone, phone)) : undefined;
    // A row of any status counts as earlier, also a suspended or revoked one. Bringing such a
    // person back is the job of the unsuspend and restore calls, which keep the same row.
    const earlier = known && store.ofOutlet('store_members', storeId).find((row) => row.user_id === known.id);
    if (earlier) refuseEarlierMember(earlier);
    const added = store.change({ userId: by.id }, (write) => {
      const user = known ?? write.put('users', newUser(now(), phone, optionalText(body, 'username'), name));
      // The account of somebody who works elsewhere keeps its own passcode.
      if (!known) setPasscode(write, services, user.id, passcode, by.id);
      // For a new account this stays undefined, because known is. Only an account that existed
      // before can be a stranger to the outlet.
      const isStranger = known && isStrangerTo(store, storeId, user.id);
      return joinTeam(write, { storeId, userId: user.id, role, invitedBy: by.id, isStranger });
    });
    return { added, isKnown: known !== undefined };
  }

  // Leaving needs no staff right, but the person confirms it with their own passcode. The owner is
  // turned away first, with a message that names the alternative.
  routes.delete('/stores/:storeId/staff/me', (call) => {
    const { member, user } = asMember(services, call, String(call.params.storeId));
    if (member.role === 'owner') throw forbidden('The owner cannot leave. Close the outlet instead.');
    checkPasscode(services, user, sixDigits(call.body, 'passcode'));
    // The van check comes before the write, because setStatus changes the member's row alone and
    // does nothing about goods or the van.
    refuseLoadedVan(store, member);
    setStatus(member, 'revoked', user);
    return { memberId: member.id };
  });

  routes.delete('/stores/:storeId/staff/:memberId', (call) => {
    const { target, user } = onMember(call, 'staff:update');
    refuseLoadedVan(store, target);
    return { member: setStatus(target, 'revoked', user) };
  });

  // Suspending doesn't look at the van, unlike revoking. The reason is stored as null when none is
  // given.
  routes.post('/stores/:storeId/staff/:memberId/suspend', (call) => {
    const { target, user } = onMember(call, 'staff:update');
    return {
      member: setStatus(target, 'suspended', user, { suspension_reason: optionalText(call.body, 'reason') ?? null }),
    };
  });

  routes.post('/stores/:storeId/staff/:memberId/unsuspend', (call) => {
    const { target, user } = onMember(call, 'staff:update');
    return { member: setStatus(target, 'active', user) };
  });

  routes.post('/stores/:storeId/staff/:memberId/restore', (call) => {
    const { target, user, member } = onMember(call, 'staff:update');
    // Without a role in the body the person gets their former job back. A role that is named
    // passes the same check as on joining, so only a head can restore somebody as manager.
    const role = call.body.role === undefined ? target.role : jobFrom(call.body, member);
    return { member: setStatus(target, 'active', user, { role }) };
  });

  // Writes both dates on each change, so the row holds at most the one that fits its status:
  // revoking a suspended member clears suspended_at, and going back to active clears both. A
  // suspended member keeps is_active true; only revoking turns it off. The fields in more come
  // last and win.
  function setStatus(member: MemberRow, status: MemberStatus, by: UserRow, more: Row = {}): MemberRow {
    refuseOwner(member);
    const at = now().toISOString();
    return store.change({ userId: by.id }, (write) =>
      write.put('store_members', {
        id: member.id,
        status,
        is_active: status !== 'revoked',
        suspended_at: status === 'suspended' ? at : null,
        revoked_at: status === 'revoked' ? at : null,
        ...more,
      }),
    );
  }

  routes.patch('/stores/:storeId/staff/:memberId/role', (call) => {
    const { target, user, member } = onMember(call, 'staff:update');
    const { body } = call;
    const role = jobFrom(body, member);
    // Asked only when somebody stops being a sales rep, since changeJob then takes the van away
    // from them.
    if (target.role === 'agent' && role !== 'agent') refuseLoadedVan(store, target);
    const changed = store.change({ userId: user.id }, (write) => changeJob(write, target, role, body));
    return { member: { ...changed, roleVersion: changed.role_version, roleUpdatedAt: changed.role_updated_at } };
  });

  // Settles the van first and the member's row last. A change to "agent" must end with a van, and
  // a change to another job lets go of the one the person has.
  function changeJob(write: Writer, target: MemberRow, role: string, body: Input): MemberRow {
    refuseOwner(target);
    // This also runs when the person is an agent already, so a call that repeats the job has to
    // satisfy assignVan again.
    if (role === 'agent' && !assignVan(write, store, target, body.field_stock)) {
      throw badRequest('A sales rep needs a Van Inventory.', { code: 'FIELD_STOCK_REQUIRED' });
    }
    // Stays undefined for an agent, or the van just assigned would be released again by the next
    // line.
    const van = role === 'agent' ? undefined : vanOf(store, target.store_id, target.user_id);
    if (van) write.put('inventory_locations', { id: van.id, assigned_user_id: null });
    // The version rises by one on each call, even if the job stays the same, and starts from 0
    // when there is none, so the first change gives 1. sells_from_location_id is written whenever
    // the body has the key, so null clears it; can_sell needs a real boolean.
    return write.put('store_members', {
      id: target.id,
      role,
      role_version: Number(target.role_version ?? 0) + 1,
      role_updated_at: now().toISOString(),
      ...('sells_from_location_id' in body && { sells_from_location_id: body.sells_from_location_id }),
      ...(typeof body.can_sell === 'boolean' && { can_sell: body.can_sell }),
    });
  }

  routes.patch('/stores/:storeId/staff/:memberId/passcode', (call) => {
    const { target, user, session } = onMember(call, 'staff:update');
    // Both conditions are needed: the passcode is marked as withheld, and the person is still a
    // stranger to this outlet. Otherwise a manager could replace a passcode that the person uses
    // elsewhere.
    if (target.passcode_withheld && isStrangerTo(store, target.store_id, target.user_id)) {
      throw forbidden('This person keeps their own passcode until they have signed in to this outlet.');
    }
    const passcode = sixDigits(call.body, 'passcode');
    const record = store.change({ userId: user.id }, (write) => {
      const changed = setPasscode(write, services, target.user_id, passcode, user.id);
      // The rotation mark is put after the new passcode, and the answer carries the record of
      // whichever write came last.
      const requires = call.body.requireRotation === true;
      return requires ? write.put('user_passcodes', { user_id: target.user_id, requires_rotation: true }) : changed;
    });
    // The session of the caller is the one that is spared. It matters when people change their own
    // passcode: they stay signed in on this device.
    endOtherSessions(store, target.user_id, session.id);
    return { member: { id: target.id, user_id: target.user_id }, passcode: record };
  });

  routes.post('/stores/:storeId/staff/:memberId/passcode/reminder', (call) => {
    const { target } = onMember(call, 'staff:update');
    const person = store.get('users', target.user_id);
    // Somebody without a phone gets no message, yet the call answers in the same way.
    if (person?.phone)
      services.deliver({ to: person.phone, text: 'Your manager asks you to check your Vesk passcode.' });
    return {
      member: { id: target.id, user_id: target.user_id },
      passcode: passcodeFor(store, target),
    };
  });

  routes.post('/users/search-by-phone', (call) => {
    signedIn(services, call);
    const phone = requiredText(call.body, 'phone');
    const found = store.all('users').find((row) => samePhone(row.phone, phone));
    if (!found) return { found: false, user: null };
    // Only these fields are picked out, so the email, role and other columns of the account stay
    // out of the answer.
    const { id, first_name: firstName, last_name: lastName, username } = found;
    return { found: true, user: { id, firstName, lastName, username, phone: found.phone } };
  });
}

/**
 * Builds the row without storing it; the caller puts it. Without a given username it joins the
 * letters a to z of the first name with the last three characters of the phone: "Kofi" and a phone
 * ending in 567 give "kofi567". Without a phone, the first four characters of the id take their
 * place. The name is spread last, over the nulls.
 */
export function newUser(now: Date, phone: string | undefined, username: string | undefined, name: Row): UserRow {
  const id = randomUUID();
  const first = String(name.first_name ?? 'member')
    .toLowerCase()
    .replace(/[^a-z]/g, '');
  return {
    id,
    username: username ?? `${first}${phone?.slice(-3) ?? id.slice(0, 4)}`,
    phone: phone ?? null,
    email: null,
    first_name: null,
    last_name: null,
    role: 'staff',
    country_code: 'GH',
    is_active: true,
    created_at: now.toISOString(),
    ...name,
  };
}

/** Nobody could let them back in. */
function refuseOwner(member: MemberRow): void {
  if (member.role === 'owner') throw forbidden('The owner stays the owner, and stays on the team.');
}

/**
 * Used both for changing managers and for making them, so the two rules can't drift apart.
 */
const isHead = (member: MemberRow) => member.role === 'owner' || isOrgAdmin(member);

/** The job that a call gives to somebody. Managers are made by the owner alone. */
export function jobFrom(body: Input, by: MemberRow): string {
  const role = requiredText(body, 'role');
  if (!JOB_KEYS.includes(role)) throw badRequest(`"${role}" is no job.`, { errors: { role: 'unknown' } });
  // Judged by the caller's own membership row, so the staff right alone isn't enough to make a
  // manager.
  if (role === 'manager' && !isHead(by)) throw forbidden('Only the owner can make somebody a manager.');
  return role;
}
