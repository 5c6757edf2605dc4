/*
 * Manages who works at an outlet: listing, adding, changing jobs, suspending, removing, restoring
 * and passcodes. Calls about a colleague begin with a guard that finds the caller and the target
 * and refuses by rank, then hands both on to the handler. Changes of access end in setStatus and
 * changes of job in changeJob, and each of them adjusts the van together with the member's row in
 * one store change. A van that would be taken away has to be checked for its load before that,
 * which is why handlers call refuseLoadedVan first.
 */
import { randomUUID } from 'node:crypto';
import { isBareTeamMemberRole } from '../../../src/lib/access/job-roles';
import { SELLING_RIGHT, TEAM_MEMBERS_CANNOT_SELL } from '../../../src/lib/access/may-sell';
import { staffMemberCanSuspendAccess, staffMemberCanUnsuspendAccess } from '../../../src/lib/access/suspend-rules';
import { SALES_REPS_ADMIN_TRADE_OUTLET_COPY } from '../../../src/lib/permissions/sales-rep-outlet';
import { resolveStoreAudience } from '../../../src/lib/settings/store-audience';
import { fold } from '../../../src/lib/values/fold';
import {
  type AtOutlet,
  asAdministrator,
  asMember,
  atNamedOutlet,
  atOutlet,
  membershipOf,
  requireRightAnywhere,
  roleInMerchant,
  signedIn,
} from '../../auth/access';
import { checkPasscode, setPasscode } from '../../auth/credentials';
import { endHire, hasMadeAccount, isStrangerTo, setAdmin } from '../../auth/organisation-members';
import { passcodeFor, passcodeVersionOf } from '../../auth/passcode-sharing';
import { samePhone } from '../../auth/phone';
import { accessColumns, gateRoleOf, grantOf, isOrgAdmin, JOB_KEYS, may } from '../../auth/roles';
import { endOtherSessions } from '../../auth/sessions';
import { assignVan, refuseLoadedVan, takeFromRep, vanOf } from '../../books/field/vans';
import { endWorkOf } from '../../books/field/visits';
import { joinTeam, joinWithAccount } from '../../books/outlets';
import { nextRights } from '../../books/past-access';
import { packColumns, packIdsOf, packsOf, rightsOfPack } from '../../books/role-packs';
import { outletsServedBy, servesOutlet } from '../../books/stock/serving';
import type { MemberRow, MemberStatus, Row, UserRow } from '../../data/rows';
import type { Writer } from '../../data/store';
import { badRequest, conflict, forbidden, notFound } from '../../http/errors';
import { type Input, optionalText, requiredText, sixDigits, textList } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { refuseEarlierMember } from '../outlets/outlets';

/** Managers lack it: taking somebody off the team is for the owner and the organisation's administrators. */
const REMOVE = 'staff:delete';

