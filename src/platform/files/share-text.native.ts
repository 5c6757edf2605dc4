/*
 * Passes a text straight to the system's share sheet, without making a file.
 */
import { Share } from 'react-native';
import type { SharedMessage } from './share-text';

export type { SharedMessage } from './share-text';

export async function shareText({ title, text }: SharedMessage): Promise<void> {
  await Share.share({ title, message: text }, { dialogTitle: title });
}
