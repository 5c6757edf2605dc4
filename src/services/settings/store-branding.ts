/*
 * Takes an outlet's pictures from the camera or gallery to its profile in three separate steps:
 * pick and crop, upload, save. The caller carries the local uri from the first to the second, and
 * the resulting url to the third. The shape that a kind asks for comes from one table, which also
 * holds its texts.
 */
import type { Changes } from '@/lib/values/changes';
import { launchCameraForImage, launchGalleryForImage, USE_NATIVE_IMAGE_CROP } from '@/services/documents/image-picking';
import {
  ensureCameraPermissionWithRecovery,
  ensureMediaLibraryPermissionWithRecovery,
} from '@/services/documents/permission-recovery';
import { uploadProductImage } from '@/services/documents/photos';
import { requestImageCrop } from '@/stores/crop-request';
import { saveStoreProfile } from './store-profile';

export const STORE_BRANDING_CONFIG = {
  logo: { title: 'Store icon', aspectLabel: '1:1', aspect: [1, 1], hint: 'Your logo or your shop sign.' },
  banner: {
    title: 'Storefront banner',
    aspectLabel: '16:9',
    aspect: [16, 9],
    hint: 'A wide photo of your shop or your goods.',
  },
  placeholder: {
    title: 'Placeholder',
    aspectLabel: '1:1',
    aspect: [1, 1],
    hint: 'Shown for products without a picture.',
  },
} as const;

export type BrandingKind = keyof typeof STORE_BRANDING_CONFIG;
export type BrandingSource = 'library' | 'camera';

const MAX_SIZE_KB = 512;

/** Null without the permission, or when the person chose none. */
export async function pickStoreBrandingImage(kind: BrandingKind, source: BrandingSource): Promise<string | null> {
  // Permission and launcher are chosen as a pair, so that the camera is never opened on the
  // gallery's permission or the other way round.
  const [mayOpen, open] =
    source === 'camera'
      ? [ensureCameraPermissionWithRecovery, launchCameraForImage]
      : [ensureMediaLibraryPermissionWithRecovery, launchGalleryForImage];
  if (!(await mayOpen())) return null;
  const { aspect } = STORE_BRANDING_CONFIG[kind];
  const { canceled, assets } = await open({ aspect: [...aspect] });
  const uri = (!canceled && assets?.[0]?.uri) || null;
  // Where the native crop is not in use, the picture still has to get its shape: a banner is
  // cropped to 16:9 here. With the native crop the launcher was given the same aspect, and a
  // second round would be needless.
  return uri && !USE_NATIVE_IMAGE_CROP ? requestImageCrop(uri, aspect) : uri;
}

export async function uploadStoreBrandingAsset(storeId: string, kind: BrandingKind, uri: string): Promise<string> {
  // The time in the name tells a new picture from the one before it.
  const about = { fileName: `${kind}-${Date.now()}.jpg`, folder: 'branding', tags: ['branding', kind, storeId] };
  return (await uploadProductImage(uri, { ...about, storeId, maxSizeKB: MAX_SIZE_KB })).url;
}

/**
 * Undefined leaves a picture alone and null removes it: { logo: null } sends logo_url as null and
 * does not mention the banner.
 */
export const saveStoreBranding = (
  storeId: string,
  { logo, banner }: Changes<Record<'logo' | 'banner', string | null>>,
): Promise<void> =>
  saveStoreProfile(storeId, {
    ...(logo !== undefined && { logo_url: logo }),
    ...(banner !== undefined && { banner_image_url: banner }),
  });

/**
 * One missing picture is enough, and an empty text counts as missing.
 */
export const storeNeedsBranding = (store: { logo_url?: string | null; banner_image_url?: string | null }): boolean =>
  !store.logo_url || !store.banner_image_url;
