/*
 * Describes the browser or desktop shell from the user agent and the window. Ordered pattern
 * tables name the system and the browser, the first match winning, and the kind of device follows
 * from the system.
 */
import { isElectron } from './runtime';

export type DeviceType = 'phone' | 'tablet' | 'desktop' | 'tv' | 'unknown';

/** What the platform tells about the device; null where it tells nothing. */
export interface DeviceInfo {
  /** The family a server tells devices apart by: "android", "ios", "web" or "desktop". */
  os: string;
  osName: string | null;
  osVersion: string | null;
  deviceType: DeviceType | null;
  brand: string | null;
  modelName: string | null;
  deviceName: string | null;
  isPhysicalDevice: boolean | null;
  /**
   * In layout units; multiplied by `scale` they give physical pixels.
   */
  window: { width: number; height: number; scale: number } | null;
  /**
   * Browser and major version, such as "Firefox 121", or the start of an unrecognised user agent;
   * null on a device.
   */
  userAgentBrief: string | null;
}

/**
 * The order matters: Android user agents also contain "Linux", and those of iPhones "like Mac OS
 * X".
 */
const SYSTEMS: [name: string, mark: RegExp][] = [
  ['Android', /Android/],
  ['iOS', /iPhone|iPad/],
  ['ChromeOS', /CrOS/],
  ['Windows', /Windows/],
  ['macOS', /Mac OS X/],
  ['Linux', /Linux/],
];
/** Most browsers also claim to be Chrome or Safari, so the particular ones come first. */
const BROWSERS: [name: string, version: RegExp][] = [
  ['Edge', /Edg\w*\/(\d+)/],
  ['Opera', /OPR\/(\d+)/],
  ['Samsung Internet', /SamsungBrowser\/(\d+)/],
  ['Firefox', /Firefox\/(\d+)/],
  ['Chrome', /Chrome\/(\d+)/],
  ['Safari', /Version\/(\d+).*Safari/],
];

/**
 * The captured group is the major version, so "Edg/120.0" gives "Edge 120".
 */
function briefBrowser(userAgent: string): string | null {
  for (const [name, pattern] of BROWSERS) {
    const version = pattern.exec(userAgent)?.[1];
    if (version) return `${name} ${version}`;
  }
  return userAgent.slice(0, 80) || null;
}

export function readDeviceInfo(): DeviceInfo {
  // Without a document there is no page to ask, and `window` in the answer is null.
  const page = typeof document === 'undefined' ? null : window;
  const userAgent = page?.navigator.userAgent ?? '';
  const osName = SYSTEMS.find(([, mark]) => mark.test(userAgent))?.[0] ?? null;
  const isHandheld = osName === 'Android' || osName === 'iOS';
  return {
    os: isElectron() ? 'desktop' : 'web',
    osName,
    osVersion: /Android ([\d.]+)/.exec(userAgent)?.[1] ?? null,
    deviceType: !osName ? null : !isHandheld ? 'desktop' : /Mobile/.test(userAgent) ? 'phone' : 'tablet',
    brand: null,
    modelName: null,
    deviceName: null,
    isPhysicalDevice: null,
    window: page && { width: page.innerWidth, height: page.innerHeight, scale: page.devicePixelRatio },
    userAgentBrief: briefBrowser(userAgent),
  };
}
