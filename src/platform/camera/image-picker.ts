import { isComputerWithCamera, requestWebCameraCapture } from './web-camera';

/** What a platform says about one permission. */
export interface PermissionStatus {
  granted: boolean;
  status: string;
  /** False once the system no longer shows its own question. */
  canAskAgain: boolean;
}

export interface ImagePermission {
  get(): Promise<PermissionStatus>;
  request(): Promise<PermissionStatus>;
}

export interface PickRequest {
  /** JPEG quality from 0 to 1. */
  quality?: number;
  /** Shows the platform's crop step, where it has one. */
  allowsEditing?: boolean;
  aspect?: [number, number];
}

export interface PickedImages {
  canceled: boolean;
  assets: readonly { uri: string; fileName?: string | null; mimeType?: string }[] | null;
}

export interface ImagePickerPlatform {
  hasCropStep: boolean;
  camera: ImagePermission;
  mediaLibrary: ImagePermission;
  takePhoto(request: PickRequest): Promise<PickedImages>;
  chooseImages(request: PickRequest & { limit?: number }): Promise<PickedImages>;
}

/** A browser asks for what a page needs at the moment when it opens the camera or the files. */
const ALWAYS: ImagePermission = {
  get: async () => ({ granted: true, status: 'granted', canAskAgain: true }),
  request: async () => ({ granted: true, status: 'granted', canAskAgain: true }),
};

/** The browser's own dialog. Phones open the camera for `capture`; a desktop offers its files. */
function chooseFiles(limit: number, capture?: 'environment'): Promise<PickedImages> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = 'image/*';
  input.multiple = limit > 1;
  if (capture) input.capture = capture;
  // Outside the page it may be gone before the camera is closed, and the photo with it.
  input.hidden = true;
  document.body.append(input);
  return new Promise((resolve) => {
    const answer = (images: PickedImages) => {
      input.remove();
      resolve(images);
    };
    input.addEventListener('cancel', () => answer({ canceled: true, assets: null }));
    input.addEventListener('change', () => {
      const files = [...(input.files ?? [])].slice(0, limit);
      const assets = files.map((file) => ({
        uri: URL.createObjectURL(file),
        fileName: file.name,
        mimeType: file.type,
      }));
      answer({ canceled: files.length === 0, assets });
    });
    input.click();
  });
}

async function takePhoto({ quality }: PickRequest): Promise<PickedImages> {
  if (!(await isComputerWithCamera())) return chooseFiles(1, 'environment');
  const photo = await requestWebCameraCapture({ quality });
  return { canceled: !photo, assets: photo && [photo] };
}

export const imagePicker: ImagePickerPlatform = {
  hasCropStep: false,
  camera: ALWAYS,
  mediaLibrary: ALWAYS,
  takePhoto,
  chooseImages: ({ limit = 1 }) => chooseFiles(limit),
};
