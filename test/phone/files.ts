/*
 * Maps the phone's file URIs to real paths below one folder of this machine and does the work
 * there with synchronous calls of `fs`. `pathOf` turns a URI into such a path and `inside` builds
 * the URI of a child, so callers deal in URIs only. Copying and moving first settle their target
 * in `placeFor`. Photos and picked documents pass through `keep`, which puts a copy under a
 * numbered name into the cache.
 */
import * as fs from 'node:fs';
import { basename, dirname, join } from 'node:path';

const APPLICATION = '/data/user/0/app';
const DOWNLOADS = '/storage/emulated/0/Download';

interface Existing {
  overwrite?: boolean;
  idempotent?: boolean;
  intermediates?: boolean;
}

/** A phone's files, as expo-file-system's Kotlin uses them. They lie below a folder of this machine. */
export function openFiles(folder: string, chosen: { photo: string; document: string | null }) {
  for (const path of [`${APPLICATION}/files`, `${APPLICATION}/cache`, DOWNLOADS])
    fs.mkdirSync(join(folder, path), { recursive: true });

  const pathOf = (uri: string) => join(folder, decodeURIComponent(new URL(uri).pathname));
  // A missing entry gives undefined instead of an error, which the callers use as their test of
  // existence.
  const stat = (uri: string) => fs.statSync(pathOf(uri), { throwIfNoEntry: false });
  // `files.cache` ends with a slash and other folders may not, so one is cut before the new one.
  // The name is encoded because a `#` or `?` in it would otherwise end the path when `pathOf`
  // parses the URI.
  const inside = (uri: string, name: string) => `${uri.replace(/\/$/, '')}/${encodeURIComponent(name)}`;
  /** A folder as the target means a place in it. */
  const placeFor = (from: string, to: string, { overwrite = false }: Existing) => {
    // Moving `a.txt` to an existing folder `cache` means `cache/a.txt`, so the check for an
    // existing destination looks at that file and not at the folder.
    const place = stat(to)?.isDirectory() ? inside(to, basename(pathOf(from))) : to;
    if (stat(place) && !overwrite) throw new Error('Destination already exists');
    return place;
  };
  // Numbers the kept files, so that two photos become `1-photo.jpg` and `2-photo.jpg` and neither
  // overwrites the other.
  let kept = 0;

  const files = {
    documents: `file://${APPLICATION}/files/`,
    cache: `file://${APPLICATION}/cache/`,
    kind(uri: string): 'file' | 'folder' | null {
      const found = stat(uri);
      if (!found) return null;
      return found.isDirectory() ? 'folder' : 'file';
    },
    size: (uri: string) => stat(uri)?.size ?? 0,
    modifiedAt: (uri: string) => stat(uri)?.mtimeMs ?? null,
    create(uri: string, { overwrite = false, intermediates = false }: Existing = {}) {
      if (stat(uri) && !overwrite) throw new Error('Unable to create file: it already exists');
      if (intermediates) fs.mkdirSync(dirname(pathOf(uri)), { recursive: true });
      // This also empties an existing file when `overwrite` is set. Without `intermediates`, a
      // missing parent folder makes it throw.
      fs.writeFileSync(pathOf(uri), '');
    },
    createFolder(uri: string, { idempotent = false, intermediates = false }: Existing = {}) {
      if (!stat(uri) || !idempotent) fs.mkdirSync(pathOf(uri), { recursive: intermediates });
    },
    write: (uri: string, content: string | Uint8Array, { append = false } = {}) =>
      fs.writeFileSync(pathOf(uri), content, { flag: append ? 'a' : 'w' }),
    bytes: (uri: string): Uint8Array => fs.readFileSync(pathOf(uri)),
    text: (uri: string) => fs.readFileSync(pathOf(uri), 'utf8'),
    base64: (uri: string) => fs.readFileSync(pathOf(uri), 'base64'),
    list: (uri: string) =>
      fs
        .readdirSync(pathOf(uri), { withFileTypes: true })
        .map((entry) => ({ uri: inside(uri, entry.name), isDirectory: entry.isDirectory() })),
    copy(from: string, to: string, options: Existing = {}) {
      fs.copyFileSync(pathOf(from), pathOf(placeFor(from, to, options)));
    },
    move(from: string, to: string, options: Existing = {}) {
      // The result is the final place, which differs from `to` when that is a folder; the caller
      // needs it to keep track of the file.
      const place = placeFor(from, to, options);
      fs.renameSync(pathOf(from), pathOf(place));
      return place;
    },
    // There is no `force`, so removing what doesn't exist throws. A folder goes with all it
    // contains.
    remove: (uri: string) => fs.rmSync(pathOf(uri), { recursive: true }),

    /** A new file in the cache, as other modules leave theirs there. */
    keep(name: string, content: string | Uint8Array) {
      kept += 1;
      const uri = inside(files.cache, `${kept}-${name}`);
      files.write(uri, content);
      return uri;
    },
    takePhoto: () => files.keep('photo.jpg', fs.readFileSync(chosen.photo)),
    pick() {
      // Read at each call, so a test can change the choice between two picks. Null means that the
      // person closed the picker.
      const { document } = chosen;
      if (!document) return { canceled: true, assets: null };
      const name = basename(document);
      return { canceled: false, assets: [{ name, uri: files.keep(name, fs.readFileSync(document)) }] };
    },
  };
  return files;
}

export type Files = ReturnType<typeof openFiles>;
