/*
 * Gathers facts about the device, the application and the network into one flat record, and turns
 * such a record into labelled lines of text. The collector reads its optional sources through
 * guards, so a failure there becomes null in the fields of that source alone. The formatter takes
 * a partial record and leaves out the rows without a value, so collected and handwritten facts go
 * the same way. Nothing is kept between calls.
 */
import { getDeviceIdentity, getOrCreateDeviceId } from '@/lib/access/device-utils';
import { getCachedNetworkStatus } from '@/lib/network';
import { type DeviceInfo, readDeviceInfo } from '@/platform/app/device-info';
import { getElectronApi, getRuntimeTarget, isElectron } from '@/platform/app/runtime';
import { getVersionInfo } from './version-info';

/** Describes the device and the installed application to support. Null where the platform doesn't tell. */
export interface SupportEnvironment {
  runtimeTarget: string | null;
  os: string | null;
  osName: string | null;
  osVersion: string | null;
  deviceType: string | null;
  brand: string | null;
  modelName: string | null;
  deviceName: string | null;
  isPhysicalDevice: boolean | null;
  isElectron: boolean | null;
  electronVersion: string | null;
  chromeVersion: string | null;
  appVersion: string | null;
  buildNumber: string | null;
  channel: string | null;
  runtimeVersion: string | null;
  /**
   * "embedded" where no update id is known; the formatter treats that word apart from real ids.
   */
  updateId: string | null;
  isEmbeddedLaunch: boolean | null;
  /**
   * Holds the fingerprint instead when the identity has no device id.
   */
  deviceId: string | null;
  deviceLabel: string | null;
  networkOnline: boolean | null;
  networkType: string | null;
  /**
   * Rounded width and height, with the scale behind "@" unless it is 1, as in "360x800@3".
   */
  screen: string | null;
  locale: string | null;
  timezone: string | null;
  userAgentBrief: string | null;
}

/** One source that fails must not stop the whole description. */
function attempt<T>(read: () => T): T | null {
  // Catches only what is thrown during the call. A promise would be handed back and its later
  // rejection missed, so asynchronous sources need a guard of their own, as in `readIdentity`.
  try {
    return read();
  } catch {
    return null;
  }
}

/**
 * Falls back in two steps: if the full identity can't be read, the id alone is asked for, and if
 * that fails too, both fields are null. The returned promise therefore doesn't reject when these
 * sources do.
 */
async function readIdentity(): Promise<{ id: string | null; label: string | null }> {
  try {
    const { deviceId, fingerprint, label } = await getDeviceIdentity();
    return { id: deviceId ?? fingerprint, label };
  } catch {
    return { id: await getOrCreateDeviceId().catch(() => null), label: null };
  }
}

function screenText(window: DeviceInfo['window'] | undefined): string | null {
  // A width or height of 0 counts as unknown, so no "0x0" reaches support.
  if (!window?.width || !window.height) return null;
  const size = `${Math.round(window.width)}x${Math.round(window.height)}`;
  return Number.isFinite(window.scale) && window.scale !== 1 ? `${size}@${window.scale}` : size;
}

/**
 * The overrides are spread last, so they replace what was collected, even where an override is
 * null.
 */
export async function collectSupportEnvironment(
  overrides: Partial<SupportEnvironment> = {},
): Promise<SupportEnvironment> {
  const version = attempt(getVersionInfo);
  const network = attempt(getCachedNetworkStatus);
  const shell = attempt(() => getElectronApi()?.versions);
  const identity = await readIdentity();
  const device = attempt(readDeviceInfo);
  const dateFormat = attempt(() => Intl.DateTimeFormat().resolvedOptions());
  return {
    runtimeTarget: getRuntimeTarget(),
    os: device?.os ?? null,
    osName: device?.osName ?? null,
    osVersion: device?.osVersion ?? null,
    deviceType: device?.deviceType ?? null,
    brand: device?.brand ?? null,
    modelName: device?.modelName ?? null,
    deviceName: device?.deviceName ?? null,
    isPhysicalDevice: device?.isPhysicalDevice ?? null,
    isElectron: isElectron(),
    electronVersion: shell?.electron ?? null,
    chromeVersion: shell?.chrome ?? null,
    appVersion: version?.version ?? null,
    buildNumber: version?.buildNumber ?? null,
    channel: version?.channel ?? null,
    runtimeVersion: version?.runtimeVersion ?? null,
    updateId: version?.updateId ?? null,
    isEmbeddedLaunch: version?.isEmbeddedLaunch ?? null,
    deviceId: identity.id,
    deviceLabel: identity.label,
    networkOnline: network?.isOnline ?? null,
    networkType: network?.type ?? null,
    screen: screenText(device?.window),
    locale: dateFormat?.locale ?? null,
    timezone: dateFormat?.timeZone ?? null,
    userAgentBrief: device?.userAgentBrief ?? null,
    ...overrides,
  };
}

