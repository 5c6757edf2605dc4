/*
 * Registers the calls that list, show, create and change an organisation's partners, along with
 * their delivery terms and what holds at a single outlet. A call first settles who is asking and
 * at which outlet, then checks the body, then writes in one store change under the user's id, and
 * answers with a record built for that outlet. A partner's data is split over two rows with the
 * same id: `partners`, and `partner_details` for kind, notes and delivery. putFields writes both
 * for creating and patching, so the two calls share their field rules.
 */
import { randomUUID } from 'node:crypto';
import {
  partnerDeliveryDraft,
  partnerDeliveryInput,
  validatePartnerDelivery,
} from '../../../../src/lib/customers/partners/delivery';
import { PARTNER_KINDS } from '../../../../src/lib/customers/partners/record';
import { atNamedOutlet, ownRow, type Right } from '../../../auth/access';
import { isOn, membersOf, partnerRecord, partnersOf, putAtOutlet, setBookAt } from '../../../books/customers/partners';
import type { Row } from '../../../data/rows';
import type { Writer } from '../../../data/store';
import { badRequest, conflict } from '../../../http/errors';
import {
  type Input,
  oneOf,
  optionalCents,
  optionalFlag,
  optionalName,
  optionalNumber,
  optionalText,
  requiredName,
} from '../../../http/input';
import { byName } from '../../../http/query';
import type { Call, Router } from '../../../http/router';
import type { Services } from '../../../services';

const LONGEST_TEXT = 4000;
/** What a new one has to name, and what it has unless it says otherwise. */
const NEW_PARTNER = { kind: null, name: null, notes: null, notices: null, minimum_order_cents: null };

/** Who asks, where, and for which partner. */
export function atPartner(services: Services, call: Call, right: Right) {
  // The outlet and the right are settled first, because the partner is then looked up as one that
  // belongs to that outlet.
  const at = atNamedOutlet(services, call, right);
  return { ...at, partner: ownRow(services.store, at.outlet, 'partners', call.params.partnerId, 'partner') };
}

/**
 * Turns an absent text into null, so that what is stored and what is compared for a repeat have
 * the same form.
 */
const textOrNull = (body: Input, key: string) => optionalName(body, key, LONGEST_TEXT) ?? null;

