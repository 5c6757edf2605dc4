/** A device installs its application by other ways. */
export function followReleases(_onNewRelease: () => void): void {}

export const fetchNewRelease = async (): Promise<boolean> => false;

export const keepForOffline = (): void => {};
