/*
 * Checks the pure functions behind the API address and the version constants. They take their
 * settings as arguments, so each case passes made-up values and needs no change to environment
 * variables or the build configuration.
 */
import { describe, expect, it } from 'vitest';
import { type ApiUrlSettings, chooseApiBaseUrl } from './api';
import { DEVELOPMENT_API_URL, PRODUCTION_API_URL, STAGING_API_URL } from './deployment';
import { buildNumberOf, getNumericVersion, versionOf } from './version';

describe('the API address', () => {
  // All sources start out blank and without a local server, so each row names only the settings it
  // is about.
  const choose = (settings: Partial<ApiUrlSettings>) =>
    chooseApiBaseUrl({ apiUrl: '', configApiUrl: '', environment: '', localServerUrl: () => null, ...settings });

  // The order of precedence shows in the rows: an explicit address beats even "production", and
  // one made of blanks gives way to the configured one. "PROD " matches because the name is
  // trimmed and lowercased first.
  it.each<[string, Partial<ApiUrlSettings>, string]>([
    ['an explicit address wins', { apiUrl: 'https://a.example', environment: 'production' }, 'https://a.example'],
    ['a slash at the end is left out', { apiUrl: 'https://a.example/pos/' }, 'https://a.example/pos'],
    ['blanks are no address', { apiUrl: '  ', configApiUrl: 'https://b.example' }, 'https://b.example'],
    ['production', { environment: 'PROD ' }, PRODUCTION_API_URL],
    ['development', { environment: 'dev' }, DEVELOPMENT_API_URL],
    ['any other name', { environment: 'qa' }, STAGING_API_URL],
    ['a developer machine', { localServerUrl: () => 'http://localhost:3001' }, 'http://localhost:3001'],
  ])('%s', (_name, settings, expected) => expect(choose(settings)).toBe(expected));

  it('never falls back to production in a release without settings', () => {
    expect(() => choose({})).toThrow(
      /^\[API Config\] Missing .*EXPO_PUBLIC_API_URL.*EXPO_PUBLIC_APP_ENV.*production\.$/,
    );
  });
});

// A part that is no number counts as 0, so 1.x.3 gives 10000 + 0 + 3. In 1.100.0 the middle part
// adds 100 × 100, which makes it equal to version 2.
it.each([
  ['1.35.4', 13_504],
  ['2', 20_000],
  ['1.x.3', 10_003],
  ['1.100.0', 20_000],
])('numbers version %s as %i', (version, expected) => expect(getNumericVersion(version)).toBe(expected));

// Blank strings and NaN count as missing, so the next source is tried, down to the fixed defaults.
it('takes version and build from the first source that has one', () => {
  expect(versionOf({ version: ' 1.2.3 ', manifestVersion: '9' })).toBe('1.2.3');
  expect(versionOf({ version: ' ', manifestVersion: '9' })).toBe('9');
  expect(versionOf({})).toBe('1.0.0');
  expect(buildNumberOf({ androidVersionCode: 244, iosBuildNumber: '7' })).toBe('244');
  expect(buildNumberOf({ androidVersionCode: Number.NaN, iosBuildNumber: ' 7 ' })).toBe('7');
  expect(buildNumberOf({})).toBe('1');
});