export function partnerRecordCalls(routes: Router, services: Services): void {
  const { store } = services;
  const path = '/stores/:storeId/partners';

  routes.get(path, (call) => {
    const { outlet } = atNamedOutlet(services, call, 'partners:read');
    // Without parent_id partners of both levels are listed; `root` asks for those without a
    // parent, and an id for the sub-partners of that one.
    const [parent, all] = [call.query.get('parent_id'), call.query.get('include_inactive') === '1'];
    const isAsked = (row: Row) =>
      (all || isOn(row)) && (!parent || (row.parent_partner_id ?? 'root') === (parent === 'root' ? 'root' : parent));
    const found = partnersOf(store, outlet.merchant_id).filter(isAsked).sort(byName);
    return { data: { partners: found.map((row) => partnerRecord(store, row, outlet)) } };
  });

  routes.get(`${path}/:partnerId`, (call) => {
    const { outlet, partner } = atPartner(services, call, 'partners:read');
    return { data: { partner: partnerRecord(store, partner, outlet) } };
  });

  // Writes just the fields that the body names, so a patch with only `notices` leaves the name and
  // the minimum out of the write. `further` comes last and holds what the caller decides, which a
  // body can't override. The `partners` row is returned.
  function putFields(write: Writer, id: string, merchantId: string, body: Input, further: Row): Row {
    const details = {
      ...('kind' in body && { kind: oneOf(body, 'kind', PARTNER_KINDS) }),
      ...('notes' in body && { notes: textOrNull(body, 'notes') }),
    };
    // This is written even when neither kind nor notes came, so the details row is there under the
    // partner's id.
    write.put('partner_details', { id, merchant_id: merchantId, ...details });
    return write.put('partners', {
      id,
      ...('name' in body && { name: requiredName(body, 'name') }),
      ...('notices' in body && { notices: textOrNull(body, 'notices') }),
      ...('minimum_order_cents' in body && {
        minimum_order_cents: optionalCents(body, 'minimum_order_cents') ?? 0,
      }),
      ...further,
    });
  }

  routes.post(path, (call) => {
    const { outlet, user } = atNamedOutlet(services, call, 'partners:create');
    const { body } = call;
    const parentId = optionalText(body, 'parent_partner_id');
    const parent = parentId ? ownRow(store, outlet, 'partners', parentId, 'partner') : undefined;
    // Partners go one level deep: a parent may not have a parent of its own.
    if (parent?.parent_partner_id) throw badRequest(`${parent.name} is a sub-partner itself.`);
    const merchantId = outlet.merchant_id;
    // Names need to be unique only among partners with the same parent, so two parents may each
    // have a sub-partner called Kitchen.
    const twin = partnersOf(store, merchantId).find(
      (row) => row.name === body.name && (row.parent_partner_id ?? null) === (parent?.id ?? null),
    );
    const details = twin && store.get('partner_details', String(twin.id));
    // Absent values are levelled before comparing: no notes equals null, and no minimum equals 0.
    // A partner that is switched off is no repeat, so its name leads to the conflict below.
    const isRepeat =
      twin &&
      isOn(twin) &&
      details?.kind === body.kind &&
      (details?.notes ?? null) === textOrNull(body, 'notes') &&
      (twin.notices ?? null) === textOrNull(body, 'notices') &&
      Number(twin.minimum_order_cents ?? 0) === (optionalCents(body, 'minimum_order_cents') ?? 0);
    // Its first answer got lost.
    if (isRepeat) return { data: partnerRecord(store, twin, outlet) };
    // Two of one name could never be told apart at a till.
    if (twin) throw conflict(`There is a partner named ${twin.name} already.`, { code: 'PARTNER_EXISTS' });
    // NEW_PARTNER lies under the body so that putFields finds all its keys. Without it a missing
    // name would be skipped by the `in` check and never reach requiredName.
    const made = store.change({ userId: user.id }, (write) =>
      putFields(
        write,
        randomUUID(),
        merchantId,
        { ...NEW_PARTNER, ...body },
        {
          merchant_id: merchantId,
          parent_partner_id: parent?.id ?? null,
          price_book_id: null,
          is_active: true,
        },
      ),
    );
    // Members of the parent aren't moved to a new sub-partner, so the answer says how many stay
    // behind. With none, `warning` is false and adds no key.
    const staying = parent ? membersOf(store, parent.id).length : 0;
    const warning =
      staying > 0 &&
      `${parent?.name} keeps its ${staying} ${staying === 1 ? 'member' : 'members'}. Add to ${made.name} whoever belongs there.`;
    return { data: { ...partnerRecord(store, made, outlet), ...(warning && { warning }) } };
  });

  routes.patch(`${path}/:partnerId`, (call) => {
    const { outlet, partner, user } = atPartner(services, call, 'partners:update');
    // If the flag is left out, the partner stays on or off as it was.
    const is_active = optionalFlag(call.body, 'is_active') ?? isOn(partner);
    const { name = partner.name } = call.body;
    const isTwin = (row: Row) =>
      row.id !== partner.id &&
      row.name === name &&
      (row.parent_partner_id ?? null) === (partner.parent_partner_id ?? null);
    // The check runs only when the name really changes, so other fields can be patched without it.
    if (name !== partner.name && partnersOf(store, outlet.merchant_id).some(isTwin))
      throw conflict(`There is a partner named ${name} already.`, { code: 'PARTNER_EXISTS' });
    const saved = store.change({ userId: user.id }, (write) =>
      putFields(write, String(partner.id), outlet.merchant_id, call.body, { is_active }),
    );
    return { data: partnerRecord(store, saved, outlet) };
  });

  routes.put(`${path}/:partnerId/delivery`, (call) => {
    const { outlet, partner, user } = atPartner(services, call, 'partners:update');
    const delivery = readDelivery(call.body);
    // Delivery terms go into the details row alone; the `partners` row read above is still current
    // for the answer.
    store.change({ userId: user.id }, (write) =>
      write.put('partner_details', { id: String(partner.id), merchant_id: outlet.merchant_id, delivery }),
    );
    return { data: partnerRecord(store, partner, outlet) };
  });

  routes.put(`${path}/:partnerId/outlet`, (call) => {
    const { outlet, partner, user } = atPartner(services, call, 'partners:update');
    // Unlike the patch above, leaving the flag out here means on.
    const is_active = optionalFlag(call.body, 'is_active') ?? true;
    store.change({ userId: user.id }, (write) => putAtOutlet(write, store, partner, outlet.id, { is_active }));
    return { data: partnerRecord(store, partner, outlet) };
  });

  routes.put(`${path}/:partnerId/outlet-book`, (call) => {
    const { outlet, partner, user } = atPartner(services, call, 'partners:update');
    const asked = optionalText(call.body, 'price_book_id');
    // A named book must be found for this outlet before anything is written. No id passes null on,
    // which stands for no book at this outlet.
    const book = asked ? ownRow(store, outlet, 'price_books', asked, 'price book') : undefined;
    store.change({ userId: user.id }, (write) =>
      setBookAt(write, store, partner, outlet, book ? String(book.id) : null),
    );
    // The row is read afresh after the change, so that the answer doesn't rest on the copy from
    // before it.
    return { data: partnerRecord(store, store.get('partners', String(partner.id)) ?? partner, outlet) };
  });
}

