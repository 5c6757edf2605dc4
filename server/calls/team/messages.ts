/*
 * Lets an outlet's staff write to each other and records what each recipient did with a message. A
 * message is one row, and every recipient has a receipt whose id is made from the message and the
 * member, so the inbox, the unread count, the steps and the stats all work from the same two
 * tables. Sending checks the right, the texts and the recipients before anything is written. A
 * step stamps the caller's own receipt, while deletion stamps the message itself and so takes it
 * out of inboxes and sent lists together.
 */
import { randomUUID } from 'node:crypto';
import { type AtOutlet, atNamedOutlet, atOutlet, ownRow, signedIn } from '../../auth/access';
import { awaitsJob } from '../../auth/roles';
import { MESSAGE_PRIORITIES, postMessage, receiptId } from '../../books/messages';
import type { MemberRow, Row } from '../../data/rows';
import { badRequest, forbidden, notFound } from '../../http/errors';
import { type Input, oneOf, requiredText, textList } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/** Whoever leads a team may write to it. */
const MAY_SEND = 'staff:read';
/**
 * Counted as JavaScript string length, where some emoji take two or more. The keys also limit
 * which fields boundedText accepts.
 */
const LONGEST = { subject: 200, body: 10_000 };
const INBOX_LIMIT = 200;

/** What each step of a recipient stamps. The first time stands. */
const STEPS = { read: ['read_at'], acknowledge: ['read_at', 'acknowledged_at'], dismiss: ['dismissed_at'] };

/**
 * The sort is stable, so of two rows with the same created_at the one that the store lists later
 * comes first. Reversing makes a copy, which leaves the given array as it was.
 */
const newestFirst = (rows: Row[]) =>
  rows.toReversed().sort((a, b) => String(b.created_at).localeCompare(String(a.created_at)));

