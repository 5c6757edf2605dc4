import { nowIso } from '@/lib/dates/time';

/** The values that an e-VAT block shows. */
export interface EvatStampFields {
  sdc_id: string;
  receipt_number: string;
  internal_data: string;
  signature: string;
  mrc: string;
  stamped_at: string;
  line_item_count: number;
  qr_payload: string;
}

const FNV_OFFSET = 0x811c9dc5;
const FNV_PRIME = 16777619;

/** Not a secret: it only makes a simulated stamp the same on every device and every reprint. */
export function hashSeedHex(seed?: string | null): string {
  const text = seed ?? '';
  let first = FNV_OFFSET;
  let second = FNV_OFFSET;
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at);
    first = Math.imul(first ^ unit, FNV_PRIME);
    second = Math.imul(second ^ (unit + 97 * (at + 1)), FNV_PRIME);
  }
  const words = [first, second, first ^ second, first + second];
  const digits = words.map((word) => (word >>> 0).toString(16).padStart(8, '0')).join('');
  return digits.repeat(2).toUpperCase();
}

const inGroups = (text: string, size: number, between: string) =>
  Array.from({ length: text.length / size }, (_, at) => text.slice(at * size, (at + 1) * size)).join(between);

export function synthesizeSimulatorEvatFields(
  seed: string,
  { lineItemCount, stampedAt }: { lineItemCount?: number | null; stampedAt?: string | null } = {},
): EvatStampFields {
  const hash = hashSeedHex(seed);
  return {
    sdc_id: `E${hash.slice(0, 9)}`,
    receipt_number: [hash.slice(9, 14), hash.slice(14, 18), hash.slice(18, 21)].join('-'),
    internal_data: inGroups(hash.slice(12, 40), 4, '-'),
    signature: inGroups(hash.slice(20, 36), 4, '-'),
    mrc: inGroups(hash.slice(36, 48), 2, ':'),
    stamped_at: stampedAt || nowIso(),
    line_item_count: Number.isFinite(lineItemCount) ? Number(lineItemCount) : 0,
    qr_payload: `SIMULATOR:${seed}:${hash.slice(0, 16)}`,
  };
}
