/*
 * Names the record behind a review item and says how much it was for and when. titleOf picks a
 * rule by entity type; the rules prefer this phone's payload to the saved version, and fall back
 * to a general name when nothing usable is found. Days and times are read in UTC, so the words
 * don't shift with the device's time zone.
 */
import { MONTHS } from '@/lib/dates/date-only';
import { outboxKind } from '@/lib/sync/outbox/kinds';
import type { ReviewItem } from '@/services/sync/outbox';
import { isNeverDiscarded } from '@/services/sync/outbox/wording/upload-rules';
import { customerSides } from './customer-change';
import { asName, asTime, clean, firstClean, formatPrice, moneyRecord, named, type Side } from './values';

/**
 * A type that outboxKind doesn't know is called “Change”.
 */
export const entityTypeLabel = (entityType: string): string => outboxKind(entityType)?.names[0] ?? 'Change';

/**
 * Indexed by getUTCDay, which counts from Sunday as 0.
 */
const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];

const dayAndMonth = (time: Date) => `${time.getUTCDate()} ${MONTHS[time.getUTCMonth()]}`;

export function titleOf(item: ReviewItem): string {
  if (item.entityType === 'agent_visits') return visitTitle(item);
  if (item.entityType === 'agent_duty_sessions') return dutyTitle(item);
  if (item.entityType === 'customers') return customerTitle(item);
  return isNeverDiscarded(item.entityType) ? moneyTitle(item) : recordTitle(item);
}

function visitTitle({ localPayload, serverSnapshot, facts, entityLabel }: ReviewItem): string {
  // A label of just “visit” or “Shop visit” names no shop and would give “Visit at visit”. From a
  // label like “Visit at Ama” the prefix is cut below, so the title doesn't say it twice.
  const label = /^(?:shop )?visit$/i.test(entityLabel.trim()) ? null : asName(entityLabel);
  const shop =
    firstClean(localPayload?.customer_name, serverSnapshot?.customer_name, facts?.customerName) ??
    label?.replace(/^visit at\s+/i, '');
  return shop ? `Visit at ${shop}` : 'Shop visit';
}

function dutyTitle({ localPayload, serverSnapshot }: ReviewItem): string {
  // A check-in of 2025-03-03T23:30:00Z gives “Duty day · Mon 3 Mar”; without a readable time the
  // title is “Duty day” alone.
  const time = asTime(firstClean(localPayload?.checkin_at, serverSnapshot?.checkin_at));
  return time ? `Duty day · ${WEEKDAYS[time.getUTCDay()]} ${dayAndMonth(time)}` : 'Duty day';
}

function customerTitle(item: ReviewItem): string {
  // Reads the sides through customerSides so that a name held only in the conflict hint is found
  // too.
  const { local, saved } = customerSides(item);
  const name = named(local) ?? named(saved) ?? clean(item.facts?.customerName) ?? asName(item.entityLabel);
  // Eight characters of the id tell nameless customers apart; the outer trim drops the trailing
  // space if the id is blank.
  return name ?? `Customer ${item.entityId.trim().slice(0, 8)}`.trim();
}

const LEDGER_TITLES: Partial<Record<string, string>> = { payment: 'Customer payment', charge: 'Customer charge' };

function moneyTitle({ entityType, localPayload, serverSnapshot, facts }: ReviewItem): string {
  const [local, saved] = [moneyRecord(localPayload), moneyRecord(serverSnapshot)];
  // Gives false for other entity types and undefined for an unlisted ledger type. The || on the
  // next line catches both, where ?? would let false through.
  const ledgerTitle = entityType === 'credit_transactions' && LEDGER_TITLES[firstClean(local?.type, saved?.type) ?? ''];
  const title = ledgerTitle || entityTypeLabel(entityType);
  const customer = asName(firstClean(local?.customer_name, saved?.customer_name, facts?.customerName));
  return customer ? `${title} · ${customer}` : title;
}

function recordTitle(item: ReviewItem): string {
  const { entityType, entityId, entityLabel, localPayload: local, serverSnapshot: saved, facts } = item;
  const name = named(local) ?? named(saved) ?? firstClean(local?.product_name, saved?.product_name, facts?.productName);
  // A label built from the type or the id is no name. For the id 1a2b3c4d-0000, a label that ends
  // in “1a2b3c4d…” is passed over and the title becomes “This …” with the kind.
  const isMadeOfId = entityLabel.startsWith(`${entityType} `) || entityLabel.endsWith(`${entityId.slice(0, 8)}…`);
  return (
    asName(name) ?? (isMadeOfId ? null : asName(entityLabel)) ?? `This ${entityTypeLabel(entityType).toLowerCase()}`
  );
}

/** How much, and when. */
export function subtitleOf(item: ReviewItem): string | null {
  const [local, saved] = [moneyRecord(item.localPayload), moneyRecord(item.serverSnapshot)];
  // Records that aren't money get false here, which the filter at the end drops. The total from
  // facts is a last resort, after both versions.
  const money = isNeverDiscarded(item.entityType) && (moneyOf(local) ?? moneyOf(saved, item.facts?.totalCents));
  // The record's own time comes first; the queue's times stand in only when neither version has
  // one.
  const time = asTime(timeOf(local) ?? timeOf(saved) ?? item.updatedAt ?? item.lastConflictAt);
  // Characters 11 to 15 of the ISO text are hours and minutes: 2025-03-03T14:05:09.000Z gives “3
  // Mar 2025, 14:05”.
  const when = time && `${dayAndMonth(time)} ${time.getUTCFullYear()}, ${time.toISOString().slice(11, 16)}`;
  return [money, when].filter(Boolean).join(' · ') || null;
}

/**
 * The ?? chain lets an amount of 0 stand as the amount; || would pass it over for the next field.
 */
const moneyOf = (side: Side, fallback?: unknown) =>
  formatPrice(side?.amount_cents ?? side?.total_cents ?? side?.cash_counted_cents ?? fallback, clean(side?.currency));

const timeOf = (side: Side) => clean(side?.created_at ?? side?.placed_at ?? side?.period_end ?? side?.started_at);
