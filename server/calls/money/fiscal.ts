/*
 * Registers the routes for an outlet's e-VAT settings, the documents of its sales, its inbox,
 * credit notes and the steps that help a stuck document on. Each route first resolves the outlet
 * named in the path together with the permission it needs, then reads from the store or writes in
 * one store change. Credit notes and retries only queue a document, and its stamp comes later; the
 * callback step stamps within the request. Set-ups leave through credentialsRecord, so the answers
 * are shaped in one place.
 */
import { randomUUID } from 'node:crypto';
import { FISCAL_INBOX_STALE_HOURS } from '../../../src/lib/fiscal/inbox';
import { FISCAL_MODES } from '../../../src/lib/fiscal/mode';
import { validateGhanaEvatForm } from '../../../src/lib/tax/evat-settings';
import { atNamedOutlet, ownRow } from '../../auth/access';
import type { Row } from '../../data/rows';
import type { Writer } from '../../data/store';
import { acceptsKeyOf, SANDBOX_SAMPLE } from '../../fiscal/authority';
import {
  against,
  centsLeftOf,
  documentId,
  documentsOfSale,
  invoiceOf,
  isInFlight,
  queueDocument,
  stampDocument,
} from '../../fiscal/documents';
import { fiscalInboxOf } from '../../fiscal/inbox';
import { credentialsRecord, saveFiscalSetUp } from '../../fiscal/set-up';
import { badRequest, conflict } from '../../http/errors';
import { type Input, oneOf, optionalFlag, optionalText, requiredCents, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';

const FISCAL = '/stores/:storeId/fiscal';

/**
 * Turns a request into a full set-up or throws. Optional text that is left out becomes null and so
 * replaces what was stored; the security key alone falls back on the stored one, so a form can be
 * saved without sending it again.
 */
function setUpFrom(body: Input, before: Row | undefined) {
  // A target other than 'onsite' counts as 'cloud', and a base_url is then dropped even if it was
  // sent.
  const setUp = {
    enabled: optionalFlag(body, 'enabled') === true,
    mode: oneOf(body, 'mode', FISCAL_MODES),
    tin: optionalText(body, 'tin') ?? null,
    branch: optionalText(body, 'branch') ?? null,
    legal_name: optionalText(body, 'legal_name') ?? null,
    server_target: body.server_target === 'onsite' ? ('onsite' as const) : ('cloud' as const),
    base_url: body.server_target === 'onsite' ? (optionalText(body, 'base_url') ?? null) : null,
    security_key: optionalText(body, 'security_key') ?? before?.security_key ?? null,
  };
  // A made-up stamp must never pass for a real one.
  if (setUp.mode === 'live') throw badRequest('This server never reaches GRA. Choose the simulator or the sandbox.');
  // The same check as the settings form uses. fiscalHasKey is true for a newly sent key as well as
  // for a stored one, so a later save without a key still validates.
  const fault = validateGhanaEvatForm({
    countryCode: 'GH',
    taxIncluded: setUp.enabled,
    fiscalMode: setUp.mode,
    fiscalKey: '',
    fiscalHasKey: Boolean(setUp.security_key),
    fiscalTin: setUp.tin ?? '',
    fiscalBranch: setUp.branch ?? '',
    fiscalLegalName: setUp.legal_name ?? '',
    fiscalServerTarget: setUp.server_target,
    fiscalBaseUrl: setUp.base_url ?? '',
  });
  if (fault) throw badRequest(fault);
  return setUp;
}

/** An outlet's e-VAT: its set-up, the stamps of its sales, and what went wrong with them. */
export function fiscalCalls(routes: Router, services: Services): void {
  const { store, now } = services;
  // Gives the outlet to callers who may update its settings. The routes that write go through it,
  // and so does the sandbox sample.
  const managed = (call: Call) => atNamedOutlet(services, call, 'settings:update').outlet;
  const setUpOf = (storeId: string) => store.get('fiscal_credentials', storeId);

  routes.get(`${FISCAL}/credentials`, (call) => {
    const setUp = setUpOf(atNamedOutlet(services, call, 'settings:read').outlet.id);
    return { credentials: setUp ? credentialsRecord(setUp) : null };
  });

  routes.put(`${FISCAL}/credentials`, (call) => {
    const { id } = managed(call);
    const setUp = setUpFrom(call.body, setUpOf(id));
    // Every status but 'stamped' counts, failed documents included: one refused, one lost and one
    // slow make three.
    const pending = store.ofOutlet('fiscal_events', id).filter(({ status }) => status !== 'stamped').length;
    // This applies just to the step from enabled to disabled. Other saves go through with
    // documents waiting, and confirm_disable lets the switch-off through too.
    if (setUpOf(id)?.enabled && !setUp.enabled && pending > 0 && !optionalFlag(call.body, 'confirm_disable')) {
      throw conflict('Some documents still wait for their stamp.', { code: 'FISCAL_PENDING_EVENTS', pending });
    }
    const saved = store.change({}, (write) => saveFiscalSetUp(write, store, { ...setUp, store_id: id }));
    return { credentials: credentialsRecord(saved) };
  });

  routes.post(`${FISCAL}/credentials/test`, (call) => {
    const { id } = managed(call);
    const setUp = setUpOf(id);
    if (!setUp) throw conflict('Save the E-VAT settings first.');
    // A rejected key is a normal answer with ok false, not an error, and it is saved like a
    // success so that the settings can show the last result.
    const ok = acceptsKeyOf(setUp);
    const message = ok ? 'The stand-in for GRA answered.' : 'The security key was rejected.';
    const result = { ok, status: ok ? 'ok' : 'failed', message, simulated: true };
    // Holds the test fields and the store id alone: the write merges them into the saved set-up,
    // and its key and mode stay.
    const tested = { store_id: id, last_test_at: now().toISOString(), last_test_result: result };
    const saved = store.change({}, (write) => write.put('fiscal_credentials', tested));
    return { test: { ...result, tested_at: tested.last_test_at }, credentials: credentialsRecord(saved) };
  });

  routes.get(`${FISCAL}/credentials/sandbox-sample`, (call) => {
    managed(call);
    if (call.query.get('mode') !== 'sandbox') throw badRequest('Sample details are for the sandbox only.');
    return { ...SANDBOX_SAMPLE, key_missing: false };
  });

  // A sale that is still on its way here has no documents yet: that is no fault.
  routes.get(`${FISCAL}/sales/:saleId`, (call) => ({
    events: documentsOfSale(store, atNamedOutlet(services, call).outlet.id, call.params.saleId).reverse(),
  }));

  routes.get(`${FISCAL}/inbox`, (call) => {
    const { id } = atNamedOutlet(services, call, 'reports:view_financial').outlet;
    // Without the parameter the shared default applies. Zero is allowed and makes everything in
    // flight stale at once.
    const hours = Number(call.query.get('sinceHours') ?? FISCAL_INBOX_STALE_HOURS);
    // The comparison is negated on purpose: text gives NaN, for which hours < 0 would be false and
    // let it pass.
    if (!(hours >= 0)) throw badRequest('sinceHours must be a number.', { errors: { sinceHours: 'a number' } });
    return fiscalInboxOf(store, id, hours);
  });

  routes.post(`${FISCAL}/credit-notes`, (call) => {
    const sale = ownRow(store, managed(call), 'sales', requiredText(call.body, 'sale_id'), 'sale');
    // The answer may have been lost: the form then asks again, perhaps for another amount.
    const id = documentId('credit_note', `${sale.id}:${optionalText(call.body, 'idempotency_key') ?? randomUUID()}`);
    const issued = store.get('fiscal_events', id);
    // Answered before the amount is read, so a repeat with the same idempotency_key gets the first
    // note back even if it names another amount. Without a key the id is random and each request
    // is a new note.
    if (issued) return { event: issued };
    const amount_cents = requiredCents(call.body, 'amount_cents', { min: 1 });
    const invoice = invoiceOf(store, sale.id);
    // The optional chaining also covers a sale that has no invoice at all.
    if (invoice?.status !== 'stamped') throw conflict('This sale has no stamped invoice.', { code: 'NOT_STAMPED' });
    // Equality is refused too: with 3000 left, 2999 passes and 3000 does not.
    if (amount_cents >= centsLeftOf(store, invoice)) {
      throw conflict('A credit note cannot cover the whole invoice.', { code: 'VOID_WHOLE_SALE_FORBIDDEN' });
    }
    const note = { credit_note_id: randomUUID(), amount_cents, reason: optionalText(call.body, 'reason') ?? null };
    // The id and doc_type come last so that nothing copied from the invoice can replace them.
    const facts = { ...against(invoice), ...note, id, doc_type: 'credit_note' as const };
    return { event: store.change({}, (write) => queueDocument(write, store, facts)) };
  });

  /** Where the step no longer applies, the event is answered as it is: a second tap changes nothing. */
  function eventCall(step: string, applies: (event: Row) => boolean, work: (write: Writer, event: Row) => Row): void {
    // The route looks the event up, asks whether the step applies and only then opens a change, so
    // a step that does not apply writes nothing.
    routes.post(`${FISCAL}/events/:eventId/${step}`, (call) => {
      const event = ownRow(store, managed(call), 'fiscal_events', call.params.eventId, 'fiscal event');
      return { event: applies(event) ? store.change({}, (write) => work(write, event)) : event };
    });
  }

  // Only the status is set back to 'queued'; sending and stamping follow outside this request.
  eventCall(
    'retry',
    (event) => event.status === 'failed' || isInFlight(event),
    (write, { id }) => write.put('fiscal_events', { id, status: 'queued' }),
  );
  // For a document that was sent but whose answer was lost or has not come: it is stamped here
  // instead of being sent again.
  eventCall(
    'callback',
    ({ status }) => status === 'callback_needed' || status === 'sent',
    (write, event) => stampDocument(write, store, event),
  );
  // Clears the flag and leaves the status alone. An event without the flag is answered as it is.
  eventCall(
    'reprint-done',
    (event) => event.reprint_needed === true,
    (write, { id }) => write.put('fiscal_events', { id, reprint_needed: false }),
  );
}
