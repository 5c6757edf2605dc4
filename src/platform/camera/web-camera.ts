import { isNative } from '../app/runtime';

// A computer's file dialog doesn't offer its camera. Whoever wants a photo asks here, and one host shows the view.

export interface WebCameraOptions {
  /** JPEG quality from 0 to 1. */
  quality?: number;
}

export interface WebCameraRequest {
  options: WebCameraOptions;
  resolve(photo: { uri: string } | null): void;
}

let pending: WebCameraRequest | null = null;
const listeners = new Set<() => void>();

function replacePending(next: WebCameraRequest | null, photo: { uri: string } | null = null): void {
  const ended = pending;
  pending = next;
  ended?.resolve(photo);
  if (ended !== next) for (const listener of [...listeners]) listener();
}

/** Null when the person took none. A new request ends the one before it. */
export function requestWebCameraCapture(options: WebCameraOptions = {}): Promise<{ uri: string } | null> {
  return new Promise((resolve) => (isNative() ? resolve(null) : replacePending({ options, resolve })));
}

export const getPendingWebCameraCapture = (): WebCameraRequest | null => pending;
export const completeWebCameraCapture = (photo: { uri: string }): void => replacePending(null, photo);
export const cancelWebCameraCapture = (): void => replacePending(null);

export function subscribeWebCameraCapture(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/** A phone's browser opens the phone's own camera, which takes better pictures. */
export async function isComputerWithCamera(): Promise<boolean> {
  if (!globalThis.matchMedia?.('(pointer: fine)').matches) return false;
  const devices = await navigator.mediaDevices?.enumerateDevices().catch(() => []);
  return devices?.some(({ kind }) => kind === 'videoinput') ?? false;
}
