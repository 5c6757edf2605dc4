/*
 * Keeps one photo ID for each account and tells the application whether the account has one, which
 * decides if it may add products without limit. The document route files an upload that the same
 * user made before; the summary route then finds it, or finds one among the papers of a merchant
 * whose outlet the user owns.
 */
import { signedIn } from '../../auth/access';
import { badRequest, notFound } from '../../http/errors';
import { optionalText, requiredText } from '../../http/input';
import type { Router } from '../../http/router';
import type { Services } from '../../services';

/**
 * Only reported to the client here; these routes don't count products.
 */
const PERSONAL_PRODUCT_LIMIT = 20;

/** A person's own photo ID: one for each account, the newest. */
export function identityCalls(routes: Router, services: Services): void {
  const { store } = services;

  /** Owners show it among the papers of their business, too. */
  function hasPhotoIdOf(userId: string): boolean {
    if (store.get('identity_documents', userId)) return true;
    // A set, since several outlets may share one merchant.
    const owned = new Set<unknown>(store.having('stores', 'owner_id', userId).map((outlet) => outlet.merchant_id));
    return store
      .all('merchant_documents')
      .some((row) => row.doc_type === 'photo_id' && !row.deleted_at && owned.has(row.merchant_id));
  }

  routes.get('/auth/identity-summary', (call) => {
    const { user } = signedIn(services, call);
    const hasPhotoId = hasPhotoIdOf(user.id);
    return {
      account_kind: user.account_kind ?? 'business',
      has_photo_id: hasPhotoId,
      can_add_unlimited_products: hasPhotoId || user.account_kind !== 'personal',
      personal_product_limit: PERSONAL_PRODUCT_LIMIT,
    };
  });

  routes.post('/auth/identity-documents', (call) => {
    const { user } = signedIn(services, call);
    const { body } = call;
    if (requiredText(body, 'doc_type') !== 'photo_id') throw badRequest('Only a photo ID is kept here.');
    const path = requiredText(body, 'file_key');
    // The path must belong to an upload by this very user; somebody else's gets the same 404 as
    // one that doesn't exist.
    if (!store.all('uploads').some((row) => row.path === path && row.uploaded_by === user.id)) {
      throw notFound('There is no such upload.');
    }
    const document = store.change({ userId: user.id }, (write) =>
      write.put('identity_documents', {
        id: user.id,
        doc_type: 'photo_id',
        file_key: path,
        original_filename: optionalText(body, 'original_filename') ?? null,
        mime_type: optionalText(body, 'mime_type') ?? null,
      }),
    );
    return { document };
  });
}
