/*
 * Checks what the build configuration and its plugins produce: update settings, Android manifest
 * entries, and edits to Gradle and Java sources. One helper imports the configuration afresh under
 * stubbed environment variables; another hands file contents straight to a plugin, without
 * generating a project. Several tests feed a plugin its own output, because an edit applied twice
 * must not pile up.
 */
import { execFile } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { promisify } from 'node:util';
import { afterEach, expect, it, vi } from 'vitest';
import { tool } from '../scripts/tool';

afterEach(() => vi.unstubAllEnvs());

async function updatesOfBuild(settings: Record<string, string>) {
  // The stubs last until the test ends, so a second call in the same test adds to the settings of
  // the first.
  for (const [name, value] of Object.entries(settings)) vi.stubEnv(name, value);
  // The settings take effect while the module is evaluated; without the reset a later import would
  // return the cached result.
  vi.resetModules();
  return (await import('../app.config')).default.updates;
}

/** What a plugin makes of a file in the generated Android project. */
async function rewritten(plugin: string, file: string, contents: string): Promise<string> {
  // Given an empty configuration, the plugin registers its edit under the name of the file it
  // changes, and the test calls that function itself.
  const { mods } = createRequire(import.meta.url)(`../plugins/${plugin}.cjs`)({});
  // Ends the chain of edits by handing the configuration back, so the result holds this plugin's
  // work alone.
  const modRequest = { nextMod: (config: unknown) => config };
  return (await mods.android[file]({ modRequest, modResults: { contents } })).modResults.contents;
}

const SERVER = { VESK_UPDATES_URL: 'https://updates.vesk.example' };

it('builds no application that would run an unsigned bundle', async () => {
  // Without a server address updates are simply off; with an address but no certificate the
  // configuration refuses to load.
  expect(await updatesOfBuild({})).toEqual({ enabled: false });
  await expect(updatesOfBuild(SERVER)).rejects.toThrow('VESK_UPDATES_CERTIFICATE');
});

it.each([
  ['production', 'production'],
  ['prod', 'production'],
  ['staging', 'preview'],
])('a build for "%s" follows the releases of %s', async (environment, channel) => {
  const settings = { ...SERVER, VESK_UPDATES_CERTIFICATE: 'updates.pem', EXPO_PUBLIC_APP_ENV: environment };
  expect(await updatesOfBuild(settings)).toMatchObject({
    codeSigningCertificate: 'updates.pem',
    requestHeaders: { 'expo-channel-name': channel },
  });
  // Imported after the stubs and the reset, so the channel that the application reports comes from
  // the same environment as the request header.
  expect((await import('@/lib/diagnostics/version-info')).getUpdateChannel()).toBe(channel);
});

it.each([
  [
    'devices nearby say nothing about where the phone is, or only who gives that away finds any',
    /"android.permission.BLUETOOTH_SCAN","android:usesPermissionFlags":"neverForLocation"/,
  ],
  ['a scanner that connects leaves the page open', /"android:configChanges":"[^"]*\|navigation"/],
])('tells Android that %s', async (_what, line) => {
  // Introspection evaluates the plugins' edits too and prints them as JSON, which is why the
  // patterns match compact text.
  const { stdout } = await promisify(execFile)(...tool('expo', 'config', '--type', 'introspect', '--json'));
  expect(stdout).toMatch(line);
});

it('signs packages with the key that is named, also in a project that was written before', async () => {
  const write = (contents: string, key: string) => {
    vi.stubEnv('VESK_ANDROID_KEY_FILE', key);
    return rewritten('with-release-key', 'appBuildGradle', contents);
  };
  const signed = await write('android {}\n', 'till.p12');
  expect(signed).toMatch(/^apply from: '..\/..\/plugins\/release-key.gradle'$/m);
  expect(await write(signed, 'till.p12')).toBe(signed);
  // An empty key takes the line out again and restores the original contents exactly.
  expect(await write(signed, '')).toBe('android {}\n');
});

it('gives Gradle the version that it would ask every repository for, also in a project that was written before', async () => {
  const steady = await rewritten('with-steady-build', 'projectBuildGradle', 'allprojects {}\n');
  expect(steady).toMatch(/^apply from: '..\/plugins\/steady-build.gradle'$/m);
  expect(await rewritten('with-steady-build', 'projectBuildGradle', steady)).toBe(steady);
});

it('has the threads of a socket end also in the installed version of its library, and changes it once', () => {
  const { withEndingThreads } = createRequire(import.meta.url)('../plugins/with-ending-sockets.cjs');
  const library = 'node_modules/react-native-tcp-socket/android/src/main/java/com/asterinet/react/tcpsocket';
  // Works on the installed source, so an upgrade of the library that alters the expected code
  // shows up here.
  const changed = withEndingThreads(readFileSync(`${library}/TcpSocketClient.java`, 'utf8'));
  expect(changed).not.toContain('= Executors.');
  expect(withEndingThreads(changed)).toBe(changed);
  // Source without the expected code has to raise an error, as an edit that silently did nothing
  // would go unnoticed.
  expect(() => withEndingThreads('class TcpSocketClient {}')).toThrow('this version of react-native-tcp-socket');
});
