import { useState } from 'react';
import { showAlert } from '@/components/overlays/alerts';
import { messageOr } from '@/lib/values/error-message';
import { pickImageFromCamera, pickImageFromGallery } from '@/services/documents/image-picking';
import { compressImageUnderCap, uploadProductImage } from '@/services/documents/photos';

interface PhotoRules {
  kind: 'merchandising' | 'feedback';
  visitId: string;
  online: boolean;
  most: number;
  /** Said when there are enough. */
  full: { title: string; message: string };
}

const PICK = { camera: pickImageFromCamera, gallery: pickImageFromGallery };
const FILE_PREFIX = { merchandising: 'visit', feedback: 'feedback' };

/** Photos of a visit go to the image host as they are taken; the activity keeps their addresses. */
export function usePhotos({ kind, visitId, online, most, full }: PhotoRules) {
  const [urls, setUrls] = useState<readonly string[]>([]);
  const [isBusy, setIsBusy] = useState(false);

  async function add(from: keyof typeof PICK) {
    setIsBusy(true);
    try {
      const picked = await PICK[from]({ quality: 0.8, allowsEditing: false });
      if (!picked) return;
      const { uri } = await compressImageUnderCap(picked, { source: kind });
      const fileName = `${FILE_PREFIX[kind]}-${visitId.slice(0, 8)}-${Date.now()}.jpg`;
      const uploaded = await uploadProductImage(uri, { fileName, tags: [kind, visitId] });
      const url = uploaded.url || uploaded.path;
      if (!url) throw new Error('Upload returned no URL');
      setUrls((held) => (held.length < most ? [...held, url] : held));
    } catch (error) {
      showAlert('Upload failed', messageOr(error, 'Could not upload photo'));
    } finally {
      setIsBusy(false);
    }
  }

  function ask() {
    if (!online) return showAlert('Connect to upload', 'Photos upload when you are online. Connect and try again.');
    if (urls.length >= most) return showAlert(full.title, full.message);
    showAlert('Add photo', undefined, [
      { text: 'Take photo', onPress: () => void add('camera') },
      { text: 'Choose from device', onPress: () => void add('gallery') },
      { text: 'Cancel', style: 'cancel' },
    ]);
  }

  return { urls, isBusy, ask, remove: (url: string) => setUrls((held) => held.filter((other) => other !== url)) };
}

export type Photos = ReturnType<typeof usePhotos>;
