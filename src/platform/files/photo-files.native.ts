/*
 * Measures, converts and keeps photos by their addresses. Resizing and encoding go through the
 * image manipulator, while kept photos are handed to the picture folder, which decides their final
 * address.
 */
import { File, Paths } from 'expo-file-system';
import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';
import { imageFolder } from './image-folder';
import type { PhotoFiles } from './photo-files';

export type { PhotoFiles } from './photo-files';

export const photoFiles: PhotoFiles = {
  async size(uri) {
    const file = new File(uri);
    return file.exists ? file.size : null;
  },

  base64: (uri) => new File(uri).base64(),
  drawable: async (uri) => uri,

  async asPlainFile(uri) {
    if (uri.startsWith('file://')) return uri;
    const folder = Paths.cache ?? Paths.document;
    if (!folder) throw new Error('No cache directory available for image processing');
    const copy = new File(folder, `qivo-product-${Date.now()}.jpg`);
    copy.write(await new File(uri).bytes());
    return copy.uri;
  },

  async dimensions(uri) {
    const { width, height } = await ImageManipulator.manipulate(uri).renderAsync();
    return { width, height };
  },

  async saveAsJpeg(uri, { width, quality, crop }) {
    const whole = ImageManipulator.manipulate(uri);
    // The crop comes before the resize because its rectangle counts pixels of the full photo; a
    // width alone keeps the proportions.
    const context = crop ? whole.crop(crop) : whole;
    const picture = await (width ? context.resize({ width }) : context).renderAsync();
    return (await picture.saveAsync({ format: SaveFormat.JPEG, compress: quality })).uri;
  },

  async keep(uri, name) {
    if (!imageFolder) throw new Error('This device has no folder for pictures.');
    return imageFolder.write(name, await new File(uri).bytes());
  },

  async discard(uri) {
    const name = uri.slice(uri.lastIndexOf('/') + 1);
    if (/^\w[\w.-]*$/.test(name) && (await imageFolder?.find(name)) === uri) await imageFolder?.remove(name);
  },
};
