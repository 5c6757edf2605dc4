/*
 * Checks how version and build become a label, and that the shell's version outlives a failed
 * answer. That version is held in a variable of the module, which unstubbing the globals doesn't
 * reset, so the fallback to `APP_VERSION` has to be checked before the first answer.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { APP_VERSION, getClientAppVersion, getClientAppVersionSync, versionLabel, versionParts } from './version-label';

afterEach(() => vi.unstubAllGlobals());

it.each([
  [{ nativeVersion: '1.35.4', nativeBuild: 244, runningVersion: '1.36.0' }, 'v1.35.4 (build 244)'],
  [{ nativeVersion: '1.35.4', nativeBuild: ' ', runningBuild: '3' }, 'v1.35.4'],
  [{ nativeVersion: '', nativeBuild: '7', runningVersion: '1.36.0' }, 'build 7'],
  [{ nativeVersion: '', nativeBuild: '' }, 'development build'],
  [{ runningVersion: '1.36.0', runningBuild: '250' }, 'v1.36.0 (build 250)'],
])('labels %o', (app, label) => expect(versionLabel(versionParts(app))).toBe(label));

it('remembers the version of the desktop shell, also when it stops answering', async () => {
  expect(getClientAppVersionSync()).toBe(APP_VERSION);
  // The shell answers once, then without a version, then rejects; all three calls must still give
  // "2.0.1".
  const getEnv = vi
    .fn()
    .mockResolvedValueOnce({ appVersion: '2.0.1' })
    .mockResolvedValueOnce({})
    .mockRejectedValue('gone');
  vi.stubGlobal('electronAPI', { isElectron: true, getEnv });
  for (let call = 0; call < 3; call++) expect(await getClientAppVersion()).toBe('2.0.1');
  expect(getClientAppVersionSync()).toBe('2.0.1');
});
