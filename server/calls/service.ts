/*
 * Answers health probes and takes in what devices send about themselves: sync logs, audit events,
 * diagnostic reports and their attachments. Apart from the probe, each call needs a signed-in
 * user. A report has to arrive before its attachments, which are accepted only from the person who
 * sent it.
 */
import { randomUUID } from 'node:crypto';
import { asMember, asWorker, signedIn } from '../auth/access';
import { awaitsJob } from '../auth/roles';
import { badRequest, conflict, notFound } from '../http/errors';
import { optionalName, optionalText, requiredName, requiredText } from '../http/input';
import type { Call, Router } from '../http/router';
import type { Services } from '../services';

/** Of one person; the newest stay. */
const MOST_ATTACHMENTS = 20;

/** What probes and the application's own upkeep ask. */
export function serviceCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.get('/healthz', () => ({ status: 'ok' }));

  routes.post('/logs/mobile-sync', (call) => {
    signedIn(services, call);
    // Acknowledges the log without storing any of it.
    return { ok: true };
  });

  routes.post('/stores/:storeId/audit-events', (call) => {
    const { outlet, user, member } = asMember(services, call, String(call.params.storeId));
    const { events } = call.body;
    const device_id = optionalName(call.body, 'device_id');
    if (!Array.isArray(events)) throw badRequest('events is required.');
    // The device would send them again and again.
    if (awaitsJob(member)) return {};
    store.change({ userId: user.id }, (write) => {
      for (const event of events) {
        write.put('audit_events', { id: randomUUID(), store_id: outlet.id, reported_by: user.id, device_id, event });
      }
    });
    return {};
  });

  const report = (call: Call) => {
    const storeId = call.request.headers['x-store-id'];
    if (typeof storeId !== 'string') throw badRequest('X-Store-Id is required.');
    const { user } = asWorker(services, call, storeId);
    const id = requiredName(call.body, 'client_report_id');
    // The device picks the id, so a report sent twice is met with a conflict instead of a second
    // row.
    if (store.get('diagnostic_reports', id)) throw conflict('This report has arrived already.', { code: 'DUPLICATE' });
    // An id starting "a1b2c3d4-e5f6" gives "DR-A1B2C3D4". Eight characters can coincide, so the id
    // remains the key.
    const ticket = `DR-${id.replaceAll('-', '').slice(0, 8).toUpperCase()}`;
    store.change({ userId: user.id }, (write) =>
      write.put('diagnostic_reports', {
        id,
        store_id: storeId,
        reported_by: user.id,
        ticket,
        report: { ...call.body },
      }),
    );
    return { report: { id, ticket } };
  };
  routes.post('/support/diagnostic-reports', report, { large: true });

  const attach = (call: Call) => {
    const { user } = signedIn(services, call);
    const report = store.get('diagnostic_reports', String(call.params.reportId));
    // A missing report and somebody else's get the same answer.
    if (report?.reported_by !== user.id) throw notFound('There is no such report.');
    const data = requiredText(call.body, 'data_base64');
    // Rows already emptied don't count towards the limit.
    const older = store.having('diagnostic_attachments', 'sent_by', user.id).filter((row) => row.data_base64);
    const attachment = store.change({ userId: user.id }, (write) => {
      // The end is -19, which leaves room for the new one: of 20 older attachments the first is
      // emptied, of 19 or fewer none. This relies on the oldest coming first. The row itself
      // stays; only its data goes.
      for (const { id } of older.slice(0, 1 - MOST_ATTACHMENTS))
        write.put('diagnostic_attachments', { id, data_base64: null });
      const about = { report_id: report.id, sent_by: user.id };
      return write.put('diagnostic_attachments', { ...about, id: randomUUID(), data_base64: data });
    });
    return { attachment: { id: attachment.id, name: optionalText(call.body, 'name') ?? null } };
  };
  routes.post('/support/diagnostic-reports/:reportId/attachments', attach, { large: true });
}