/** An outlet's team: who works there, in which job, and with which passcode. */
export function staffCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  // The list and both ways of adding somebody answer in this shape. The passcode stands beside the
  // member and not inside it.
  const entryOf = (member: MemberRow) => ({
    member: {
      ...member,
      user: store.get('users', member.user_id),
      passcode_version: passcodeVersionOf(store, member),
    },
    passcode: passcodeFor(store, member),
  });

  /** The outlet of the call and the member it is about, once the caller may do this to them. */
  function onMember(call: Call, permission: string): AtOutlet & { target: MemberRow } {
    const at = allowed(call, permission);
    const target = memberOf(call, at);
    // People pass the two rank checks below for their own row, so an owner or a manager can change
    // their own passcode. What an owner must not do to themselves is stopped later, by
    // refuseOwner.
    const isSelf = target.user_id === at.user.id;
    if (target.role === 'owner' && !isSelf) throw forbidden('Nobody can change the owner.', { permission });
    // A manager can't change another manager, nor an administrator whose row shows a lower job,
    // because isOrgAdmin is looked at apart from the role.
    if ((target.role === 'manager' || isOrgAdmin(target)) && !isSelf && !isHead(at.member)) {
      throw forbidden('Only the owner can change a manager or an administrator.', { permission });
    }
    return { ...at, target };
  }

  function memberOf(call: Call, at: AtOutlet): MemberRow {
    const target = store.get('store_members', String(call.params.memberId));
    // A member of another outlet is answered like an unknown id, so a right held at one outlet
    // does not reach the team of another.
    if (!target || target.store_id !== at.outlet.id) throw notFound('There is no such team member.');
    return target;
  }

  /** Whoever was removed gets no job and no van, and may work for somebody else by now, with the same passcode. */
  function onColleague(call: Call): AtOutlet & { target: MemberRow } {
    const at = onMember(call, 'staff:update');
    // A suspended person still passes, so their job and passcode can be changed while they are
    // shut out.
    if (at.target.status === 'revoked') throw forbidden('This person no longer works here.');
    return at;
  }

  /**
   * Suspending goes by jobs: a supervisor may suspend a cashier, whom they can't change otherwise. Whoever asks for what
   * is so already, as after a lost answer, is judged as if it weren't.
   */
  function onSuspendable(call: Call, [from, to]: MemberStatus[], mayAct: typeof staffMemberCanUnsuspendAccess) {
    // No permission is asked for here, because mayAct decides from the jobs of both people.
    const at = atNamedOutlet(services, call);
    const target = memberOf(call, at);
    const actor = { canRemoveStaff: may(at.member, REMOVE), gateRole: gateRoleOf(at.member), actorUserId: at.user.id };
    const { user_id: userId, role } = target;
    const isSoAlready = target.status === to;
    // Takes the state before the change when the target is there already. For an unsuspend of
    // somebody active, the rule is shown "suspended" and answers as it did the first time; the
    // handler then sees isSoAlready and does not set the status again.
    const status = isSoAlready && from ? from : target.status;
    if (!mayAct(actor, { userId, role, status, orgRole: isOrgAdmin(target) ? 'admin' : null })) {
      throw forbidden('Your role does not allow this.', { permission: 'staff:update' });
    }
    return { ...at, target, isSoAlready };
  }

  // Used by onMember further up, which works because the guards run only when a call comes in,
  // after this has been assigned.
  const allowed = (call: Call, permission: string) => atNamedOutlet(services, call, permission);

  routes.get('/stores/:storeId/staff', (call) => {
    const { outlet, member: by } = atOutlet(services, call, String(call.params.storeId));
    const asked = (status: string) => call.query.get(`include_${status}`) === 'true';
    const statuses: MemberStatus[] = ['active'];
    if (asked('suspended')) statuses.push('suspended');
    // Without the right, removed people are silently left out and the call still succeeds.
    if (asked('revoked') && may(by, 'staff:read')) statuses.push('revoked');
    const members = store.ofOutlet('store_members', outlet.id).filter(({ status }) => statuses.includes(status));
    return { members: members.map(entryOf) };
  });

  routes.get('/stores/:storeId/staff/me/permissions', (call) =>
    grantOf(asMember(services, call, String(call.params.storeId)).member),
  );

  routes.get('/stores/:storeId/staff/me/status', (call) => {
    const { user } = signedIn(services, call);
    const outlet = store.get('stores', String(call.params.storeId));
    // Searches the rows directly and whatever their status, so that somebody suspended or removed
    // can still learn what happened to them.
    const own = outlet && store.ofOutlet('store_members', outlet.id).find((row) => row.user_id === user.id);
    // An administrator may have no row at this outlet and is then given a membership by
    // asAdministrator. An unknown outlet ends in the same refusal as not being on the team.
    const member = own ?? (outlet && asAdministrator(store, user.id, outlet));
    if (!member) throw forbidden('You are not on the team of this outlet.', { reason: 'not_member' });
    return {
      status: member.status,
      storeName: outlet?.name,
      suspendedAt: member.suspended_at ?? null,
      revokedAt: member.revoked_at ?? null,
    };
  });

  routes.post('/stores/:storeId/staff', (call) => {
    const at = allowed(call, 'staff:create');
    // The first word becomes the first name and the rest the last name: "A B C" gives "A" and "B
    // C". A single word leaves the last name null.
    const [firstName, ...rest] = requiredText(call.body, 'displayName').split(/\s+/);
    const { added } = addPerson(call.body, at.outlet.id, at.user, jobFrom(call.body, at), {
      first_name: firstName ?? null,
      last_name: rest.join(' ') || null,
    });
    return entryOf(added);
  });

  routes.post('/stores/:storeId/staff/create-member', (call) => {
    const at = allowed(call, 'staff:create');
    const { added, isKnown } = addPerson(call.body, at.outlet.id, at.user, jobFrom(call.body, at), {
      first_name: requiredText(call.body, 'firstName'),
      last_name: requiredText(call.body, 'lastName'),
    });
    return { ...entryOf(added), reusedExistingUser: isKnown };
  });

  // Three cases: a phone that no account has makes a new account, one of somebody in the same
  // organisation joins that account to the outlet, and one of a stranger to the organisation is
  // refused with the advice to invite them.
  function addPerson(body: Input, storeId: string, by: UserRow, role: string, name: Row) {
    const phone = optionalText(body, 'phone');
    const passcode = sixDigits(body, 'passcode');
    // Without a phone nobody can be recognised, so a new account is made.
    const known = phone ? store.all('users').find((row) => samePhone(row.phone, phone)) : undefined;
    // Looked up whatever its status, and dealt with before the question of strangers, because
    // somebody who already has a row at this outlet must not get a second one.
    const earlier = known && store.ofOutlet('store_members', storeId).find((row) => row.user_id === known.id);
    if (earlier) refuseEarlierMember(earlier);
    if (known && isStrangerTo(store, store.get('stores', storeId)?.merchant_id, known.id))
      throw conflict('This person has an account already. Send an invitation.', { code: 'INVITATION_NEEDED' });
    const added = store.change({ userId: by.id }, (write) => {
      // The account of somebody who works at another outlet keeps its own passcode.
      if (known) return joinWithAccount(write, store, { storeId, userId: known.id, role, invitedBy: by.id });
      const country_code = String(store.get('stores', storeId)?.country_code ?? 'GH');
      const user = write.put('users', newUser(now(), phone, optionalText(body, 'username'), { ...name, country_code }));
      // Needs the id of the user written just above. Account, passcode and membership belong to
      // the same store change.
      setPasscode(write, services, user.id, passcode, by.id);
      return joinTeam(write, { storeId, userId: user.id, role, invitedBy: by.id });
    });
    return { added, isKnown: known !== undefined };
  }

  routes.delete('/stores/:storeId/staff/me', (call) => {
    const { outlet, user } = asMember(services, call, String(call.params.storeId));
    const { member } = membershipOf(store, user.id, outlet.id);
    if (member.role === 'owner') throw forbidden('The owner cannot leave. Close the outlet instead.');
    checkPasscode(services, user, sixDigits(call.body, 'passcode'));
    // Has to come before setStatus, which takes the van from somebody who leaves.
    refuseLoadedVan(store, member);
    setStatus(member, 'revoked', user);
    return { memberId: member.id };
  });

  routes.delete('/stores/:storeId/staff/:memberId', (call) => {
    const { target, user } = onMember(call, REMOVE);
    refuseLoadedVan(store, target);
    return { member: setStatus(target, 'revoked', user) };
  });

  routes.post('/stores/:storeId/staff/:memberId/suspend', (call) => {
    // The suspend rule wants to be told whether people act on themselves, which onSuspendable does
    // not pass, so it is wrapped here. The unsuspend rule fits as it is.
    const { target, user, isSoAlready } = onSuspendable(call, ['active', 'suspended'], (actor, member) =>
      staffMemberCanSuspendAccess(actor, member, member.userId === actor.actorUserId),
    );
    // The status is not set a second time, so the reason given for the first suspension stays even
    // if this call brings another.
    if (isSoAlready) {
      // By another administrator, who can't end the administration.
      store.change({ userId: user.id }, (write) => endAdministration(write, target, user));
      // Read again, because target was loaded before the administration may have ended.
      return { member: store.get('store_members', target.id) };
    }
    // A missing reason is written as null, so one from an earlier suspension does not linger.
    return {
      member: setStatus(target, 'suspended', user, { suspension_reason: optionalText(call.body, 'reason') ?? null }),
    };
  });

  routes.post('/stores/:storeId/staff/:memberId/unsuspend', (call) => {
    const { target, user, isSoAlready } = onSuspendable(call, ['suspended', 'active'], staffMemberCanUnsuspendAccess);
    return { member: isSoAlready ? target : setStatus(target, 'active', user) };
  });

  routes.post('/stores/:storeId/staff/:memberId/restore', (call) => {
    // The rest in at keeps the outlet and the caller's own membership, which jobFrom needs.
    const { target, user, ...at } = onMember(call, 'staff:update');
    // Without a role in the body the person returns to their former job, and jobFrom is not asked.
    const role = call.body.role === undefined ? target.role : jobFrom(call.body, at);
    // Anybody who does not come back as a sales rep loses their van in setStatus, so it must be
    // empty by now.
    if (role !== 'agent') refuseLoadedVan(store, target);
    return { member: setStatus(target, 'active', user, { role }) };
  });

  // The one way to change somebody's access. The extra columns are spread last and land in the
  // same write as the status, such as the role on a restore or the reason on a suspension.
  function setStatus(member: MemberRow, status: MemberStatus, by: UserRow, more: Row = {}): MemberRow {
    refuseOwner(member);
    const at = now().toISOString();
    return store.change({ userId: by.id }, (write) => {
      if (status !== 'active') endAdministration(write, member, by);
      // A suspended rep keeps the van and finds it again on return. A removed rep loses it, and so
      // does one who is restored as a cashier, because the new role counts before the old one.
      const keepsVan = status !== 'revoked' && (more.role ?? member.role) === 'agent';
      const van = keepsVan ? undefined : vanOf(store, member.store_id, member.user_id);
      if (van) takeFromRep(write, van);
      if (status === 'revoked') endWorkOf(write, store, member);
      const changed = write.put('store_members', { id: member.id, ...accessColumns(status, at), ...more });
      if (status === 'revoked') endHire(write, store, merchantOf(member), member.user_id);
      return changed;
    });
  }

  const merchantOf = ({ store_id: storeId }: MemberRow) => String(store.get('stores', storeId)?.merchant_id);

  /** An administrator has all of the organisation's outlets, and loses them only to its owner, who gave them. */
  function endAdministration(write: Writer, member: MemberRow, by: UserRow): void {
    // Roles are read for the whole organisation and not from the member's row. Unless the
    // organisation's owner acts on one of its administrators, nothing happens here.
    const [merchantId, userId] = [merchantOf(member), member.user_id];
    const roleOf = (id: string) => roleInMerchant(store, id, merchantId);
    if (roleOf(by.id) === 'owner' && roleOf(userId) === 'admin')
      setAdmin(write, store, { merchantId, userId, by: by.id }, false);
  }

  routes.patch('/stores/:storeId/staff/:memberId/role', (call) => {
    const { target, user, outlet, member } = onColleague(call);
    const { body } = call;
    const role = jobFrom(body, { outlet, member });
    // Only a rep who stops being one is checked, since their van is about to be taken away.
    if (target.role === 'agent' && role !== 'agent') refuseLoadedVan(store, target);
    // The packs are judged against the new job, not the present one. Whoever makes the change is
    // recorded as the inviter only if nobody was.
    const given = { ...packsFrom(body, { ...target, role }, member), invited_by: target.invited_by ?? user.id };
    const changed = store.change({ userId: user.id }, (write) => changeJob(write, target, role, body, given));
    return { member: { ...changed, roleVersion: changed.role_version, roleUpdatedAt: changed.role_updated_at } };
  });

  /** Nobody gives away through a pack what they may not do themselves, nor changes their own packs. */
  function packsFrom(body: Input, target: MemberRow, by: MemberRow): Row {
    // Leaving the field out keeps the packs as they are, while an empty list takes them all away.
    if (body.pack_ids === undefined) return {};
    const ids = [...new Set(textList(body, 'pack_ids'))];
    const held = packIdsOf(target);
    const merchantId = String(store.get('stores', target.store_id)?.merchant_id);
    const packs = packsOf(store, merchantId).filter((pack) => ids.includes(String(pack.id)));
    // Unknown ids find no pack, so fewer packs than distinct ids means that at least one is not
    // this organisation's. Removing duplicates above is what makes the two counts comparable.
    if (packs.length < ids.length) throw badRequest('There is no such role pack.', { errors: { pack_ids: 'unknown' } });
    // Order does not matter: with a and b held, sending b and a is no change, while a and c is
    // one. People can therefore resend their own packs along with another edit.
    const isChanged = ids.length !== held.length || ids.some((id) => !held.includes(id));
    if (isChanged && target.user_id === by.user_id) throw forbidden('Somebody else has to change your role packs.');
    // Only packs that are being added count. With a held and both a and b sent, the giver needs
    // just the rights of b.
    const lacking = packs.filter((pack) => !held.includes(String(pack.id))).flatMap(rightsOfPack);
    const missing = lacking.find((right) => !may(by, right));
    if (missing) throw forbidden('You can only give what you may do yourself.', { permission: missing });
    if (isBareTeamMemberRole(target.role) && lacking.includes(SELLING_RIGHT)) throw conflict(TEAM_MEMBERS_CANNOT_SELL);
    return packColumns(packs);
  }

  function changeJob(write: Writer, target: MemberRow, role: string, body: Input, given: Row): MemberRow {
    refuseOwner(target);
    // The van is assigned within the same store change as the job, and without one the job is
    // refused.
    if (role === 'agent' && !assignVan(write, store, target, body.field_stock)) {
      throw badRequest('A sales rep needs a Van Inventory.', { code: 'FIELD_STOCK_REQUIRED' });
    }
    // Every other job gives the van up.
    const van = role === 'agent' ? undefined : vanOf(store, target.store_id, target.user_id);
    if (van) takeFromRep(write, van);
    // Stands after the van has been assigned or taken, because placeFor accepts a van only while
    // it is assigned to this person.
    const place = placeFor(role, target, body);
    // Only a real boolean in the body counts; anything else keeps what the person had.
    const maySell = Boolean(typeof body.can_sell === 'boolean' ? body.can_sell : target.can_sell);
    // The target is still the row from before the change, which nextRights is given to work from.
    // The given packs are spread after it and win where both set a column. can_sell ends up true
    // for storekeepers alone, and only with a warehouse that serves a single outlet: with two
    // outlets it is false, whatever the body asks.
    return write.put('store_members', {
      id: target.id,
      role,
      ...nextRights(write, store, target),
      ...given,
      sells_from_location_id: place,
      // From a warehouse that other outlets share nobody sells.
      can_sell: maySell && role === 'storekeeper' && place !== null && isServedAlone(place),
    });
  }

  const isServedAlone = (place: string) => outletsServedBy(store, 'warehouse', place).length === 1;

  /** A place that the job can't choose is left: a manager at a warehouse who becomes a cashier sells from the floor. */
  function placeFor(role: string, target: MemberRow, body: Input): string | null {
    // Sending null clears the place, while leaving the field out puts the present one to the test
    // again under the new job.
    const wanted = 'sells_from_location_id' in body ? body.sells_from_location_id : target.sells_from_location_id;
    const place = typeof wanted === 'string' ? store.get('inventory_locations', wanted) : undefined;
    if (!place || place.deleted_at) return null;
    const { store_id: storeId } = target;
    // Looked up by the type of the place, so a type not listed here gives no place. A warehouse is
    // judged by whether it serves the outlet and not by whose it is, since outlets may share one.
    // A storekeeper who asks for a floor gets null, as floors are for managers.
    const isOpen = {
      warehouse:
        ['manager', 'storekeeper'].includes(role) && servesOutlet(store, 'warehouse', String(place.id), storeId),
      floor: role === 'manager' && place.store_id === storeId,
      // A sale never takes the goods of a colleague's van.
      agent_bag: role === 'agent' && place.store_id === storeId && place.assigned_user_id === target.user_id,
    }[String(place.location_type)];
    return isOpen ? String(place.id) : null;
  }

  routes.patch('/stores/:storeId/staff/:memberId/passcode', (call) => {
    const { target, user, session, outlet } = onColleague(call);
    // Only the organisation that made somebody's account may set its passcode.
    if (!hasMadeAccount(store, outlet.merchant_id, target.user_id)) {
      throw forbidden('This person had an account before and chooses their own passcode.');
    }
    if (target.user_id !== user.id && opensMore(target, user)) {
      throw forbidden('This person’s passcode opens other doors too, so they choose it themselves.');
    }
    const passcode = sixDigits(call.body, 'passcode');
    const record = store.change({ userId: user.id }, (write) => {
      const changed = setPasscode(write, services, target.user_id, passcode, user.id);
      const requires = call.body.requireRotation === true;
      // Adds the demand for a new passcode to the record, and has to follow setPasscode, which
      // writes the passcode itself.
      return requires ? write.put('user_passcodes', { user_id: target.user_id, requires_rotation: true }) : changed;
    });
    // Spares the session of this call, so people who change their own passcode stay signed in. For
    // a colleague that session is not theirs, and all of theirs end.
    endOtherSessions(store, target.user_id, session.id);
    return { member: { id: target.id, user_id: target.user_id }, passcode: record };
  });

  /**
   * A passcode opens every outlet of its owner: whoever sets it could enter there, as a manager or the owner of this
   * organisation, or as anybody of another one.
   */
  function opensMore(target: MemberRow, by: UserRow): boolean {
    const merchantOf = (row: MemberRow) => String(store.get('stores', row.store_id)?.merchant_id);
    const jobs = store.having('store_members', 'user_id', target.user_id).filter((row) => row.is_active);
    // Administrators may reach outlets where they have no row, so those are gathered by trying
    // every outlet. Where asAdministrator gives nothing, the empty list drops out.
    const administered = store.all('stores').flatMap((outlet) => asAdministrator(store, target.user_id, outlet) ?? []);
    // Looks for a door that the caller has no part in. Another outlet counts if it belongs to a
    // different organisation, or if the person is an owner, manager or administrator there. A
    // cashier at two outlets of one organisation gives false; if the second job is at an
    // organisation where the caller has no role, it gives true.
    return [...jobs, ...administered]
      .filter((row) => row.store_id !== target.store_id)
      .filter(
        (row) => merchantOf(row) !== merchantOf(target) || ['owner', 'manager'].includes(row.role) || isOrgAdmin(row),
      )
      .some((row) => !roleInMerchant(store, by.id, merchantOf(row)));
  }

  routes.post('/stores/:storeId/staff/:memberId/passcode/reminder', (call) => {
    const { target } = onColleague(call);
    const person = store.get('users', target.user_id);
    // Without a phone no text goes out, but the call answers all the same. The text does not
    // contain the passcode.
    if (person?.phone)
      services.deliver({ to: person.phone, text: 'Your manager asks you to check your Vesk passcode.' });
    return {
      member: { id: target.id, user_id: target.user_id },
      passcode: passcodeFor(store, target),
    };
  });

  routes.post('/users/search-by-phone', (call) => {
    // The call names no outlet, so the right can't be tied to one.
    requireRightAnywhere(store, signedIn(services, call).user.id, 'staff:create');
    const phone = requiredText(call.body, 'phone');
    // Compares phones as addPerson does, so this search and a later hire agree on who already has
    // an account. Finding nobody is an ordinary answer and not an error.
    const found = store.all('users').find((row) => samePhone(row.phone, phone));
    if (!found) return { found: false, user: null };
    const { id, first_name: firstName, last_name: lastName, username } = found;
    return { found: true, user: { id, firstName, lastName, username, phone: found.phone } };
  });
}

