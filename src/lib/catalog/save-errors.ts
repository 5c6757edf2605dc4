/*
 * Turns whatever a failed product save throws into a title and a message that a person can act on.
 * A clash over a SKU or barcode is recognised by its code or by its wording. Both the errors made
 * here and those that are classified take their words from CLASHES, so they read alike. Anything
 * else passes through with its own message.
 */
import { isRecord } from '@/lib/values/guards';

export const SKU_ALREADY_USED_TITLE = 'SKU already used';
export const BARCODE_ALREADY_USED_TITLE = 'Barcode already used';
export const USE_NEW_SKU_ACTION_LABEL = 'Use a new SKU';
export const PRODUCT_IDENTIFIER_SCOPE_NOTE = 'These codes are shared across every shop in this business.';

export type ProductCodeKind = 'sku' | 'barcode';

/**
 * Incoming codes are put in upper case before they are compared with `code`, so these must stay
 * upper case.
 */
const CLASHES = {
  sku: {
    code: 'SKU_EXISTS',
    word: 'SKU',
    title: SKU_ALREADY_USED_TITLE,
    advice: 'You can use a new unique SKU, or type a different one.',
  },
  barcode: {
    code: 'BARCODE_EXISTS',
    word: 'barcode',
    title: BARCODE_ALREADY_USED_TITLE,
    advice: 'Change the barcode, or leave it blank and we will create a unique one.',
  },
} as const;

/**
 * Blank text becomes null and not '', so that a `??` chain goes on to its next candidate.
 */
const trimmed = (value: unknown): string | null => (typeof value === 'string' && value.trim()) || null;

/**
 * The name ' Rice ' gives "This SKU is already on Rice.", and a blank one "used on another
 * product". clashPattern knows "sku is already", so the sentence is recognised even where the code
 * got lost.
 */
function clashSentence(kind: ProductCodeKind, existingName?: string | null): string {
  const name = trimmed(existingName);
  return `This ${CLASHES[kind].word} is already ${name ? `on ${name}` : 'used on another product'}.`;
}

/** Shaped like the server's refusal, so that one rule words both. */
export class ProductCodeTakenError extends Error {
  readonly code: string;
  readonly existing_name: string | null;
  readonly payload: { code: string; existing_name: string | null };

  constructor(kind: ProductCodeKind, existingName?: string | null) {
    super(clashSentence(kind, existingName));
    this.code = CLASHES[kind].code;
    this.existing_name = trimmed(existingName);
    this.payload = { code: this.code, existing_name: this.existing_name };
  }
}

export const skuExistsError = (existingName?: string | null) => new ProductCodeTakenError('sku', existingName);
export const barcodeExistsError = (existingName?: string | null) => new ProductCodeTakenError('barcode', existingName);

const describeClash = (kind: ProductCodeKind, existingName?: string | null) =>
  [clashSentence(kind, existingName), PRODUCT_IDENTIFIER_SCOPE_NOTE, CLASHES[kind].advice].join('\n\n');

export const describeSkuAlreadyUsed = (existingName?: string | null) => describeClash('sku', existingName);
export const describeBarcodeAlreadyUsed = (existingName?: string | null) => describeClash('barcode', existingName);

export interface ProductSaveError {
  title: string;
  message: string;
  kind: ProductCodeKind | null;
  existingName: string | null;
  canAllocateSku: boolean;
}

/** A database's own words for the clash reach the device unchanged at times. */
const clashPattern = (kind: ProductCodeKind) =>
  new RegExp(
    `idx_products_(merchant|business)_${kind}_unique|unique constraint.*${kind}|duplicate key.*\\b${kind}\\b|${kind}_exists|${kind} is already`,
    'is',
  );

export function classifyProductSaveError(error: unknown, fallbackMessage: string): ProductSaveError {
  const own = isRecord(error) ? error : {};
  const payload = isRecord(own.payload) ? own.payload : {};
  // The payload's code goes before the error's own; a blank one counts as absent.
  const code = (trimmed(payload.code) ?? trimmed(own.code))?.toUpperCase();
  const text = isRecord(error) ? (trimmed(own.message) ?? '') : String(error ?? '').trim();
  const kinds = ['sku', 'barcode'] as const;
  // SKU is tried first, so an error that fits both kinds is reported as a SKU clash.
  const kind = kinds.find((one) => code === CLASHES[one].code || clashPattern(one).test(text));
  // The fallback is used only where the error has no words of its own.
  if (!kind)
    return { title: 'Error', message: text || fallbackMessage, kind: null, existingName: null, canAllocateSku: false };

  // The first name that is not blank wins, the payload's before the error's.
  const names = [payload.existing_name, payload.existingName, own.existing_name, own.existingName];
  const existingName = names.map(trimmed).find(Boolean) ?? null;
  return {
    title: CLASHES[kind].title,
    message: describeClash(kind, existingName),
    kind,
    existingName,
    canAllocateSku: kind === 'sku',
  };
}

export const describeProductSaveError = (error: unknown, fallbackMessage: string): string =>
  classifyProductSaveError(error, fallbackMessage).message;
