/*
 * Answers the calls that list, create, change and remove institutions and their departments.
 * Handlers first settle who calls, at which outlet and with which right, then check the body, and
 * write through a store change made in that user's name. Paths with an institution's id go through
 * atInstitution, and liveAt on top of it where a deleted one must count as missing. Deleting marks
 * rows with deleted_at, so reads have to filter them. Creating and deleting can be repeated: a
 * lost answer leads to the same result, not to a second row.
 */
import { randomUUID } from 'node:crypto';
import { slugifyMediaName as slugify } from '../../../src/lib/catalog/media-names';
import { sanitizeAssignedDates } from '../../../src/lib/customers/departments';
import { type AtOutlet, atNamedOutlet, atOutlet, outletsAllowing, type Right, signedIn } from '../../auth/access';
import { may } from '../../auth/roles';
import { SMS_SLOTS } from '../../books/customers/department-texts';
import type { MemberRow, Row } from '../../data/rows';
import { badRequest, conflict, notFound } from '../../http/errors';
import { type Input, optionalFlag, requiredCents, requiredName } from '../../http/input';
import { byName, pageOf } from '../../http/query';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

/** Whoever may add a customer may say where that customer works. */
const MAY_LIST = ['customers:read', 'customers:create', 'sales:create'];
/** What an institution orders by, and what it is written. */
export const MANAGE_INSTITUTIONS = 'settings:update';
const LONGEST_NOTICES = 4000;
export const LONGEST_TEXT = 480;

/**
 * The filter makes a new array, so sorting it leaves the store's own rows in their order.
 */
const liveByName = (rows: readonly Row[]) => rows.filter((row) => !row.deleted_at).sort(byName);

/** The institution that the path names, at the outlet that it buys from. */
export function atInstitution(services: Services, call: Call, right: Right) {
  // The result is not used. Asking here settles the sign-in before the lookup could tell a
  // stranger whether an id exists.
  signedIn(services, call);
  const institution = services.store.get('institutions', String(call.params.id));
  if (!institution) throw notFound('There is no such institution.');
  // The right is asked for at the institution's own outlet, whichever outlet the caller has open.
  // A deleted institution is returned too, so callers that need a live one must look at
  // deleted_at.
  return { ...atOutlet(services, call, String(institution.store_id), right), institution };
}

/** A text as it was typed: blanks at its ends belong to it. */
function typedText(body: Input, key: string, longest: number): string | null {
  // A missing key and an explicit null both end as null, while an empty text stays an empty text.
  const value = body[key] ?? null;
  if (value !== null && typeof value !== 'string') throw badRequest(`${key} must be a text.`);
  if (value && value.length > longest) throw badRequest(`${key} has at most ${longest} characters.`);
  return value;
}

