/*
 * Gives each store a media folder of its own under the documents, with files addressed by bare
 * names. Only `create` makes the folder, so it has to come before the first listing, write or
 * download.
 */
import { Directory, File, Paths } from 'expo-file-system';
import type { MediaFolder } from './media-folder';

export type { MediaFolder } from './media-folder';

export function mediaFolderOf(storeId: string): MediaFolder | null {
  const folder = new Directory(Paths.document, 'qivo-media', storeId);
  const file = (name: string) => new File(folder, name);
  return {
    create: async () => folder.create({ idempotent: true, intermediates: true }),
    pathOf: (name) => file(name).uri,
    has: async (name) => file(name).exists,
    list: async () => folder.list().map(({ name }) => name),
    readText: async (name) => (file(name).exists ? file(name).text() : null),
    writeText: async (name, text) => file(name).write(text),
    async download(url, name) {
      await File.downloadFileAsync(url, file(name));
    },
    // Without `overwrite` the move would fail when a file already has the new name.
    rename: async (from, to) => file(from).moveSync(file(to), { overwrite: true }),
    async remove(name) {
      if (file(name).exists) file(name).delete();
    },
  };
}
