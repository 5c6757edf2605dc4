/*
 * Uploads an identity paper in three steps: the file is prepared, the server grants a signed
 * upload, and the image host receives the file together with that grant. The two entry points
 * differ in where the grant comes from, which tags are set and which error code a refused grant
 * gives. The result carries the host's id and path for the file, with the name and type it had
 * after preparation.
 */
import { IMAGE_HOST_PUBLIC_KEY, IMAGE_HOST_UPLOAD_URL } from '@/constants/deployment';
import { runFetchWithAbortTimeout } from '@/lib/async/abort';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { photoFiles } from '@/platform/files/photo-files';
import { ApiError, apiClient } from '@/services/api';
import { endSessionWithoutToken } from '@/services/api/session-expiry';
import { UPLOAD_TIMEOUT_MS } from '../photos/upload';
import { type KycFileOptions, KycUploadError, prepareKycFileForUpload } from './prepare';

export interface KycUpload {
  fileId: string;
  /** The `file_key` under which the server is told of the file. */
  path: string;
  fileName: string;
  mimeType: string | null;
}

interface Grant {
  token: string;
  signature: string;
  expire: number;
  uploadFolder: string;
  publicKey?: string;
}

const GRANT_FAILURES = {
  kyc: { code: 'KYC_AUTH_FAILED', text: 'Failed to obtain KYC upload credentials' },
  identity: { code: 'IDENTITY_AUTH_FAILED', text: 'Failed to obtain identity upload credentials' },
} as const;

interface Destination {
  kind: keyof typeof GRANT_FAILURES;
  grantPath: string;
  tags: readonly string[];
}

export async function uploadKycDocument(
  merchantId: string,
  uri: string,
  docType: string,
  options?: KycFileOptions,
): Promise<KycUpload> {
  if (!merchantId) throw new KycUploadError('Business ID is required', 'BUSINESS_ID_MISSING');
  // Encoding keeps a slash or question mark in the id from changing the path.
  const grantPath = `/merchants/${encodeURIComponent(merchantId)}/imagekit-auth`;
  return upload(uri, docType, { kind: 'kyc', grantPath, tags: [docType, merchantId] }, options);
}

/** The signed-in person's own photo ID. */
export const uploadUserIdentityDocument = (uri: string, options?: KycFileOptions): Promise<KycUpload> =>
  upload(uri, 'photo_id', { kind: 'identity', grantPath: '/auth/identity/imagekit-auth', tags: ['photo_id'] }, options);

async function upload(uri: string, docType: string, to: Destination, options?: KycFileOptions): Promise<KycUpload> {
  if (!uri) throw new KycUploadError('No file selected', 'FILE_URI_MISSING');
  // This comes first, so a file refused as too large never costs a grant. What follows must use
  // the prepared address and name, since a compressed photo has new ones.
  const { fileName, mimeType, uri: prepared } = await prepareKycFileForUpload(uri, docType, options);
  const [grant, file] = await Promise.all([fetchGrant(to), photoFiles.base64(prepared)]);
  // The host takes the tags as one text: docType passport for merchant m1 gives kyc,passport,m1.
  const answer = await sendToImageHost({
    file,
    fileName,
    folder: grant.uploadFolder,
    useUniqueFileName: 'true',
    tags: [to.kind, ...to.tags].join(','),
    token: grant.token,
    signature: grant.signature,
    expire: String(grant.expire),
    publicKey: grant.publicKey || IMAGE_HOST_PUBLIC_KEY,
  });
  // The form upload doesn't look at the HTTP status, so a refusal by the host shows up here as an
  // answer without fileId or filePath. Its own message, if it has one, becomes the error, which is
  // a plain Error without a code.
  const kept = isRecord(answer) ? answer : {};
  const [fileId, path] = [filledText(kept.fileId), filledText(kept.filePath)];
  if (!fileId || !path) throw new Error(filledText(kept.message) ?? 'Upload failed');
  return { fileId, path, fileName, mimeType };
}

async function fetchGrant({ kind, grantPath }: Destination): Promise<Grant> {
  try {
    return await apiClient.get<Grant>(grantPath);
  } catch (error) {
    const status = error instanceof ApiError ? error.statusCode : undefined;
    // On a 401 the session is ended before the error is thrown, and the caller still gets a
    // KycUploadError with that status.
    if (status === 401) {
      const reason = 'Your session expired. Please sign in again before uploading documents.';
      await endSessionWithoutToken({ reason, source: `${kind}-imagekit-auth` });
    }
    throw new KycUploadError(messageOr(error, GRANT_FAILURES[kind].text), GRANT_FAILURES[kind].code, status);
  }
}

/** A host of its own takes a form; the server's stand-in speaks JSON like all its calls. Neither gets the session. */
function sendToImageHost(fields: Record<string, string>): Promise<unknown> {
  if (!IMAGE_HOST_UPLOAD_URL) {
    return apiClient.post('/image-host/upload', fields, undefined, {
      withoutSession: true,
      timeoutMs: UPLOAD_TIMEOUT_MS,
    });
  }
  // No content type is set by hand, because fetch has to write the multipart boundary itself.
  const body = new FormData();
  for (const [name, value] of Object.entries(fields)) body.append(name, value);
  return runFetchWithAbortTimeout(
    UPLOAD_TIMEOUT_MS,
    undefined,
    'The upload took too long. Please try again.',
    async (signal) => (await fetch(IMAGE_HOST_UPLOAD_URL, { method: 'POST', body, signal })).json(),
  );
}
