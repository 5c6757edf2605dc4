/*
 * Writes a text into a folder of its own, then opens the share sheet on that file. The folder is
 * remembered between exports but created again before each, since the system may have emptied the
 * cache meanwhile.
 */
import { Directory, File, Paths } from 'expo-file-system';
import * as Sharing from 'expo-sharing';
import type { ExportedText } from './export-file';

export type { ExportedText } from './export-file';

/** Fixed with the first export of the run. */
let exportFolder: Directory | null = null;

function findExportFolder(): Directory {
  const parent = Paths.cache ?? Paths.document;
  if (!parent?.uri) throw new Error('File system is not available on this device.');
  return new Directory(parent, 'report-exports');
}

export async function exportTextFile({ fileName, content, mimeType, title }: ExportedText): Promise<void> {
  exportFolder ??= findExportFolder();
  exportFolder.create({ intermediates: true, idempotent: true });
  const file = new File(exportFolder, fileName);
  file.write(content);
  // Without sharing the export still ends normally, and the file stays in the folder.
  if (await Sharing.isAvailableAsync()) await Sharing.shareAsync(file.uri, { mimeType, dialogTitle: title });
}
