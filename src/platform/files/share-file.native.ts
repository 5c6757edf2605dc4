/*
 * Shares a text by way of a file in the cache, because the share sheet takes a file's address and
 * not its content.
 */
import * as Sharing from 'expo-sharing';
import { deviceFile } from './files.native';
import type { SharedText } from './share-file';

export type { SharedText } from './share-file';

export function canShareFiles(): Promise<boolean> {
  return Sharing.isAvailableAsync();
}

export async function shareTextFile({ fileName, text, mimeType, title }: SharedText): Promise<void> {
  const copy = deviceFile('cache', fileName);
  copy.write(text);
  await Sharing.shareAsync(copy.uri, { mimeType, dialogTitle: title });
}
