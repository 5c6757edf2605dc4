/*
 * Keeps texts as files in the device's cache or documents folder. A `File` is only an address, so
 * reading, appending and removing ask anew whether it exists.
 */
import { File, Paths } from 'expo-file-system';
import type { FileFolder, TextFile } from './files';

export type { FileFolder, TextFile } from './files';

export const deviceFile = (folder: FileFolder, name: string) =>
  new File(folder === 'cache' ? Paths.cache : Paths.document, name);

export function textFile(folder: FileFolder, name: string): TextFile {
  const file = deviceFile(folder, name);
  return {
    size: async () => (file.exists ? file.size : null),
    read: async () => (file.exists ? file.text() : null),
    write: async (text) => file.write(text),
    append: async (text) => {
      if (!file.exists) file.create();
      // Without `append` this would replace the whole text.
      file.write(text, { append: true });
    },
    remove: async () => {
      if (file.exists) file.delete();
    },
  };
}
