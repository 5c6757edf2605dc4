import { textFile } from '@/platform/files/files';

/**
 * There from before the wipe until all is installed, and the only sign that something is owed: a browser that is killed
 * has forgotten what its key-value store was told last.
 */
export const snapshotsToInstall = () => textFile('documents', 'snapshots-to-install.json');
