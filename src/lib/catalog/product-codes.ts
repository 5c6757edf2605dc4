import { newId } from '@/lib/ids';
import { numberBesideName } from './product-search';

// The barcodes and SKUs that a device makes up for a product whose own were left empty.

type IsTaken = (code: string) => Promise<boolean>;

const MAX_ATTEMPTS = 8;

export function formatDdMmYy(date = new Date()): string {
  return [date.getDate(), date.getMonth() + 1, date.getFullYear() % 100]
    .map((part) => String(part).padStart(2, '0'))
    .join('');
}

/** Eight characters of a UUID with a letter among them, so that the code can't pass for a manufacturer's number. */
export function pickMixedHexSlice(text: string): string | null {
  const windows = text.replaceAll('-', '').toUpperCase().match(/.{8}/g) ?? [];
  return windows.find((window) => /^[0-9A-F]+$/.test(window) && /[A-F]/.test(window)) ?? null;
}

export function generateBarcode({ uuid, now }: { uuid?: string; now?: Date } = {}): string {
  const fresh = newId();
  const slice = pickMixedHexSlice(uuid || newId()) ?? pickMixedHexSlice(fresh) ?? fresh.slice(0, 8).toUpperCase();
  return `${slice}${formatDdMmYy(now)}`;
}

async function firstFree(make: () => string, isTaken: IsTaken, maxAttempts = MAX_ATTEMPTS): Promise<string | null> {
  for (let attempt = 0; attempt < maxAttempts; attempt++) {
    const code = make();
    if (!(await isTaken(code))) return code;
  }
  return null;
}

/** Always gives a code: the last resort isn't tested. */
export async function allocateUniqueBarcode(options: {
  isTaken: IsTaken;
  uuidFactory?: () => string;
  now?: Date;
  maxAttempts?: number;
}): Promise<string> {
  const { isTaken, uuidFactory, now, maxAttempts } = options;
  const free = await firstFree(() => generateBarcode({ uuid: uuidFactory?.(), now }), isTaken, maxAttempts);
  return free ?? `${generateBarcode({ now })}X`;
}

const SIZE = /(\d+(?:\.\d+)?)\s*(ML|MG|KG|LB|OZ|G|L)/;
const USUAL_SKU_LENGTH = 12;
const RANDOM_LENGTH = 3;

const randomPart = (length: number) =>
  Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36))
    .join('')
    .toUpperCase();

export const collapseSkuDashes = (text: string): string => text.replace(/-+/g, '-').replace(/^-|-$/g, '');

/** "Cooking oil 1.5 L" gives "COO-1.5L-" and three random characters. */
export function generateSKU(name: string): string {
  const text = name.trim().toUpperCase();
  if (text === '') return `P-${Date.now().toString(36).toUpperCase().slice(4)}${randomPart(3)}`;
  const [, amount = '', unit = ''] = SIZE.exec(text) ?? [];
  const stem = stemOf(text.replace(SIZE, ''));
  const tail = `-${amount}${unit}-${randomPart(RANDOM_LENGTH)}`;
  const sku = collapseSkuDashes(stem + tail);
  return sku.length > USUAL_SKU_LENGTH ? collapseSkuDashes(stem.slice(0, 4) + tail) : sku;
}

function stemOf(text: string): string {
  const [first, second] = text
    .replace(/[^A-Z0-9\s]/g, '')
    .split(/\s+/)
    .filter(Boolean);
  if (!first) return 'PRD';
  return second ? `${first.slice(0, 3)}-${second.slice(0, 2)}` : first.slice(0, 4);
}

/** The server's: these and a number. */
export const skuLetters = (name: string): string =>
  (name.match(/[A-Za-z]/g) ?? ['P']).slice(0, 3).join('').toUpperCase();

/** By a device or the server. Such a SKU tells nobody more than the name does; one that ends in 001 is a person's. */
export function isMadeUpSku(sku: string, name: string): boolean {
  const made = generateSKU(name);
  const isDevices = sku.length === made.length && sku.startsWith(made.slice(0, -RANDOM_LENGTH));
  return !/-0\d+$/.test(sku) && (isDevices || new RegExp(`^${skuLetters(name)}-\\d+$`).test(sku));
}

interface Named {
  name: string;
  sku?: string | null;
}

/** As the till names what shares its name with another article. Such a number mustn't be cut off. */
export function numberInName({ name, sku }: Named): string | undefined {
  return sku ? [sku, numberBesideName(name, sku)].find((number) => name.endsWith(` ${number}`)) : undefined;
}

/** Always gives a code: the last resort isn't tested. */
export async function allocateUniqueSku(options: {
  name: string;
  isTaken: IsTaken;
  maxAttempts?: number;
}): Promise<string> {
  const { name, isTaken, maxAttempts } = options;
  return (await firstFree(() => generateSKU(name), isTaken, maxAttempts)) ?? `${generateSKU(name)}-${randomPart(4)}`;
}
