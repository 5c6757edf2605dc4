/*
 * Shows the camera sheet as long as a web capture is pending, with that request's options.
 */
import { lazy, Suspense, useSyncExternalStore } from 'react';
import { getPendingWebCameraCapture, subscribeWebCameraCapture } from '@/platform/camera/web-camera';

/**
 * lazy wants a default export; the sheet has a named one.
 */
const WebCameraSheet = lazy(async () => ({ default: (await import('./WebCameraSheet')).WebCameraSheet }));

export function WebCameraCaptureHost() {
  const request = useSyncExternalStore(subscribeWebCameraCapture, getPendingWebCameraCapture);
  return <Suspense>{request ? <WebCameraSheet {...request.options} /> : null}</Suspense>;
}
