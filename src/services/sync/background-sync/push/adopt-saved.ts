/*
 * Hands the server's answers to the services that keep the matching local records: stock,
 * customers, field work, short supplies and van counts. `adoptSavedResults` awaits these steps one
 * after the other over the same list, and rows are picked by their entity type. Field work, short
 * supplies and van counts each have their own catch here, so a failure is logged and the next step
 * still runs.
 */
import { splitCorrectionNotice } from '@/lib/sync/push/push-result';
import type { ServerRow } from '@/lib/values/server-row';
import { adoptServerDutySessions, dutyRowsFromPushResult } from '@/services/field/duty-days';
import { adoptPushedVisits } from '@/services/field/visit-status';
import { showKeptNotice } from '@/services/messages/kept-notice';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { adoptPushedVanSettlement } from '@/services/stock/vans';
import { adoptServerCodShortSupplyRow } from '@/services/sync/outbox';
import { adoptCustomerVersionFromPush } from './adopt-customer';
import { adoptServerStock } from './adopt-stock';
import type { AnsweredRow } from './types';

/** Brings this device's own records in line with what the server made of saved changes. Never fails for one of them. */
export async function adoptSavedResults(saved: readonly AnsweredRow[]): Promise<void> {
  for (const answer of saved) noteDeletedOnServerResult(answer);
  // Gets the whole list, because it also looks at repeated answers for rows that aren't stock
  // movements.
  await adoptServerStock(saved);

  // The filter is needed: `adoptCustomerVersionFromPush` doesn't check the entity type itself and
  // would take any answer with a numeric version for a customer's.
  await adoptCustomerVersionFromPush(saved.filter(({ row }) => row.entity_type === 'customers'));

  await adoptFieldWork(saved);

  for (const { row, result } of saved) {
    if (row.entity_type === 'credit_transactions') await adoptShortSupply(result.row);
    if (row.entity_type === 'van_settlements') await adoptVanCount(result.row);
    // Asked for every entity type, since the notice depends only on whether the answer carries a
    // correction.
    const notice = splitCorrectionNotice(result.correction);
    if (notice) showKeptNotice({ title: 'Payment re-applied', message: notice });
  }
}

/** The server may have kept an earlier end, or closed another open day of the same rep. */
async function adoptFieldWork(saved: readonly AnsweredRow[]): Promise<void> {
  const answersOf = (type: string) => saved.flatMap(({ row, result }) => (row.entity_type === type ? [result] : []));
  try {
    // Answers without a row are dropped. Visits share one try with the duty days, so when the
    // visits fail, the days of this push are not adopted either.
    await adoptPushedVisits(answersOf('agent_visits').flatMap(({ row }) => (row ? [row] : [])));
    await adoptServerDutySessions(answersOf('agent_duty_sessions').flatMap(dutyRowsFromPushResult));
  } catch (error) {
    console.warn('[backgroundSync] Failed to adopt visits and days after push', error);
  }
}

/**
 * The catch is here and not around the loop, so one amount that can't be adopted doesn't stop the
 * answers after it.
 */
async function adoptShortSupply(serverRow: ServerRow | undefined): Promise<void> {
  try {
    await adoptServerCodShortSupplyRow(serverRow);
  } catch (error) {
    console.warn('[backgroundSync] Failed to adopt a short-supply amount after push', error);
  }
}

async function adoptVanCount(serverRow: ServerRow | undefined): Promise<void> {
  try {
    await adoptPushedVanSettlement(serverRow);
  } catch (error) {
    console.warn('[backgroundSync] Failed to adopt a van count after push', error);
  }
}

/** The change had nothing left to change. Whoever looks for it later finds out why it is gone. */
function noteDeletedOnServerResult({ row, result: { code, server_timestamp } }: AnsweredRow): void {
  // Leaves only a debug event in the notification history; no local record is changed here.
  if (code !== 'DELETED_ON_SERVER') return;
  notificationHistoryService.addDebugEvent({
    title: 'sync:deleted_on_server',
    body: `The server had already deleted this ${row.entity_type} record, so this change was not applied.`,
    data: {
      queueId: row.id,
      entityType: row.entity_type,
      entityId: row.entity_id,
      operation: row.operation,
      serverTimestamp: server_timestamp ?? null,
    },
  });
}
