/*
 * Turns a photo request into the address of the chosen picture, or a list of them, through the
 * platform's image picker. The two launch functions fill in the defaults and return the picker's
 * raw answer, while the pick functions unwrap it into plain addresses. Cancelling is an ordinary
 * outcome that gives null or an empty list; a refused permission throws.
 */
import { imagePicker, type PickedImages, type PickRequest } from '@/platform/camera/image-picker';

export const USE_NATIVE_IMAGE_CROP = imagePicker.hasCropStep;

const DEFAULT_QUALITY = 0.85;
const SEVERAL_QUALITY = 0.9;
const MOST_IMAGES = 50;

export type ImagePickerOptions = PickRequest;

/**
 * An aspect is passed on only when the picture is edited, so one given with allowsEditing false is
 * dropped; spreading false or undefined adds no key. A quality of 0 is kept, since only null and
 * undefined take the default.
 */
function requestOf({ quality, allowsEditing, aspect }: ImagePickerOptions): PickRequest {
  const isEdited = allowsEditing ?? USE_NATIVE_IMAGE_CROP;
  return { quality: quality ?? DEFAULT_QUALITY, allowsEditing: isEdited, ...(isEdited && aspect && { aspect }) };
}

const addressesOf = ({ canceled, assets }: PickedImages) =>
  canceled ? [] : (assets ?? []).map(({ uri }) => uri).filter(Boolean);

export function launchCameraForImage(options: ImagePickerOptions = {}): Promise<PickedImages> {
  return imagePicker.takePhoto(requestOf(options));
}

export function launchGalleryForImage(options: ImagePickerOptions = {}): Promise<PickedImages> {
  return imagePicker.chooseImages(requestOf(options));
}

/** Null when the person took none. */
export async function pickImageFromCamera(options?: ImagePickerOptions): Promise<string | null> {
  const { status } = await imagePicker.camera.request();
  if (status !== 'granted') throw new Error('Allow camera access to take a product photo.');
  return addressesOf(await launchCameraForImage(options))[0] ?? null;
}

/** Null when the person chose none. */
export async function pickImageFromGallery(options?: ImagePickerOptions): Promise<string | null> {
  return addressesOf(await launchGalleryForImage(options))[0] ?? null;
}

export async function pickMultipleProductImages(selectionLimit = MOST_IMAGES): Promise<string[]> {
  // The pickers take 0 for "as many as you like".
  if (selectionLimit < 1) return [];
  const { status } = await imagePicker.mediaLibrary.request();
  if (status !== 'granted') throw new Error('Allow photo access to select images.');
  return addressesOf(
    await imagePicker.chooseImages({ quality: SEVERAL_QUALITY, allowsEditing: false, limit: selectionLimit }),
  );
}
