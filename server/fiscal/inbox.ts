/*
 * Works out what an outlet has to know of its fiscal events: which need a person, which are still
 * under way, and the sums in cents for the tax picture. Every event is copied with its reason
 * first, and the lists and sums are then taken from those copies, so nothing is written to the
 * store.
 */
import { taxPictureOf } from '../../src/lib/fiscal/inbox';
import type { Row } from '../data/rows';
import type { Store } from '../data/store';
import { isInFlight } from './documents';

const HOUR_MS = 60 * 60_000;

/**
 * The status is looked at first, so a failed event that also wants a reprint gives 'failed'. Null
 * means that nobody has to act.
 */
function reasonOf(event: Row, staleBefore: number): string | null {
  if (event.status === 'failed' || event.status === 'callback_needed') return event.status;
  if (event.reprint_needed) return 'reprint_needed';
  // A created_at that can't be parsed gives NaN, and such an event is never stale.
  return isInFlight(event) && Date.parse(String(event.created_at)) <= staleBefore ? 'stale' : null;
}

const centsOf = (events: readonly Row[], docType: string) =>
  events.reduce((sum, event) => sum + (event.doc_type === docType ? Number(event.amount_cents) : 0), 0);

/** Everything since the outlet switched e-VAT on, newest first. */
export function fiscalInboxOf(store: Store, storeId: string, staleHours: number) {
  const setUp = store.get('fiscal_credentials', storeId);
  // At 12:00 with staleHours 2, whatever was created up to 10:00 is old enough.
  const staleBefore = store.now().getTime() - staleHours * HOUR_MS;
  const events = store
    .ofOutlet('fiscal_events', storeId)
    .map((event): Row => ({ ...event, needs_you_reason: reasonOf(event, staleBefore) }))
    .sort((a, b) => String(b.created_at).localeCompare(String(a.created_at)));
  const stamped = events.filter(({ status }) => status === 'stamped');
  return {
    mode: setUp?.enabled ? setUp.mode : null,
    enabled: setUp?.enabled === true,
    needs_you: events.filter((event) => event.needs_you_reason),
    in_flight: events.filter((event) => !event.needs_you_reason && isInFlight(event)),
    tax_picture: taxPictureOf({
      collected_cents: centsOf(events, 'sale'),
      refunds_cents: centsOf(events, 'refund'),
      credit_notes_cents: centsOf(events, 'credit_note'),
      stamped_cents: centsOf(stamped, 'sale') - centsOf(stamped, 'refund') - centsOf(stamped, 'credit_note'),
    }),
  };
}
