import { API_ERROR_REASON } from '@/lib/api/api-error';
import { isRecord } from '@/lib/values/guards';
import type { UploadItem } from '@/services/catalog/product-images/saved-uploads';
import { needsSignIn } from '@/services/catalog/product-images/upload-step';

const NO_CONNECTION = /failed to fetch|network request failed|network error|request timed out|load failed/i;
const UNREACHED: readonly unknown[] = [API_ERROR_REASON.DEVICE_OFFLINE, API_ERROR_REASON.SERVER_UNREACHABLE];

const isHostDown = (status: unknown, code: unknown) => status === 503 || code === 'IMAGEKIT_AUTH_FAILED';

const notice = (title: string, but: string) => ({ title, message: `The photo was saved on this device, but ${but}` });

/** What the person is told of a photo that now waits in the queue; null where nothing has failed. */
export function classifyUploadFailure(error: unknown): { title: string; message: string } {
  if (error === null) {
    return { title: 'Still Uploading', message: 'The photo was saved on this device, and goes up by itself.' };
  }
  const { statusCode, code, message, reason } = isRecord(error) ? error : { message: error };
  const status = (typeof statusCode === 'number' && statusCode) || null;
  const text = String(message || 'Upload failed');
  if (status === null && (NO_CONNECTION.test(text) || UNREACHED.includes(reason))) {
    return notice(
      'Saved for Retry',
      'the app could not reach the upload service. Retry it from the photo tile after the connection stabilizes.',
    );
  }
  if (needsSignIn(status, code)) {
    return notice(
      'Sign In Required',
      'your session cannot upload right now. Sign in again, then retry from the photo tile.',
    );
  }
  if (isHostDown(status, code)) {
    return notice(
      'Upload Service Unavailable',
      'the upload service is unavailable right now. Retry it from the photo tile in a moment.',
    );
  }
  if (status === null || status < 500) {
    return notice(
      'Saved for Retry',
      `the upload did not complete: ${text}. Retry it from the photo tile on this page.`,
    );
  }
  return notice(
    'Server Problem',
    'the server could not finish the upload right now. Retry it from the photo tile shortly.',
  );
}

export function uploadBadge({ status, retryCount, errorStatusCode, errorCode }: UploadItem) {
  if (status === 'uploading') return { label: 'Uploading', tone: 'warning' } as const;
  if (status !== 'failed')
    return { label: retryCount > 0 ? 'Waiting To Retry' : 'Saved Locally', tone: 'warning' } as const;
  if (needsSignIn(errorStatusCode, errorCode)) return { label: 'Sign In Needed', tone: 'danger' } as const;
  return {
    label: isHostDown(errorStatusCode, errorCode) ? 'Service Unavailable' : 'Retry Needed',
    tone: 'danger',
  } as const;
}
