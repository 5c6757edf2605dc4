import { getElectronApi } from '../app/runtime';

/** One text kept outside the application's own data, where it outlives a reinstall. A browser has no such place. */
export interface DurableBackup {
  exists(): boolean;
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
  clear(): Promise<void>;
}

function assertDone(answer: { ok: boolean } | undefined): void {
  if (answer && !answer.ok) throw new Error('The desktop shell refused.');
}

export const durableBackup: DurableBackup = {
  exists: () => Boolean(getElectronApi()?.writePendingUploadsBackup),
  read: async () => (await getElectronApi()?.readPendingUploadsBackup?.())?.contents ?? null,
  write: async (text) => assertDone(await getElectronApi()?.writePendingUploadsBackup?.(text)),
  clear: async () => assertDone(await getElectronApi()?.clearPendingUploadsBackup?.()),
};
