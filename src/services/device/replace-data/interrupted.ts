import { snapshotsToInstall } from './install-owed';

/** At the start, before anybody asks for an outlet: a device that died after its wipe gets its data, also offline. */
export async function finishInterruptedInstall(): Promise<void> {
  try {
    if ((await snapshotsToInstall().size()) === null) return;
    const { installKeptSnapshots } = await import('./install');
    await installKeptSnapshots();
  } catch (error) {
    console.warn('[DeviceRestore] The interrupted install could not be finished', error);
  }
}
