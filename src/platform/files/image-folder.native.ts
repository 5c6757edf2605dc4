/*
 * Keeps pictures in one folder under the documents. A picture is first written under a passing
 * name and takes its own only once complete, so looking it up never meets half a file.
 */
import { Directory, File, Paths } from 'expo-file-system';
import type { ImageFolder } from './image-folder';

export type { ImageFile, ImageFolder } from './image-folder';

const folder = () => new Directory(Paths.document, 'product-images');

export const imageFolder: ImageFolder | null = {
  async find(name) {
    const file = new File(folder(), name);
    return file.exists ? file.uri : null;
  },

  async write(name, content) {
    folder().create({ idempotent: true });
    const file = new File(folder(), `unfinished-${name}`);
    file.write(content);
    // The move also points `file` at its new place: for `a.jpg` the address returned ends in
    // `a.jpg`, not `unfinished-a.jpg`.
    file.moveSync(new File(folder(), name), { overwrite: true });
    return file.uri;
  },

  async list() {
    // Before the first write there is no folder to list.
    if (!folder().exists) return [];
    return folder()
      .list()
      .filter((entry) => entry instanceof File)
      .map((file) => ({ name: file.name, path: file.uri, size: file.size ?? 0, modifiedAtMs: file.lastModified ?? 0 }));
  },

  async remove(name) {
    const file = new File(folder(), name);
    if (file.exists) file.delete();
  },
};
