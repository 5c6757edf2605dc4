/*
 * Sends a text to chosen customers of a department and keeps a record of each send. One call
 * reviews who can be reached, two read past sends, and the last one sends. That call works out the
 * recipients afresh, so the review is only a preview. The record under the caller's id holds who
 * has been told, and a repeat reaches only people who are not on it yet.
 */
import { recipientsOf, SMS_SLOTS } from '../../books/customers/department-texts';
import type { Row } from '../../data/rows';
import { badRequest, conflict, notFound } from '../../http/errors';
import { oneOf, requiredName, textList } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { atInstitution, LONGEST_TEXT, MANAGE_INSTITUTIONS } from './institutions';

const MOST_LISTED = 100;

/** Texts to the customers of a department. The gateway is whoever runs this server: it prints them. */
export function departmentTextCalls(routes: Router, services: Services): void {
  const { store, deliver, now } = services;
  const path = '/institutions/:id/departments/:departmentId/sms';

  // The department must belong to the institution in the path, and neither may be deleted. All of
  // these cases give the same 404.
  function atDepartment(call: Call) {
    const at = atInstitution(services, call, MANAGE_INSTITUTIONS);
    const department = store.get('departments', String(call.params.departmentId));
    const isThere = department?.institution_id === at.institution.id && !department?.deleted_at;
    if (!department || !isThere || at.institution.deleted_at) throw notFound('There is no such department.');
    return { ...at, department };
  }
  const messageIn = ({ body }: Call) => requiredName(body, 'message', LONGEST_TEXT);
  // Lists and the answer to a send leave the recipients out; only the call for a single send
  // returns them.
  const summaryOf = ({ recipients: _, ...send }: Row) => send;

  routes.post(`${path}/recipients`, (call) => {
    const { outlet, department } = atDepartment(call);
    const message = messageIn(call);
    return { department_name: department.name, message, ...recipientsOf(store, outlet, department.id) };
  });

  routes.get(path, (call) => {
    const { department } = atDepartment(call);
    const sends = store.having('department_texts', 'department_id', department.id);
    // Sorts a copy, newest first, so the cut to 100 drops the oldest.
    const newest = sends.toSorted((a, b) => (String(a.created_at) < String(b.created_at) ? 1 : -1));
    return { data: newest.slice(0, MOST_LISTED).map(summaryOf) };
  });

  routes.get(`${path}/:sendId`, (call) => {
    const { department } = atDepartment(call);
    const send = store.get('department_texts', String(call.params.sendId));
    if (send?.department_id !== department.id) throw notFound('There is no such message.');
    return send;
  });

  // Whoever has the text already gets no second one, however often the send comes again under its id.
  routes.post(path, (call) => {
    const { outlet, department, user } = atDepartment(call);
    const { body } = call;
    const id = requiredName(body, 'id');
    const message = messageIn(call);
    // A set, so an id sent twice counts once in the numbers below.
    const asked = new Set(textList(body, 'recipient_ids'));
    if (asked.size === 0) throw badRequest('Choose who gets the message.');
    const before = store.get('department_texts', id);
    // An id stands for one text to one department. Another text under it would leave a record that
    // is wrong for those told before.
    if (before && (before.department_id !== department.id || before.content_snapshot !== message))
      throw conflict('This message was sent with another text.', { code: 'SEND_CHANGED' });

    const told = Array.isArray(before?.recipients) ? before.recipients : [];
    const toldIds = new Set(told.map((one) => Object(one).id));
    // Looked up again at the time of sending, and only people who were asked for are kept.
    const open = recipientsOf(store, outlet, department.id).recipients.filter((one) => asked.has(one.id));
    const due = open.filter((one) => !toldIds.has(one.id));
    // Those told before stay on the record when a later send names only others.
    const recipients = [...told, ...due.map((one) => ({ ...one, status: 'delivered' }))];
    // Somebody who has left the department or changed their number since the review.
    const lost = [...asked].filter((one) => !toldIds.has(one) && !due.some((recipient) => recipient.id === one)).length;
    // If Abena was told before and Kojo and Nobody are asked for now, with no number for Nobody,
    // one is lost and two are recorded: partial, with 3 requested and 2 submitted.
    const status = lost === 0 ? 'delivered' : recipients.length > 0 ? 'partial' : 'failed';
    // Recorded before the texts go out, so a send that is repeated afterwards finds these people
    // as told.
    const send = store.change({ userId: user.id }, (write) =>
      write.put('department_texts', {
        id,
        store_id: outlet.id,
        institution_id: department.institution_id,
        department_id: department.id,
        slot_key: oneOf(body, 'slot_key', SMS_SLOTS),
        content_snapshot: message,
        hubtel_status: status,
        requested_count: recipients.length + lost,
        submitted_count: recipients.length,
        failed_count: lost,
        recipients,
        created_at: before?.created_at ?? now().toISOString(),
        sent_by: user.id,
      }),
    );
    // Only the newly added people, never the whole record.
    for (const { normalized_phone } of due) deliver({ to: normalized_phone, text: message });
    return summaryOf(send);
  });
}
