/*
 * Offers Expo's file and folder classes over the phone's files outside. An object holds only its
 * URI and asks again at each access, so existence and size follow the disk. Immediate calls go
 * through `ask`; reading content and downloading go through `expoCall`, which gives a promise and
 * puts the call's name in front of a failure.
 */
import { expoCall, SharedObject } from './expo-core';
import { ask, outside } from './outside';

const { files, network } = outside;

interface Existing {
  overwrite?: boolean;
  idempotent?: boolean;
  intermediates?: boolean;
}

/** The library's own classes extend these, so each call is a method. */
class Entry extends SharedObject {
  uri: string;

  constructor(uri: string) {
    super();
    this.uri = String(uri);
  }
  get lastModified() {
    return ask(() => files.modifiedAt(this.uri));
  }
  validatePath() {}
  delete() {
    ask(() => files.remove(this.uri));
  }
  copySync(to: Entry, options?: Existing) {
    ask(() => files.copy(this.uri, to.uri, options));
  }
  moveSync(to: Entry, options?: Existing) {
    // After a move the object stands for the file at its new place, which may be inside the target
    // folder. If the move throws, the old URI stays. A copy leaves it as it was.
    this.uri = ask(() => files.move(this.uri, to.uri, options));
  }
  /**
   * Does the work at once, but being `async` it turns an error into a rejection; `move` does the
   * same.
   */
  async copy(to: Entry, options?: Existing) {
    this.copySync(to, options);
  }
  async move(to: Entry, options?: Existing) {
    this.moveSync(to, options);
  }
}

class FileSystemFile extends Entry {
  get exists() {
    // A folder at this URI counts as no file, and `FileSystemDirectory` likewise ignores a file.
    return ask(() => files.kind(this.uri)) === 'file';
  }
  get size() {
    return ask(() => files.size(this.uri));
  }
  get contentUri() {
    return this.uri.replace('file://', 'content://files');
  }
  create(options?: Existing) {
    ask(() => files.create(this.uri, options));
  }
  write(content: string | Uint8Array, options?: { append?: boolean }) {
    ask(() => files.write(this.uri, content, options));
  }
  bytes() {
    return expoCall('FileSystemFile.bytes', () => files.bytes(this.uri));
  }
  text() {
    return expoCall('FileSystemFile.text', () => files.text(this.uri));
  }
  base64() {
    return expoCall('FileSystemFile.base64', () => files.base64(this.uri));
  }
}

class FileSystemDirectory extends Entry {
  get exists() {
    return ask(() => files.kind(this.uri)) === 'folder';
  }
  create(options?: Existing) {
    ask(() => files.createFolder(this.uri, options));
  }
  listAsRecords() {
    return ask(() => files.list(this.uri));
  }
  createDirectory(name: string) {
    const folder = new FileSystemDirectory(`${this.uri.replace(/\/$/, '')}/${name}`);
    // An existing folder is kept with its contents, whereas `createFile` empties an existing file.
    folder.create({ idempotent: true });
    return folder;
  }
  createFile(name: string) {
    const file = new FileSystemFile(`${this.uri.replace(/\/$/, '')}/${name}`);
    file.create({ overwrite: true });
    return file;
  }
}

export const expoFileSystem = {
  FileSystemFile,
  FileSystemDirectory,
  documentDirectory: files.documents,
  cacheDirectory: files.cache,
  bundleDirectory: 'asset:///',
  appleSharedContainers: {},
  totalDiskSpace: 16e9,
  availableDiskSpace: 8e9,
  info(uri: string) {
    // A missing entry has the kind null, which makes both answers false rather than an error.
    const kind = files.kind(uri);
    return { exists: kind !== null, isDirectory: kind === 'folder' };
  },
  downloadFileAsync: (url: string, to: Entry) =>
    expoCall('FileSystem.downloadFileAsync', () => network.download(url, to.uri)),
};
