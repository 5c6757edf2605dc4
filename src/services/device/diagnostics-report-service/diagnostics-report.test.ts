import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import * as db from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { notificationHistoryService } from '@/services/messages/notification-history';
import { recordPrinterDiag } from '@/services/printing/printers/diagnostics';
import { withSignedInCashier } from '@/services/session/testing';
import { useAuthStore } from '@/stores/auth-store';
import { useSyncAnomalyStore } from '@/stores/sync-anomaly-store';
import { TINY } from '../../../../server/testing';
import { goOffline, goOnline } from '../../../../test/offline';
import {
  buildDiagnosticReportFile,
  buildDiagnosticsBundle,
  enqueueSyncDeadLetterSupportReports,
  flushDiagnosticOutbox,
  getDiagnosticOutboxCount,
  stopDiagnosticFlushListeners,
  submitDiagnosticReport,
  uploadDiagnosticAttachment,
} from './index';
import { readDiagnosticOutbox } from './outbox';

const { storeId } = TINY;
const PATH = '/support/diagnostic-reports';

const server = withSignedInCashier();
const arrived = () => server().store.all('diagnostic_reports');
const passTime = (ms: number) => vi.setSystemTime(Date.now() + ms);

beforeEach(() => vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => {
  stopDiagnosticFlushListeners();
  vi.useRealTimers();
});

describe('a problem report', () => {
  it('reaches support with a ticket, and can be saved and added to afterwards', async () => {
    vi.spyOn(console, 'log').mockReturnValue();
    recordPrinterDiag('info', 'discovery.done', '0 printers found');
    await useSyncAnomalyStore.getState().triggerAnomaly({ storeId, pendingErrorsCount: 3 });
    const subject = { type: 'sale', id: 'S1' };
    const note = `  ${'x'.repeat(1500)} `;
    const result = await submitDiagnosticReport({ note, subject, extraBundle: { cart: { lines: 2 } } });
    expect(result).toMatchObject({ sent: true, queued: false, pendingCount: 0, ticket: expect.stringMatching(/^DR-/) });
    const [received] = arrived();
    expect(received?.report).toMatchObject({
      client_note: 'x'.repeat(1000),
      subject_type: 'sale',
      report_kind: 'device',
      device_id: expect.any(String),
      payload: {
        store: { id: storeId, name: 'Tiny Shop' },
        cart: { lines: 2 },
        session: { userId: TINY.cashier.id },
        sync: { engine: { syncInProgress: false }, outbox: { queueDepth: 0 } },
        differences: { pendingErrorsCount: 3 },
        printers: { events: [{ code: 'discovery.done' }] },
      },
    });
    const file = JSON.parse((await buildDiagnosticReportFile(result.clientReportId)) ?? '{}');
    expect(file).toMatchObject({ format: 'vesk-diagnostic-report', store_id: storeId, subject });
    const reportId = result.reportId ?? '';
    expect(await uploadDiagnosticAttachment({ reportId, base64: 'AAAA', storeId })).toEqual({ id: expect.any(String) });
  });

  it('waits on the device while there is no network', async () => {
    goOffline();
    const result = await submitDiagnosticReport({ note: ' ' });
    expect(result).toMatchObject({ queued: true, sent: false, pendingCount: 1, ticket: null });
    expect(await readDiagnosticOutbox()).toMatchObject([{ note: null, attempts: 0 }]);
    goOnline(server().url);
    const { sent, tickets } = await flushDiagnosticOutbox();
    expect([sent, tickets.size, await getDiagnosticOutboxCount()]).toEqual([1, 1, 0]);
    // The sheet that promised the number has long been closed.
    const [ticket] = tickets.values();
    expect(await notificationHistoryService.getAll()).toMatchObject([{ body: `Ticket ${ticket}` }]);
  });

  it('is tried again after a growing wait, and once only when an answer was lost', async () => {
    server().faults.next(PATH, { kind: 'status', status: 500, body: { error: 'e'.repeat(300) } });
    expect(await submitDiagnosticReport()).toMatchObject({ queued: true });
    expect(await readDiagnosticOutbox()).toMatchObject([{ attempts: 1, lastError: `${'e'.repeat(240)}…` }]);
    passTime(4999);
    expect(await flushDiagnosticOutbox()).toMatchObject({ sent: 0, remaining: 1 });
    passTime(1);
    server().faults.next(PATH, { kind: 'answer-lost' });
    expect(await flushDiagnosticOutbox()).toMatchObject({ sent: 0, remaining: 1 });
    passTime(10_000);
    const { sent, tickets } = await flushDiagnosticOutbox();
    expect([sent, tickets.size, arrived().length]).toEqual([1, 0, 1]);
  });

  it('is not lost when it is made while others are sent', async () => {
    server().faults.next(PATH, { kind: 'slow', ms: 300 });
    const first = submitDiagnosticReport({ note: 'first' });
    const post = vi.spyOn(server().faults, 'take');
    await vi.waitFor(() => expect(post).toHaveBeenCalledWith(PATH));
    const second = await submitDiagnosticReport({ note: 'second' });
    expect(await first).toMatchObject({ sent: true });
    expect(second).toMatchObject({ queued: true, pendingCount: 1 });
    expect(await flushDiagnosticOutbox()).toMatchObject({ sent: 1, remaining: 0 });
  });

  it('needs an outlet', async () => {
    await secureStorage.clear();
    useAuthStore.setState({ currentStoreId: null, selectedStore: null });
    await expect(submitDiagnosticReport()).rejects.toThrow(/^Choose an outlet/);
  });
});

it('says what fails on the device, and no secret', async () => {
  vi.spyOn(db, 'withLocalDb').mockRejectedValue(new Error('disk I/O error'));
  const bundle = await buildDiagnosticsBundle({ storeId, includeLogs: true });
  expect(bundle.database).toEqual({ error: 'disk I/O error' });
  expect(bundle.network).toMatchObject({ isOnline: true });
  const text = JSON.stringify(bundle);
  for (const secret of [await secureStorage.getAuthToken(), await secureStorage.getRefreshToken()]) {
    expect(text).not.toContain(secret);
  }
});

it('reports by itself what the device could not apply, for the open outlet', async () => {
  const row = { id: 'd1', table_name: 'products', operation: 'update', error_message: '', replay_count: 6 };
  await enqueueSyncDeadLetterSupportReports([]);
  await enqueueSyncDeadLetterSupportReports([row]);
  expect(arrived()).toHaveLength(1);
  expect(arrived()[0]?.report).toMatchObject({
    client_note: 'Auto: 1 sync dead-letter row(s) exhausted after 6 online replay attempts.',
    payload: { syncDeadLettersExhausted: [{ id: 'd1', table: 'products', lastError: null, replayCount: 6 }] },
  });
  useAuthStore.setState({ currentStoreId: null });
  await enqueueSyncDeadLetterSupportReports([row]);
  expect(arrived()).toHaveLength(1);
});
