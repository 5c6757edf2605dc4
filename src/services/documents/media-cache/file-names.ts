/*
 * Chooses file names for cached media that stay inside one folder. A name is built from what the
 * asset offers, reduced to letters, digits, underscores, dots and hyphens, and numbered until it
 * is free and passes the same check that manifest entries must pass when read back.
 */
import { filledText, type ServerRow } from '@/lib/values/server-row';

export const MANIFEST_NAME = 'manifest.json';

const EXTENSIONS = new Map([
  ['image/jpeg', 'jpg'],
  ['image/jpg', 'jpg'],
  ['image/png', 'png'],
  ['image/webp', 'webp'],
  ['image/gif', 'gif'],
  ['application/pdf', 'pdf'],
]);

const cleaned = (text: string) => text.replace(/[^\w.-]/g, '_');

function split(name: string): { stem: string; extension: string } {
  // A dot in first place starts no extension: .env is all stem.
  const dot = name.lastIndexOf('.');
  return dot > 0 ? { stem: name.slice(0, dot), extension: name.slice(dot + 1) } : { stem: name, extension: '' };
}

/** It can't lead out of the folder, or over the manifest. */
export const isSafeName = (name: string): boolean =>
  name === cleaned(name) && /[^.]/.test(name) && name.toLowerCase() !== MANIFEST_NAME;

/** A free name for the asset at this position, counted from 1. */
export function newFileName(asset: ServerRow, url: string, position: number, inUse: ReadonlySet<string>): string {
  const own = split(filledText(asset.filename) ?? '');
  const lastSegment = (address: string) => split(address.slice(address.lastIndexOf('/') + 1));
  // The asset's own ending wins, then that of the address without its query, then the MIME type.
  // An ending longer than five characters is passed over.
  const extension =
    [own.extension, lastSegment(url.replace(/\?.*/, '')).extension].find(({ length }) => length >= 1 && length <= 5) ??
    EXTENSIONS.get(String(asset.mimeType));
  const given = [own.stem, lastSegment(url).stem, asset.productId, asset.entityId, asset.id]
    .map(filledText)
    .find(Boolean);
  const stem = cleaned(given ?? `asset-${position}`);
  const ending = extension ? `.${cleaned(extension.toLowerCase())}` : '';
  let name = stem + ending;
  // With logo.png in use the next try is logo-1.png. The number also mends a stem of dots alone.
  for (let count = 1; inUse.has(name) || !isSafeName(name); count++) name = `${stem}-${count}${ending}`;
  return name;
}
