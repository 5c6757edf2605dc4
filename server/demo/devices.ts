/*
 * Gives the demo team its devices and the messages its members have sent each other. Both lists
 * name people by job, which is looked up among the outlet's members. Their times are hours before
 * now, and goBack moves the store's clock there before something is written. The clock is put back
 * to now at the end.
 */
import { registerDevice } from '../books/devices';
import { type Announcement, postMessage, receiptId } from '../books/messages';
import type { Row } from '../data/rows';
import type { Shop, Trade } from './trade';

const HOUR = 3_600_000;

/**
 * Counts of what a device has not got through to the server; a missing one is taken as 0.
 */
interface Outbox {
  pending?: number;
  failed?: number;
  toReview?: number;
}

/** The last is what each still held when it was last heard of. */
const DEVICES: readonly [id: string, job: string, hoursAgo: number, columns: Row, outbox: Outbox][] = [
  ['5c1e90a7d2b4_android_TILL1', 'cashier', 0.5, { device_name: 'Front counter' }, {}],
  [
    '8b03f6c41e7a_web_OFFICE',
    'manager',
    3,
    { device_name: 'Back office laptop', platform: 'desktop' },
    { toReview: 1 },
  ],
  ['a2f0c86d93be_android_TILL3', 'supervisor', 5, { device_name: 'Second counter' }, { pending: 4 }],
  ['e60b17d5f8a3_android_STOCK', 'storekeeper', 27, { device_name: 'Stockroom phone' }, { pending: 1, failed: 2 }],
  [
    'd47a2e98c015_android_VAN1',
    'agent',
    20,
    { device_name: 'Van phone', push_quarantine_reason: 'manual' },
    { pending: 7 },
  ],
  ['19fe7b3a60cd_android_TILL2', 'supervisor', 12 * 24, { device_name: 'Lost tablet', status: 'blocked' }, {}],
];

/**
 * Entries to review are counted among the failed as well: the office laptop with toReview 1
 * reports one failed and one to review. Only pending or failed entries put the last push back to
 * waitingSince; with reviews alone it equals the report time.
 */
function healthReport({ pending = 0, failed = 0, toReview = 0 }: Outbox, at: string, waitingSince: string): Row {
  return {
    queue_report: { pending, failed: failed + toReview, oldestWaitingAt: pending > 0 ? waitingSince : null },
    pending_count: pending,
    failed_count: failed + toReview,
    needs_review_count: toReview,
    divergence_kinds: null,
    last_push_at: pending + failed > 0 ? waitingSince : at,
    last_pull_at: at,
    reported_at: at,
  };
}

/**
 * The id is left out because it is drawn when the message is posted. Sender and readers are given
 * as jobs.
 */
const MESSAGES: readonly (Omit<Announcement, 'id'> & { from: string; hoursAgo: number; readBy: string[] })[] = [
  {
    from: 'owner',
    hoursAgo: 5 * 24,
    readBy: ['manager', 'cashier', 'agent', 'storekeeper'],
    priority: 'normal',
    subject: 'Stock count on Saturday',
    body: 'We close at four on Saturday and count the whole floor. Please plan to stay until six.',
  },
  {
    from: 'manager',
    hoursAgo: 2 * 24,
    readBy: ['owner', 'cashier', 'agent', 'storekeeper'],
    priority: 'high',
    subject: 'Cheques need a phone number',
    body: 'Write the customer’s phone number on the back of every cheque before you put it into the drawer.',
  },
  {
    from: 'supervisor',
    hoursAgo: 4,
    readBy: ['manager'],
    priority: 'normal',
    subject: 'Receipt rolls are in the back office',
    body: 'A new carton came this morning. It is on the second shelf, behind the door.',
  },
];

/** The team's devices, one paused and one blocked, and what its people have written to each other. */
export function equipTeam({ store, write, random, setClock }: Trade, { outlet }: Shop, now: Date): void {
  const team = store.ofOutlet('store_members', outlet.id);
  const memberIn = (job: string) => team.find(({ role }) => role === job);
  // Moves the clock as well as returning the time, so the order of calls matters: what is written
  // next is dated by the latest one.
  const goBack = (hours: number) => {
    setClock(new Date(now.getTime() - hours * HOUR));
    return store.now().toISOString();
  };

  for (const [deviceId, job, hoursAgo, columns, outbox] of DEVICES) {
    // Asked for first, so that the clock ends at hoursAgo when the device is registered. For the
    // van phone that is 22 hours back, then 20.
    const waitingSince = goBack(hoursAgo + 2);
    const at = goBack(hoursAgo);
    const health = healthReport(outbox, at, waitingSince);
    // A device with a quarantine reason also gets the time it was paused, here the time of its
    // last report.
    const paused = columns.push_quarantine_reason ? { push_quarantined_at: at } : {};
    registerDevice(store, outlet.id, deviceId, String(memberIn(job)?.user_id), { ...columns, ...paused, health });
  }
  for (const { from, hoursAgo, readBy, ...message } of MESSAGES) {
    const sender = memberIn(from);
    if (!sender) continue;
    const id = random.id();
    // Sender and members come from the same array, so comparing the objects themselves is enough
    // to leave the sender out.
    const recipients = team.filter((member) => member !== sender);
    goBack(hoursAgo);
    postMessage(write, sender, recipients, { ...message, id });
    // Reading happens an hour after sending: a message from 4 hours ago is read 3 hours ago. An
    // hoursAgo below 1 would put the reading after now.
    const at = goBack(hoursAgo - 1);
    for (const reader of recipients.filter(({ role }) => readBy.includes(role))) {
      // Messages of high priority are also acknowledged, at the moment of reading; others keep
      // null.
      const acknowledged_at = message.priority === 'high' ? at : null;
      write.put('message_receipts', { id: receiptId(id, reader.id), read_at: at, acknowledged_at });
    }
  }
  setClock(now);
}
