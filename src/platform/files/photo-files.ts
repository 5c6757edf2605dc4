import { textFile } from './files';

export interface Size {
  width: number;
  height: number;
}

/** In pixels of the photo. */
export interface CropRectangle extends Size {
  originX: number;
  originY: number;
}

/** Photos by their addresses, from the picker to the upload. */
export interface PhotoFiles {
  /** In bytes; null for a file that is missing. */
  size(uri: string): Promise<number | null>;
  base64(uri: string): Promise<string>;
  /** An address that can be measured and encoded, which a gallery's own may not be. */
  asPlainFile(uri: string): Promise<string>;
  /** In pixels, as the photo stands when it is looked at. */
  dimensions(uri: string): Promise<Size>;
  /** Gives the address of a new file. */
  saveAsJpeg(uri: string, step: { width?: number; quality: number; crop?: CropRectangle }): Promise<string>;
  /** Copies the photo among the product pictures, where it outlasts a restart. */
  keep(uri: string, name: string): Promise<string>;
  /** Removes a kept photo. Any other address is left alone. */
  discard(uri: string): Promise<void>;
  /** What an image view draws the photo from. */
  drawable(uri: string): Promise<string | null>;
}

// The addresses that a browser gives out end with their page. A kept photo is a data address in a file of the
// application's own, and is named as on a device.
const KEPT = /^file:\/\/\/product-images\/([\w.-]+)$/;

function keptFile(uri: string) {
  const name = KEPT.exec(uri)?.[1];
  return name ? textFile('documents', name) : null;
}

const drawable = async (uri: string) => (uri.startsWith('file:') ? ((await keptFile(uri)?.read()) ?? null) : uri);

async function readBlob(uri: string): Promise<Blob> {
  const address = await drawable(uri);
  if (!address || !/^(blob|data):/.test(address)) throw new Error('Local file no longer exists');
  return (await fetch(address)).blob();
}

async function base64Of(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  let text = '';
  // A call takes only so many arguments.
  for (let at = 0; at < bytes.length; at += 8192) text += String.fromCharCode(...bytes.subarray(at, at + 8192));
  return btoa(text);
}

const dataAddressOf = async (blob: Blob) => `data:${blob.type || 'image/jpeg'};base64,${await base64Of(blob)}`;

export const photoFiles: PhotoFiles = {
  size: (uri) =>
    readBlob(uri).then(
      ({ size }) => size,
      () => null,
    ),
  base64: async (uri) => base64Of(await readBlob(uri)),
  asPlainFile: async (uri) => uri,
  drawable,

  async dimensions(uri) {
    const picture = await createImageBitmap(await readBlob(uri));
    const { width, height } = picture;
    picture.close();
    return { width, height };
  },

  async saveAsJpeg(uri, { width, quality, crop }) {
    const picture = await createImageBitmap(await readBlob(uri));
    const part = crop ?? { originX: 0, originY: 0, width: picture.width, height: picture.height };
    const canvas = document.createElement('canvas');
    canvas.width = width ?? part.width;
    canvas.height = Math.max(1, Math.round((part.height * canvas.width) / part.width));
    const context = canvas.getContext('2d');
    if (!context) throw new Error('This browser cannot draw the photo.');
    // JPEG would turn what is transparent black.
    context.fillStyle = 'white';
    context.fillRect(0, 0, canvas.width, canvas.height);
    const { originX, originY } = part;
    context.drawImage(picture, originX, originY, part.width, part.height, 0, 0, canvas.width, canvas.height);
    picture.close();
    return canvas.toDataURL('image/jpeg', quality);
  },

  async keep(uri, name) {
    await textFile('documents', name).write(await dataAddressOf(await readBlob(uri)));
    return `file:///product-images/${name}`;
  },

  discard: async (uri) => keptFile(uri)?.remove(),
};