/**
 * A field may be missing or null; both mean unknown to the functions below.
 */
type Facts = Partial<SupportEnvironment>;

/**
 * Empty parts go before joining, so no separator is left over: a brand without a model gives
 * "Tecno", without a space behind it.
 */
const join = (parts: unknown[], separator: string) => parts.filter(Boolean).join(separator);

/**
 * The first eight characters are enough to tell updates apart in a line: "0123456789abcdef"
 * becomes "ota 01234567". The id "embedded" gets a mark only if the launch is known to be
 * embedded.
 */
function updateMark({ updateId, isEmbeddedLaunch }: Facts): string | null {
  if (updateId && updateId !== 'embedded') return `ota ${updateId.slice(0, 8)}`;
  return isEmbeddedLaunch ? 'embedded' : null;
}

/**
 * Null, and so no row, only when both state and type are unknown. The loose comparison covers
 * undefined as well as null.
 */
function networkText({ networkOnline, networkType }: Facts): string | null {
  if (networkOnline == null && !networkType) return null;
  return (networkOnline ? 'online' : 'offline') + (networkType ? ` (${networkType})` : '');
}

export interface SupportEnvironmentOptions {
  heading?: string;
}

/**
 * The order of the rows is the order of the text. "Hardware" falls back to the device name when
 * there is no model, and "Device name" then repeats it, because it is written whenever it differs
 * from the model.
 */
export function formatSupportEnvironmentLines(facts: Facts, options: SupportEnvironmentOptions = {}): string[] {
  const { isPhysicalDevice, electronVersion, appVersion, buildNumber, modelName, deviceName } = facts;
  const rows: [label: string, value: unknown][] = [
    [
      'Runtime',
      join(
        [
          facts.runtimeTarget,
          facts.os,
          facts.isElectron && 'Electron',
          electronVersion && `electron ${electronVersion}`,
        ],
        ' / ',
      ),
    ],
    ['Device type', facts.deviceType],
    ['Hardware', join([facts.brand, modelName || deviceName], ' ')],
    ['Device name', deviceName !== modelName && deviceName],
    ['OS', join([facts.osName, facts.osVersion], ' ')],
    ['Physical device', isPhysicalDevice != null && (isPhysicalDevice ? 'yes' : 'no (simulator/emulator)')],
    [
      'App',
      join(
        [appVersion && `v${appVersion}`, buildNumber && `build ${buildNumber}`, facts.channel, updateMark(facts)],
        ' · ',
      ),
    ],
    ['Runtime version', facts.runtimeVersion],
    ['Device ID', facts.deviceId],
    ['Device label', facts.deviceLabel],
    ['Network', networkText(facts)],
    ['Screen', facts.screen],
    ['Locale', facts.locale],
    ['Timezone', facts.timezone],
    ['Chrome', facts.chromeVersion],
    ['User-Agent', facts.userAgentBrief],
  ];
  // Drops null, false and empty text alike. A boolean fact must therefore be turned into words
  // beforehand, as "Physical device" is, or its "no" would vanish.
  const lines = rows.filter(([, value]) => value).map(([label, value]) => `  ${label}: ${value}`);
  // Only a missing heading is replaced; an empty one stays as an empty first line.
  return [options.heading ?? 'Environment', ...lines];
}

export function formatSupportEnvironmentBlock(facts: Facts, options?: SupportEnvironmentOptions): string {
  return formatSupportEnvironmentLines(facts, options).join('\n');
}