/** Who buys by department, and how. */
export function institutionCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  // The role is worked out for whoever asks and is not stored: the same institution reads 'admin'
  // for one member and 'member' for another.
  const recordOf = (institution: Row, member: MemberRow) => ({
    ...institution,
    role: may(member, MANAGE_INSTITUTIONS) ? 'admin' : 'member',
  });
  // The two delete routes call atInstitution directly instead, so that deleting what is already
  // gone is no error.
  const liveAt = (call: Call, right: Right) => {
    const at = atInstitution(services, call, right);
    if (at.institution.deleted_at) throw notFound('There is no such institution.');
    return at;
  };
  const departmentsOf = ({ id }: Row) => liveByName(store.having('departments', 'institution_id', id));

  /** Who runs an organisation may have no outlet open: then it is all of theirs. */
  function outletsAsked(call: Call): AtOutlet[] {
    const { user, storeId } = signedIn(services, call);
    // An outlet named in the query, in the header or by the sign-in narrows the answer to that one
    // outlet.
    if (call.query.get('store_id') ?? call.request.headers['x-store-id'] ?? storeId)
      return [atNamedOutlet(services, call, MAY_LIST)];
    // With no outlet named, the outlets of all merchants are filtered by what this user may do
    // there, and each then passes through atOutlet, which supplies the member whose role is shown.
    return store
      .all('merchants')
      .flatMap(({ id }) => outletsAllowing(store, user.id, id, MAY_LIST))
      .map(({ id }) => atOutlet(services, call, id, MAY_LIST));
  }

  routes.get('/institutions/me', (call) => {
    // Names are sorted within an outlet, not across outlets, and the role comes from the
    // membership at that same outlet.
    const found = outletsAsked(call).flatMap(({ outlet, member }) =>
      liveByName(store.ofOutlet('institutions', outlet.id)).map((row) => recordOf(row, member)),
    );
    return { data: pageOf(call, found, { usual: 100 }) };
  });

  routes.post('/institutions', (call) => {
    const { outlet, user, member } = atNamedOutlet(services, call, MANAGE_INSTITUTIONS);
    const { body } = call;
    const name = requiredName(body, 'name');
    const slug = slugify(requiredName(body, 'slug', 120), 'institution');
    // Other merchants may use the same slug, and a deleted institution gives its slug free again.
    const taken = store
      .having('institutions', 'slug', slug)
      .find((row) => row.merchant_id === outlet.merchant_id && !row.deleted_at);
    // Its first answer got lost.
    if (taken?.name === name && taken.store_id === outlet.id) return recordOf(taken, member);
    // Reached when the slug is in use under another name or at another outlet. The same name at
    // the same outlet was answered above with the existing record.
    if (taken) throw conflict(`“${slug}” is taken. Choose another ID.`, { code: 'SLUG_EXISTS' });
    const institution = {
      id: randomUUID(),
      merchant_id: outlet.merchant_id,
      store_id: outlet.id,
      outlet_store_id: outlet.id,
      name,
      slug,
      is_branch: false,
      status: 'active',
      minimum_order_cents: 0,
      notices: null,
    };
    return recordOf(
      store.change({ userId: user.id }, (write) => write.put('institutions', institution)),
      member,
    );
  });

  // Each key is the last part of a path, and its function reads from the body just the fields
  // which that path may change. A field sent to the wrong path is therefore ignored.
  const SETTINGS: Record<string, (body: Input) => Row> = {
    // Leaving out is_branch has the same effect as sending false.
    settings: (body) => ({ is_branch: optionalFlag(body, 'is_branch') ?? false }),
    'minimum-order': (body) => ({ minimum_order_cents: requiredCents(body, 'minimum_order_cents') }),
    notices: (body) => ({ notices: typedText(body, 'notices', LONGEST_NOTICES) }),
  };
  for (const [path, read] of Object.entries(SETTINGS)) {
    routes.patch(`/institutions/:id/${path}`, (call) => {
      const { institution, user, member } = liveAt(call, MANAGE_INSTITUTIONS);
      const changes = { id: institution.id, ...read(call.body) };
      // Stored notices of null are compared as an empty text, since that is what an editor would
      // have shown.
      const [seen, notices] = [call.body.seen_notices, institution.notices ?? ''];
      // Guards against overwriting someone's edit. If the editor saw “A”, the store now holds “B”
      // and “C” is sent, the save is refused. Sending “B” passes, because nothing would be lost,
      // and so does a body without seen_notices, which skips the comparison.
      if ('notices' in changes && typeof seen === 'string' && seen !== notices && changes.notices !== notices) {
        const message = `Somebody else has saved other notices meanwhile: “${notices}”. Add them to yours, and save again.`;
        // The current notices go along, so that the caller can merge them without another request.
        throw conflict(message, { code: 'NOTICES_CHANGED', notices });
      }
      return recordOf(
        store.change({ userId: user.id }, (write) => write.put('institutions', changes)),
        member,
      );
    });
  }

  // Its customers stay, and keep their sales and debts.
  routes.delete('/institutions/:id', (call) => {
    const { institution, user } = atInstitution(services, call, MANAGE_INSTITUTIONS);
    const deleted_at = now().toISOString();
    // A repeated delete ends here and keeps the first deletion time.
    if (institution.deleted_at) return {};
    store.change({ userId: user.id }, (write) => {
      // The departments go in the same change and with the same time as their institution. Those
      // deleted earlier are not in the list, so they keep their own time.
      for (const { id } of departmentsOf(institution)) write.put('departments', { id, deleted_at });
      write.put('institutions', { id: institution.id, deleted_at });
    });
    return {};
  });

  routes.get('/institutions/:id/departments', (call) => ({ data: departmentsOf(liveAt(call, MAY_LIST).institution) }));

  routes.post('/institutions/:id/departments', (call) => {
    const { institution, user, outlet } = liveAt(call, MANAGE_INSTITUTIONS);
    const name = requiredName(call.body, 'name');
    // A live department of the same name is returned as it is, which makes the request repeatable.
    // A deleted one does not count, so its name can be used for a new row.
    const known = departmentsOf(institution).find((row) => row.name === name);
    if (known) return known;
    const department = { id: randomUUID(), store_id: outlet.id, institution_id: institution.id, name };
    return store.change({ userId: user.id }, (write) =>
      write.put('departments', { ...department, assigned_dates: [] }),
    );
  });

  routes.patch('/institutions/:id/departments/:departmentId/settings', (call) => {
    const { institution, user } = liveAt(call, MANAGE_INSTITUTIONS);
    // The search covers only this institution's live departments, so an id from another
    // institution is not found.
    const department = departmentsOf(institution).find(({ id }) => id === call.params.departmentId);
    if (!department) throw notFound('There is no such department.');
    const { body } = call;
    // Only slots present in the body are written, and the others keep their text. A text of blanks
    // becomes null, which clears the slot. The length is checked before trimming, so blanks at the
    // ends count towards the 480.
    const texts = SMS_SLOTS.filter((slot) => slot in body).map((slot) => [
      slot,
      typedText(body, slot, LONGEST_TEXT)?.trim() || null,
    ]);
    // When assigned_dates is missing from the body, false is spread here, which adds no key, and
    // the stored dates stay as they are.
    const changes = {
      id: department.id,
      ...('assigned_dates' in body && { assigned_dates: sanitizeAssignedDates(body.assigned_dates) }),
      ...Object.fromEntries(texts),
    };
    return store.change({ userId: user.id }, (write) => write.put('departments', changes));
  });

  routes.delete('/institutions/:id/departments/:departmentId', (call) => {
    const { institution, user } = atInstitution(services, call, MANAGE_INSTITUTIONS);
    // An unknown or already deleted department leaves this undefined, so nothing is written and
    // the answer is still an empty success.
    const department = departmentsOf(institution).find(({ id }) => id === call.params.departmentId);
    const gone = department && { id: department.id, deleted_at: now().toISOString() };
    if (gone) store.change({ userId: user.id }, (write) => write.put('departments', gone));
    return {};
  });
}
