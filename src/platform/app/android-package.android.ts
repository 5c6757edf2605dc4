import { DownloadTask, File, FileMode } from 'expo-file-system';
import { startActivityAsync } from 'expo-intent-launcher';
import { deviceFile } from '../files/files.native';
import { nativeCauseOf } from '../native-cause';
import type { AndroidPackages, PackageTransfer } from './android-package';

export type { AndroidPackages, Intent, PackageTransfer } from './android-package';

/** The message reaches the cashier. The module says "Unable to download a file:" once at each of its layers. */
function inPlainWords(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  return new Error(nativeCauseOf(error).replace(/^(Unable to download a file: )+/, '$1'), { cause: error });
}

/** A task that has failed can't go on, so every stretch of a download gets one of its own. */
async function transfer({ url, path, offset, signal, onProgress }: PackageTransfer): Promise<boolean> {
  if (signal.aborted) return false;
  let announcedBytes: number | undefined;
  const options = {
    onProgress({ totalBytes, bytesWritten }: { totalBytes: number; bytesWritten: number }) {
      // A task forgets a pause that came before it had started.
      if (signal.aborted) stop();
      // Its last report gives whatever was written as the total, which would let every size pass.
      announcedBytes ??= Math.max(0, totalBytes);
      onProgress(announcedBytes, bytesWritten);
    },
  };
  const task =
    offset > 0
      ? DownloadTask.fromSavable({ url, fileUri: path, isDirectory: false, resumeData: String(offset) }, options)
      : new DownloadTask(url, new File(path), options);
  // Paused, never cancelled: a task that is cancelled between two reads doesn't answer at all.
  const stop = () => {
    if (task.state === 'active') task.pause();
  };
  signal.addEventListener('abort', stop);
  try {
    return (await (offset > 0 ? task.resumeAsync() : task.downloadAsync())) !== null;
  } catch (error) {
    throw inPlainWords(error);
  } finally {
    signal.removeEventListener('abort', stop);
    task.release();
  }
}

export const androidPackages: AndroidPackages = {
  pathOf(folder, name) {
    try {
      return deviceFile(folder, name).uri;
    } catch {
      return null;
    }
  },
  async size(path) {
    const file = new File(path);
    return file.exists ? file.size : null;
  },
  async read(path, position, length) {
    const handle = new File(path).open(FileMode.ReadOnly);
    try {
      handle.offset = position;
      return handle.readBytes(length);
    } finally {
      handle.close();
    }
  },
  copy: (from, to) => new File(from).copy(new File(to), { overwrite: true }),
  async remove(path) {
    const file = new File(path);
    if (file.exists) file.delete();
  },
  transfer,
  contentUri: (path) => new File(path).contentUri,
  async startActivity(action, intent) {
    await startActivityAsync(action, intent);
  },
};
