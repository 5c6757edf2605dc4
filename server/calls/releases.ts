import manifest from '../../package.json' with { type: 'json' };
import type { Router } from '../http/router';
import type { Services } from '../services';

/** The newest release, as the maker's console would publish it. */
export interface Release {
  version: string;
  runtimeVersion: string;
  minSupportedVersion: string;
  forceUpdate: boolean;
  requiresReinstall: boolean;
  releaseNotes: string;
  apkUrl?: string;
}

/** The version beside this server: nobody has anything to update. */
export const ownRelease = (): Release => ({
  version: manifest.version,
  runtimeVersion: manifest.version,
  minSupportedVersion: '0.0.0',
  forceUpdate: false,
  requiresReinstall: false,
  releaseNotes: '',
});

/** Both need no session: a device asks before anybody has signed in. */
export function releaseCalls(routes: Router, { release }: Services): void {
  routes.get('/version', () => {
    const { version, minSupportedVersion, forceUpdate, releaseNotes, apkUrl } = release;
    return { version, minSupportedVersion, forceUpdate, releaseNotes, buildDate: null, metadata: { apkUrl } };
  });

  routes.get('/versions.json', () => {
    const { forceUpdate: _, ...entry } = release;
    return { production: entry, preview: entry };
  });
}
