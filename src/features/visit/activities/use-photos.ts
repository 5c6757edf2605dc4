/*
 * Holds the photos of one activity from picking to upload. A photo is picked, compressed and
 * listed as 'sending', and its upload then turns it into 'sent' or 'failed'. The device uri
 * identifies both the entry in the list and its running upload, so a photo can be sent again or
 * removed by uri alone. Uploads overlap and end in any order, which is why the list is changed
 * only through updater functions.
 */
import { useEffect, useRef, useState } from 'react';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { messageOr } from '@/lib/values/error-message';
import { pickImageFromCamera, pickImageFromGallery } from '@/services/documents/image-picking';
import { compressImageUnderCap, uploadProductImage } from '@/services/documents/photos';

interface PhotoRules {
  kind: 'merchandising' | 'feedback';
  visitId: string;
  online: boolean;
  /**
   * Compared when the rep asks for another photo. With 3, asking works while 2 are held and is
   * refused at 3; photos that failed count too until they are removed.
   */
  most: number;
  /** Said when there are enough. */
  full: { title: string; message: string };
}

export interface Photo {
  /** On this device. */
  uri: string;
  /**
   * Begins as 'sending'. Only 'failed' needs the rep, who can send it again or remove it; url
   * comes with 'sent'.
   */
  state: 'sending' | 'sent' | 'failed';
  /** At the image host. */
  url?: string;
}

const PICK = { camera: pickImageFromCamera, gallery: pickImageFromGallery };
const FILE_PREFIX = { merchandising: 'visit', feedback: 'feedback' };

/** Photos of a visit are shown as they are taken, and go to the image host meanwhile; the activity keeps their addresses. */
export function usePhotos({ kind, visitId, online, most, full }: PhotoRules) {
  const [list, setList] = useState<readonly Photo[]>([]);
  const [isPicking, setIsPicking] = useState(false);
  // Uploads under way, by device uri. A ref, because every render must reach the same map and a
  // change to it needs no render.
  const uploads = useRef(new Map<string, AbortController>());
  useEffect(() => {
    const running = uploads.current;
    return () => {
      // Leaving the form stops what still runs. The signal is then aborted, so send ends without
      // an alert.
      for (const upload of running.values()) upload.abort();
    };
  }, []);

  const fail = (error: unknown) => showAlert('Upload failed', messageOr(error, 'Could not upload photo'));
  // Builds the entry anew from uri and news, so nothing of the former state lingers. A uri that is
  // no longer listed changes nothing.
  const change = (uri: string, news: Omit<Photo, 'uri'>) =>
    setList((held) => held.map((photo) => (photo.uri === uri ? { uri, ...news } : photo)));

  async function send(uri: string) {
    const upload = new AbortController();
    uploads.current.set(uri, upload);
    try {
      // For a merchandising visit whose id starts with "3f2a9c1b", the name is "visit-3f2a9c1b-",
      // the time in milliseconds and ".jpg". The time gives a second attempt a name of its own.
      const fileName = `${FILE_PREFIX[kind]}-${visitId.slice(0, 8)}-${Date.now()}.jpg`;
      const uploaded = await uploadProductImage(uri, { fileName, tags: [kind, visitId], signal: upload.signal });
      const url = uploaded.url || uploaded.path;
      // Thrown into the catch below, so an answer without an address counts as a failed upload.
      if (!url) throw new Error('Upload returned no URL');
      change(uri, { state: 'sent', url });
    } catch (error) {
      // Taken away meanwhile.
      if (upload.signal.aborted) return;
      change(uri, { state: 'failed' });
      fail(error);
    } finally {
      uploads.current.delete(uri);
    }
  }

  async function add(from: keyof typeof PICK) {
    setIsPicking(true);
    try {
      const picked = await PICK[from]({ quality: 0.8, allowsEditing: false });
      // Nothing was picked. The finally below still ends isPicking.
      if (!picked) return;
      const { uri } = await compressImageUnderCap(picked, { source: kind });
      setList((held) => [...held, { uri, state: 'sending' }]);
      // Not awaited, so isPicking ends while the upload goes on. It can't reject unnoticed, as
      // send catches its own errors.
      void send(uri);
    } catch (error) {
      fail(error);
    } finally {
      setIsPicking(false);
    }
  }

  const isReachable = () => {
    if (!online) showAlert('Connect to upload', 'Photos upload when you are online. Connect and try again.');
    return online;
  };

  function ask() {
    if (!isReachable()) return;
    if (list.length >= most) return showAlert(full.title, full.message);
    showAlert('Add photo', undefined, [
      { text: 'Take photo', onPress: () => void add('camera') },
      { text: 'Choose from device', onPress: () => void add('gallery') },
      { text: 'Cancel', style: 'cancel' },
    ]);
  }

  function sendAgain(uri: string) {
    if (!isReachable()) return;
    change(uri, { state: 'sending' });
    void send(uri);
  }

  function remove(uri: string) {
    // Aborting comes first, so that send knows the photo was taken away. An upload that has ended
    // is no longer in the map, and this does nothing.
    uploads.current.get(uri)?.abort();
    setList((held) => held.filter((photo) => photo.uri !== uri));
  }

  // urls has only the photos with an address, since flatMap drops the empty arrays of the rest.
  // mayLeaveOut asks only when one has failed and is true at once for an empty list; photos still
  // on their way show in isSending instead.
  return {
    list,
    urls: list.flatMap(({ url }) => url ?? []),
    isPicking,
    isSending: list.some(({ state }) => state === 'sending'),
    ask,
    sendAgain,
    remove,
    /** Of those that couldn't be sent. */
    mayLeaveOut: async (): Promise<boolean> =>
      list.every(({ state }) => state !== 'failed') ||
      confirm('A photo wasn’t sent', 'Save without it? "Try again" below the photo sends it once more.', {
        confirmText: 'Save without it',
      }),
  };
}

export type Photos = ReturnType<typeof usePhotos>;
