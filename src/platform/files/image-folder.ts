export interface ImageFile {
  name: string;
  /** The address by which an image view draws it. */
  path: string;
  size: number;
  /** 0 when the system doesn't say. */
  modifiedAtMs: number;
}

/** The folder of product pictures, made when it is first written to. */
export interface ImageFolder {
  /** The file's path; null when there is no such file. */
  find(name: string): Promise<string | null>;
  /** The file is there whole or not at all. Gives its path. */
  write(name: string, content: Uint8Array): Promise<string>;
  list(): Promise<ImageFile[]>;
  /** A file that doesn't exist is no error. */
  remove(name: string): Promise<void>;
}

/** A browser has none: there the service worker keeps the pictures that were shown. */
export const imageFolder: ImageFolder | null = null;
