/*
 * Keeps a merchant's legal profile and the documents that go with it. Each route goes through
 * `managing`, which checks the right and loads the merchant, and writes are booked under the user
 * it returns. The merchant's `kyc_status` follows the documents: a new one sets it to pending, and
 * deleting the last one sets it back to not started. Documents are marked as deleted rather than
 * removed.
 */
import { randomUUID } from 'node:crypto';
import { atMerchant, ownRow } from '../../auth/access';
import type { Row } from '../../data/rows';
import { conflict, notFound } from '../../http/errors';
import { oneOf, optionalText, requiredText } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { addressOf } from '../catalog/pictures';

/** No job has this right: it is the owner's and the organisation's administrators'. */
export const MANAGE_MERCHANT = 'merchant:manage';

/** Who the merchant is by law, and the papers that show it. Nobody here reviews them: they stay "pending". */
export function businessCalls(routes: Router, services: Services): void {
  const { store, now } = services;

  function managing(call: Call) {
    const { outlet, user } = atMerchant(services, call, MANAGE_MERCHANT);
    // The default stands before the spread, so a stored status wins over it.
    const merchant: Row = { kyc_status: 'not_started', ...store.get('merchants', outlet.merchant_id) };
    return { outlet, origin: { userId: user.id }, merchant };
  }
  // Reads the store anew at each call, which the delete route depends on.
  const documentsOf = ({ id }: Row) =>
    store.all('merchant_documents').filter((row) => row.merchant_id === id && !row.deleted_at);
  const documentOf = (call: Call) =>
    ownRow(store, managing(call).outlet, 'merchant_documents', call.params.documentId, 'document');

  routes.get('/merchants/:merchantId/business', (call) => {
    const { merchant } = managing(call);
    return { merchant, documents: documentsOf(merchant) };
  });

  routes.get('/merchants/:merchantId/kyc', (call) => ({ kyc_status: managing(call).merchant.kyc_status }));

  routes.put('/merchants/:merchantId/business', (call) => {
    const { merchant, origin } = managing(call);
    const type = oneOf(call.body, 'entity_type', ['business', 'individual']);
    // An individual has no legal name: one that is sent anyway is saved as null. A number left out
    // is saved as null too, so the caller must send the whole profile.
    const profile = {
      entity_type: type,
      legal_name: (type === 'business' && optionalText(call.body, 'legal_name')) || null,
      tin: optionalText(call.body, 'tin') ?? null,
    };
    return store.change(origin, (write) => write.put('merchants', { ...merchant, ...profile }));
  });

  routes.post('/merchants/:merchantId/documents', (call) => {
    const { merchant, origin } = managing(call);
    const { body } = call;
    const [type, path] = [requiredText(body, 'doc_type'), requiredText(body, 'file_key')];
    // The path has to belong to an upload of this merchant. Otherwise a document could point at
    // another merchant's file, and the url route would hand out its address.
    if (!store.all('uploads').some((row) => row.path === path && row.merchant_id === merchant.id)) {
      throw notFound('There is no such upload.');
    }
    // A merchant has one live document per type, so a new one replaces the old. The check for
    // approved ones comes before the change, so a refusal writes nothing.
    const replaced = documentsOf(merchant).filter((row) => row.doc_type === type);
    replaced.forEach(refuseApproved);
    return store.change(origin, (write) => {
      // The old document goes and the new one comes in the same change, so the type isn't left
      // without one in between.
      for (const { id } of replaced) write.put('merchant_documents', { id, deleted_at: now().toISOString() });
      write.put('merchants', { ...merchant, kyc_status: 'pending' });
      const document = write.put('merchant_documents', {
        id: randomUUID(),
        merchant_id: merchant.id,
        doc_type: type,
        file_key: path,
        status: 'pending',
        original_filename: optionalText(body, 'original_filename') ?? null,
        mime_type: optionalText(body, 'mime_type') ?? null,
      });
      return { document };
    });
  });

  routes.get('/merchants/:merchantId/documents/:documentId/url', (call) => ({
    url: addressOf(call, String(documentOf(call).file_key)),
  }));

  routes.delete('/merchants/:merchantId/documents/:documentId', (call) => {
    const { merchant, origin } = managing(call);
    const { id, status } = documentOf(call);
    refuseApproved({ status });
    return store.change(origin, (write) => {
      write.put('merchant_documents', { id, deleted_at: now().toISOString() });
      // Counted after the put above, so that the document just deleted no longer counts. If it was
      // the only one, the status becomes `not_started`, and otherwise it stays.
      const kyc_status = documentsOf(merchant).length > 0 ? merchant.kyc_status : 'not_started';
      write.put('merchants', { ...merchant, kyc_status });
      return { kyc_status };
    });
  });
}

function refuseApproved({ status }: Row): void {
  if (status === 'approved') throw conflict('This document has been approved, and stays.');
}
