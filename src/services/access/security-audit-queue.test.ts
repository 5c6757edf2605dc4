/*
 * Runs the queue against a test server with a cashier signed in, then compares the counts each
 * flush returns with the events the server stored.
 */
import { expect, it } from 'vitest';
import { withSignedInCashier } from '@/services/session/testing';
import { enqueueSecurityAuditEvent, flushSecurityAuditQueue } from './security-audit-queue';

const server = withSignedInCashier();
const reported = () => server().store.all('audit_events').length;

const failUnlock = (attempt: number) =>
  enqueueSecurityAuditEvent({
    action: 'session_unlock_fail',
    entityType: 'session',
    payload: { failed_attempts: attempt },
  });

it('keeps the newest 50 events, and sends them in batches that a failure leaves whole', async () => {
  for (let attempt = 1; attempt <= 52; attempt += 1) await failUnlock(attempt);
  server().faults.next(/audit-events/, { kind: 'status', status: 403 });
  expect(await flushSecurityAuditQueue()).toEqual({ sent: 0, remaining: 50 });
  expect(await flushSecurityAuditQueue()).toEqual({ sent: 20, remaining: 30 });

  // The wipe is the 31st event waiting and its own flush sends 20, which leaves 11 for the next
  // call; 20 + 20 + 11 makes the 51 stored.
  const wipe = { action: 'device_wipe', entityType: 'device', flush: true } as const;
  await enqueueSecurityAuditEvent(wipe);
  expect(await flushSecurityAuditQueue()).toEqual({ sent: 11, remaining: 0 });
  expect(reported()).toBe(51);
});