/** By the same rules as the form that it comes from. */
function readDelivery(body: Input): Row {
  // Anything but a list counts as no weekdays. Numbers may come as text, and repeats and days
  // outside 1 to 7 are dropped: ['3', 3, 9] becomes [3].
  const days = Array.isArray(body.weekdays) ? body.weekdays.map(Number) : [];
  const whole = (key: string) => optionalNumber(body, key, { min: 0, max: 1000 }) ?? 0;
  // Laid out as the form keeps it, with numbers as text and '' for what is absent, since the
  // shared validation expects that shape. Times are cut to five characters, so 09:30:00 becomes
  // 09:30.
  const form = {
    ...partnerDeliveryDraft(),
    weekdays: [...new Set(days)].filter((day) => Number.isInteger(day) && day >= 1 && day <= 7),
    intervalWeeks: String(whole('interval_weeks')),
    anchorDate: optionalText(body, 'anchor_date') ?? '',
    cutoffDays: String(whole('cutoff_days_before')),
    cutoffTime: optionalText(body, 'cutoff_time')?.slice(0, 5) ?? '',
    address1: optionalName(body, 'address_line1') ?? '',
    address2: optionalName(body, 'address_line2') ?? '',
    city: optionalName(body, 'city') ?? '',
    region: optionalName(body, 'region') ?? '',
    digitalAddress: optionalName(body, 'digital_address') ?? '',
  };
  const errors: Record<string, string> = validatePartnerDelivery(form);
  // The first error serves as the message, while all of them go along by field.
  const [first] = Object.values(errors);
  if (first) throw badRequest(first, { errors });
  const latitude = optionalNumber(body, 'latitude', { min: -90, max: 90 });
  const longitude = optionalNumber(body, 'longitude', { min: -180, max: 180 });
  // A position needs both halves; a latitude without a longitude is stored as no pin.
  const pin = latitude === undefined || longitude === undefined ? null : { latitude, longitude };
  return { ...partnerDeliveryInput({ ...form, pin }) };
}