/**
 * Only builds the row; the caller writes it. The person's fields are spread last, so given names
 * replace the nulls, and the country has to come with them.
 */
export function newUser(
  now: Date,
  phone: string | undefined,
  username: string | undefined,
  person: Row & Pick<UserRow, 'country_code'>,
): UserRow {
  const id = randomUUID();
  // Used for a username when none is given: letters a to z, then the last three characters of the
  // phone. "abla" with a phone that ends in 001 becomes abla001. Without a phone, the first four
  // characters of the id follow instead, and a missing first name counts as "member".
  const first = fold(String(person.first_name ?? 'member')).replace(/[^a-z]/g, '');
  return {
    id,
    username: username ?? `${first}${phone?.slice(-3) ?? id.slice(0, 4)}`,
    phone: phone ?? null,
    email: null,
    first_name: null,
    last_name: null,
    role: 'staff',
    is_active: true,
    created_at: now.toISOString(),
    ...person,
  };
}

/** Nobody could let them back in. */
function refuseOwner(member: MemberRow): void {
  // Called by both setStatus and changeJob, which also stops owners acting on their own row, whom
  // onMember lets through.
  if (member.role === 'owner') throw forbidden('The owner stays the owner, and stays on the team.');
}

const isHead = (member: MemberRow) => member.role === 'owner' || isOrgAdmin(member);

/** The job that a call gives to somebody. Managers are made by the owner alone. */
export function jobFrom(body: Input, { outlet, member: by }: Pick<AtOutlet, 'outlet' | 'member'>): string {
  // Works from the outlet and the caller alone, so it serves for somebody who is not on the team
  // yet. An unknown job is refused before rank and outlet are looked at.
  const role = requiredText(body, 'role');
  if (!JOB_KEYS.includes(role)) throw badRequest(`"${role}" is no job.`, { errors: { role: 'unknown' } });
  // The organisation's administrators count as head too and pass here beside the owner.
  if (role === 'manager' && !isHead(by)) throw forbidden('Only the owner can make somebody a manager.');
  // Their whole workspace is closed there.
  if (role === 'agent' && resolveStoreAudience(outlet.target) === 'b2c')
    throw conflict(`${outlet.name} is a shop outlet. ${SALES_REPS_ADMIN_TRADE_OUTLET_COPY}`);
  return role;
}
