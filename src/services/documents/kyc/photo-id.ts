/*
 * Uploads a photo ID to the image host and only then registers it with the server under the path
 * the host returned, so a failed upload registers nothing.
 */
import { registerIdentityDocument } from '@/services/access/auth/identity';
import type { KycFileOptions } from './prepare';
import { uploadUserIdentityDocument } from './upload';

export async function uploadAndRegisterPhotoId(uri: string, given: KycFileOptions = {}) {
  const upload = await uploadUserIdentityDocument(uri, given);
  const { document } = await registerIdentityDocument({
    doc_type: 'photo_id',
    file_key: upload.path,
    original_filename: given.fileName ?? upload.fileName,
    mime_type: given.mimeType ?? upload.mimeType ?? undefined,
  });
  return document;
}
