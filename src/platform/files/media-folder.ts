/** The folder of one outlet's media files. Files go by their names in it. */
export interface MediaFolder {
  /** With its missing parents. */
  create(): Promise<void>;
  pathOf(name: string): string;
  has(name: string): Promise<boolean>;
  list(): Promise<string[]>;
  /** Null when there is no such file. */
  readText(name: string): Promise<string | null>;
  writeText(name: string, text: string): Promise<void>;
  download(url: string, name: string): Promise<void>;
  /** Replaces what has the new name. */
  rename(from: string, to: string): Promise<void>;
  /** A file that doesn't exist is no error. */
  remove(name: string): Promise<void>;
}

/** A browser has none: there the service worker keeps the pictures that were shown. */
export const mediaFolderOf = (_storeId: string): MediaFolder | null => null;
