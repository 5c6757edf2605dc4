import { isRecord } from '@/lib/values/guards';

/** Reads a base64url part of a token as the JSON object it should hold; fails for anything that can't be read. */
export function decodeBase64UrlJson(encoded: string): Record<string, unknown> | null {
  const base64 = encoded.replaceAll('-', '+').replaceAll('_', '/');
  const binary = atob(base64.padEnd(Math.ceil(base64.length / 4) * 4, '='));
  const json = new TextDecoder().decode(Uint8Array.from(binary, (character) => character.charCodeAt(0)));
  const value: unknown = JSON.parse(json);
  return isRecord(value) ? value : null;
}
