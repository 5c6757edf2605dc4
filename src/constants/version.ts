/*
 * Derives the version and build number from the build configuration, once, when the module loads.
 * The functions take the facts as an argument, so they can be tried with other values than this
 * build's.
 */
import { buildConfig } from './build-config';

type BuildFacts = Partial<typeof buildConfig>;

const text = (value: unknown): string | null => (typeof value === 'string' && value.trim() ? value.trim() : null);

export function versionOf(build: BuildFacts): string {
  return text(build.version) ?? text(build.manifestVersion) ?? '1.0.0';
}

export function buildNumberOf(build: BuildFacts): string {
  const code = build.androidVersionCode;
  // An Android code wins over the iOS number whenever it is a finite number, 0 included.
  if (typeof code === 'number' && Number.isFinite(code)) return String(code);
  return text(build.iosBuildNumber) ?? '1';
}

export const APP_VERSION = versionOf(buildConfig);
export const BUILD_NUMBER = buildNumberOf(buildConfig);
export const VERSION_STRING = `v${APP_VERSION}`;
export const FULL_VERSION_STRING = `v${APP_VERSION} (${BUILD_NUMBER})`;
/**
 * Must stay below APP_VERSION, which the call reads as its default argument.
 */
export const NUMERIC_VERSION = getNumericVersion();

/** One number for comparing versions: 1.35.4 is 13504. A part above 99 spills into the next place. */
export function getNumericVersion(version = APP_VERSION): number {
  const [major = 0, minor = 0, patch = 0] = version.split('.').map((part) => Number(part) || 0);
  return major * 10_000 + minor * 100 + patch;
}
