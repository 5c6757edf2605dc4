import { create } from 'zustand';

// Whoever needs a photo cut to a shape asks here, and the application's one host shows the dialog.

interface CropRequest {
  uri: string;
  aspect: readonly [number, number];
  resolve(uri: string | null): void;
}

export const useCropRequestStore = create<{ request: CropRequest | null }>()(() => ({ request: null }));

/** With the new file, or null when the person closed the dialog. */
export function answerCropRequest(uri: string | null): void {
  const { request } = useCropRequestStore.getState();
  useCropRequestStore.setState({ request: null });
  request?.resolve(uri);
}

/** Null when the person took none. A new request ends the one before it. */
export function requestImageCrop(uri: string, aspect: readonly [number, number]): Promise<string | null> {
  answerCropRequest(null);
  return new Promise((resolve) => useCropRequestStore.setState({ request: { uri, aspect, resolve } }));
}
