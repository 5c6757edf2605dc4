import { randomUUID } from 'node:crypto';
import { asMember, signedIn } from '../auth/access';
import { badRequest, conflict, notFound } from '../http/errors';
import { optionalText, requiredText } from '../http/input';
import type { Router } from '../http/router';
import type { Services } from '../services';

/** What probes and the application's own upkeep ask. */
export function serviceCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.get('/healthz', () => ({ status: 'ok' }));

  routes.post('/logs/mobile-sync', (call) => {
    signedIn(services, call);
    return { ok: true };
  });

  routes.post('/stores/:storeId/audit-events', (call) => {
    const { store: outlet, user } = asMember(services, call, String(call.params.storeId));
    const { device_id, events } = call.body;
    if (!Array.isArray(events)) throw badRequest('events is required.');
    store.change({ userId: user.id }, (write) => {
      for (const event of events) {
        write.put('audit_events', { id: randomUUID(), store_id: outlet.id, reported_by: user.id, device_id, event });
      }
    });
    return {};
  });

  routes.post('/support/diagnostic-reports', (call) => {
    const storeId = call.request.headers['x-store-id'];
    if (typeof storeId !== 'string') throw badRequest('X-Store-Id is required.');
    const { user } = asMember(services, call, storeId);
    const id = requiredText(call.body, 'client_report_id');
    if (store.get('diagnostic_reports', id)) throw conflict('This report has arrived already.', { code: 'DUPLICATE' });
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
  });

  routes.post('/support/diagnostic-reports/:reportId/attachments', (call) => {
    const { user } = signedIn(services, call);
    const report = store.get('diagnostic_reports', String(call.params.reportId));
    if (report?.reported_by !== user.id) throw notFound('There is no such report.');
    const data = requiredText(call.body, 'data_base64');
    const attachment = store.change({ userId: user.id }, (write) =>
      write.put('diagnostic_attachments', { id: randomUUID(), report_id: report.id, data_base64: data }),
    );
    return { attachment: { id: attachment.id, name: optionalText(call.body, 'name') ?? null } };
  });
}