/** Announcements among an outlet's staff. */
export function messageCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  const messagesOf = (storeId: string) =>
    newestFirst(store.ofOutlet('staff_messages', storeId).filter((row) => !row.deleted_at));
  const receiptsOf = (message: Row) =>
    store.ofOutlet('message_receipts', String(message.store_id)).filter((row) => row.message_id === message.id);

  // The sender's name is looked up at each reading and not taken from the message, so a later
  // change of name shows on old messages too.
  function recordOf(message: Row): Row {
    const sender = store.get('users', String(message.sender_user_id));
    return { ...message, sender_first_name: sender?.first_name ?? null, sender_last_name: sender?.last_name ?? null };
  }

  // Having a receipt is what makes a message somebody's. A message without one for this member is
  // dropped by returning an empty list to flatMap, which also keeps senders from finding their own
  // messages here.
  function inboxOf({ outlet, member }: AtOutlet): Row[] {
    return messagesOf(outlet.id).flatMap((message) => {
      const receipt = store.get('message_receipts', receiptId(message.id, member.id));
      if (!receipt) return [];
      const { read_at, acknowledged_at, dismissed_at } = receipt;
      return { ...recordOf(message), read_at, acknowledged_at, dismissed_at };
    });
  }

  // Senders are compared by user and not by member. The outlet's owner passes for anybody's
  // message, and others get 403.
  function sentBy(at: AtOutlet, id: unknown): Row {
    const message = ownRow(store, at.outlet, 'staff_messages', id, 'message');
    if (message.sender_user_id !== at.user.id && at.member.role !== 'owner') {
      throw forbidden('This message is somebody else’s.');
    }
    return message;
  }

  function recipientsFrom(body: Input, sender: MemberRow): MemberRow[] {
    const team = store
      .ofOutlet('store_members', sender.store_id)
      .filter((member) => member.status === 'active' && member.id !== sender.id);
    const named = textList(body, 'recipientMemberIds');
    // The team holds active members other than the sender, so naming a suspended colleague or
    // oneself is refused as well. One wrong id refuses the whole message instead of being skipped.
    if (named.some((id) => !team.some((member) => member.id === id)))
      throw badRequest('A recipient is not on this team.');
    // Without names, members who still await a job are left out, but naming them reaches them.
    // With a cashier and a newcomer without a job, an unnamed message goes to 1 person, and one
    // that names both goes to 2.
    const recipients = team.filter((member) => (named.length > 0 ? named.includes(member.id) : !awaitsJob(member)));
    if (recipients.length === 0) throw badRequest('There is nobody to send this to.');
    return recipients;
  }

  routes.get('/messages/inbox', (call) => {
    const { query } = call;
    // Read messages stay unless includeRead is exactly "false", and dismissed ones go unless
    // includeDismissed is exactly "true".
    const messages = inboxOf(atNamedOutlet(services, call))
      .filter((message) => !message.read_at || query.get('includeRead') !== 'false')
      .filter((message) => !message.dismissed_at || query.get('includeDismissed') === 'true');
    // A missing limit, a word, 0 and a negative number all fail the test above zero, so
    // INBOX_LIMIT applies.
    const limit = Number(query.get('limit'));
    return { messages: messages.slice(0, limit > 0 ? limit : INBOX_LIMIT) };
  });

  // Counts over the whole inbox, without the cut at INBOX_LIMIT. A message that was dismissed
  // unread no longer counts.
  routes.get('/messages/unread-count', (call) => ({
    count: inboxOf(atNamedOutlet(services, call)).filter((message) => !message.read_at && !message.dismissed_at).length,
  }));

  routes.get('/messages/sent', (call) => {
    const { outlet, user } = atNamedOutlet(services, call);
    const sent = messagesOf(outlet.id).filter((message) => message.sender_user_id === user.id);
    return {
      messages: sent.slice(0, INBOX_LIMIT).map((message) => {
        const receipts = receiptsOf(message);
        const read = receipts.filter((receipt) => receipt.read_at);
        return { ...recordOf(message), recipient_count: receipts.length, read_count: read.length };
      }),
    };
  });

  routes.post('/messages', (call) => {
    const { member, user } = atNamedOutlet(services, call, MAY_SEND);
    const { body } = call;
    const announcement = {
      id: randomUUID(),
      subject: boundedText(body, 'subject'),
      body: boundedText(body, 'body'),
      priority: oneOf(body, 'priority', MESSAGE_PRIORITIES),
    };
    // Stands outside the store change, so a refused recipient leaves nothing written.
    const recipients = recipientsFrom(body, member);
    const message = store.change({ userId: user.id }, (write) => postMessage(write, member, recipients, announcement));
    return { message: recordOf(message) };
  });

  for (const [step, columns] of Object.entries(STEPS)) {
    routes.post(`/messages/:id/${step}`, (call) => {
      const { outlet, member, user } = atNamedOutlet(services, call);
      const message = ownRow(store, outlet, 'staff_messages', call.params.id, 'message');
      const receipt = store.get('message_receipts', receiptId(message.id, member.id));
      if (!receipt) throw notFound('There is no such message.');
      // A column that is already stamped keeps its value. If a message was read at 09:00 and is
      // acknowledged at 10:00, read_at stays 09:00 and acknowledged_at becomes 10:00.
      const stamps = Object.fromEntries(columns.map((column) => [column, receipt[column] ?? now().toISOString()]));
      store.change({ userId: user.id }, (write) => write.put('message_receipts', { id: receipt.id, ...stamps }));
      return {};
    });
  }

  routes.get('/messages/:id/stats', (call) => {
    // Comes before the lookup, so that nobody without a session can learn from the answer which
    // message ids exist.
    signedIn(services, call);
    // The call names no outlet, so the message tells which one the caller has to belong to.
    const storeId = store.get('staff_messages', String(call.params.id))?.store_id;
    if (typeof storeId !== 'string') throw notFound('There is no such message.');
    const message = sentBy(atOutlet(services, call, storeId), call.params.id);
    return {
      recipients: receiptsOf(message).map(({ member_id, user_id, read_at, acknowledged_at }) => {
        const user = store.get('users', String(user_id));
        // Missing parts are dropped before joining, which avoids a stray space. If nothing is
        // left, the empty text gives way to the username.
        const name = [user?.first_name, user?.last_name].filter(Boolean).join(' ') || user?.username;
        return { member_id, name, read_at, acknowledged_at };
      }),
    };
  });

  routes.delete('/messages/:id', (call) => {
    const at = atNamedOutlet(services, call);
    const { id } = sentBy(at, call.params.id);
    // The row stays and only gets a time. Its receipts are not touched, since messagesOf already
    // leaves the message out.
    store.change({ userId: at.user.id }, (write) =>
      write.put('staff_messages', { id, deleted_at: now().toISOString() }),
    );
    return {};
  });
}

function boundedText(body: Input, key: keyof typeof LONGEST): string {
  const text = requiredText(body, key);
  // The limit itself still passes: a subject of 200 characters is accepted and one of 201 is
  // refused.
  if (text.length <= LONGEST[key]) return text;
  throw badRequest(`${key} has at most ${LONGEST[key]} characters.`, { errors: { [key]: 'too long' } });
}
