import { delay } from '@/lib/dates/time';

export const bytesOf = (data: string) =>
  Uint8Array.from({ length: data.length }, (_, index) => data.charCodeAt(index) & 0xff);

export const binaryToBase64 = (data: string) =>
  btoa(data.replace(/[\u0100-\uffff]/g, (character) => String.fromCharCode(character.charCodeAt(0) & 0xff)));

/** Printers have small buffers and no way to say that one is full. */
export async function writeInChunks(
  bytes: Uint8Array,
  { size, pauseMs }: { size: number; pauseMs: number },
  write: (chunk: Uint8Array) => Promise<void>,
): Promise<void> {
  for (let at = 0; at < bytes.length; at += size) {
    if (at > 0) await delay(pauseMs);
    await write(bytes.slice(at, at + size));
  }
}
