/*
 * Holds the settings to try on a printer with a cable, and turns vendor ids and system names into
 * labels for people. The settings are ordered lists, built once when the module loads, and the
 * kind of connection decides which list is used. The questions about a vendor are answered from a
 * few shared id lists, so a new adapter or chip belongs in those.
 */
import type { PaperSize } from './printer';

/** One way to speak to a printer on a cable. The wizard tries them until a test page comes out right. */
export interface UsbTestConfig {
  /**
   * Tells apart settings that share a profile, such as xp80-9600 and xp80-115200.
   */
  id: string;
  label: string;
  profileId: string;
  paperSize: PaperSize;
  baudRate: number;
}

const config = (id: string, label: string, profileId: string, baudRate = 9600): UsbTestConfig => ({
  id,
  label,
  profileId,
  paperSize: paperOfProfile(profileId),
  baudRate,
});

/**
 * Goes by the id alone: xprinter_58mm gives 58mm and escpos_legacy gives 80mm. A new profile for
 * narrow paper needs "58" in its id to get the right width.
 */
export function paperOfProfile(profileId: string): PaperSize {
  return profileId.includes('58') ? '58mm' : '80mm';
}

export const COMMON_USB_PROFILE_ID = 'xprinter_80mm';

const WIDE = 'XPrinter / Chinese — wide paper (most common)';
const NARROW = 'XPrinter — narrow paper (58mm)';
const GENERIC = 'Generic Chinese thermal printer';
const STANDARD = 'Standard ESC/POS (Epson-style)';

/**
 * At least one entry is required, so the first can be read without a check for undefined.
 */
type UsbTestConfigs = readonly [UsbTestConfig, ...UsbTestConfig[]];

/**
 * The order is the order of trying, so the most common setting comes first. One profile returns at
 * other speeds, because a wrong baud rate garbles even the right commands.
 */
export const USB_AUTO_CONFIGS: UsbTestConfigs = [
  config('xp80-9600', WIDE, COMMON_USB_PROFILE_ID),
  config('xp80-115200', 'XPrinter — wide paper, faster USB', COMMON_USB_PROFILE_ID, 115_200),
  config('xp58-9600', NARROW, 'xprinter_58mm'),
  config('chinese-9600', GENERIC, 'escpos_chinese'),
  config('standard-9600', STANDARD, 'escpos_standard'),
  config('xp80-19200', 'XPrinter — wide paper @ 19200', COMMON_USB_PROFILE_ID, 19_200),
  config('legacy-9600', 'Older thermal printer mode', 'escpos_legacy'),
];

/**
 * Each profile stands here once, without variants for speed; the baud rate is just the default of
 * config.
 */
export const RAW_TEST_CONFIGS: UsbTestConfigs = [
  config('raw-xp80', WIDE, COMMON_USB_PROFILE_ID),
  config('raw-xp58', NARROW, 'xprinter_58mm'),
  config('raw-chinese', GENERIC, 'escpos_chinese'),
  config('raw-standard', STANDARD, 'escpos_standard'),
];

export type UsbSource = 'electron' | 'electron_raw' | 'web_serial_paired';

/**
 * Without a source the full list is used.
 */
export const getUsbTestConfigs = (source?: UsbSource) =>
  source === 'electron_raw' ? RAW_TEST_CONFIGS : USB_AUTO_CONFIGS;

/** Makers of printers and of the serial adapters inside them, by USB vendor id. */
export const USB_VENDORS = new Map([
  [0x0416, 'Winbond'],
  [0x0483, 'STMicroelectronics'],
  [0x04b8, 'Epson'],
  [0x0519, 'Star Micronics'],
  [0x0525, 'PLX Technology'],
  [0x1504, 'GOOJPRT'],
  [0x1fc9, 'NXP'],
  [0x0fe6, 'ICS Advent'],
  [0x1a86, 'QinHeng CH340'],
  [0x067b, 'Prolific PL2303'],
  [0x10c4, 'Silicon Labs CP210x'],
  [0x0403, 'FTDI FT232'],
  [0x0557, 'ATEN'],
  [0x20d1, 'Citizen'],
  [0x154f, 'SNBC'],
  [0x0dd4, 'Custom Engineering'],
  [0x28e9, 'GigaDevice'],
  [0x1b4f, 'SparkFun / CH340 variant'],
  [0x4348, 'WinChipHead CH34x'],
  [0x2e3c, 'Nordic / clone CDC'],
]);

const ADAPTERS = [0x1a86, 0x067b, 0x10c4, 0x0403];
const PRINTER_CHIPS = [0x0416, 0x0483];
const COMMON_PROFILE_VENDORS = [...ADAPTERS, ...PRINTER_CHIPS, 0x1504];

/**
 * The pairs are marked const so that they stay tuples, which the Map needs to type its keys and
 * values.
 */
const CHIP_NAMES = new Map([
  ...ADAPTERS.map((id) => [id, 'USB adapter'] as const),
  ...PRINTER_CHIPS.map((id) => [id, 'Thermal printer chip'] as const),
  [0x1504, 'GOOJPRT'],
  [0x04b8, 'Epson'],
  [0x0519, 'Star'],
]);

/**
 * A missing id becomes 0, which is in none of the lists.
 */
export const takesCommonProfile = (vendorId = 0) => COMMON_PROFILE_VENDORS.includes(vendorId);
/**
 * Wider than takesCommonProfile: the two ids added here are recommended without being given the
 * common profile.
 */
export const isRecommendedVendor = (vendorId = 0) => [...COMMON_PROFILE_VENDORS, 0x4348, 0x28e9].includes(vendorId);
/**
 * Covers fewer vendors than USB_VENDORS, so a known maker can still give undefined.
 */
export const chipNameOf = (vendorId = 0): string | undefined => CHIP_NAMES.get(vendorId);

/** The desktop shell gives ids as hexadecimal text on some systems, and as numbers on others. */
export function usbIdOf(value?: string | number): number | undefined {
  // Text is read as base 16 with or without "0x": "1a86" and "0x1a86" both give 6790. Missing or
  // unreadable text gives NaN, and so undefined.
  const id = typeof value === 'number' ? value : Number.parseInt(value ?? '', 16);
  return Number.isFinite(id) ? id : undefined;
}

interface UsbPort {
  friendlyName?: string;
  manufacturer?: string;
  path?: string;
  vendorId?: number;
  recommended?: boolean;
}

/** A port's name without the words of its driver, which tell a shopkeeper nothing. */
export function formatUsbPortLabel({ friendlyName, manufacturer, path, vendorId, recommended }: UsbPort) {
  const chip = chipNameOf(vendorId);
  // Empty names fall through to the next source. "USB-SERIAL CH340 (COM3)" first loses its port
  // and then becomes "USB printer".
  const base = (friendlyName || manufacturer || chip || 'USB printer')
    .replace(/\(COM\d+\)/gi, '')
    .replace(/USB[- ]?Serial.*/i, 'USB printer')
    .replace(/QinHeng.*/i, 'USB printer')
    .replace(/CH340.*/i, 'USB printer')
    .trim();
  // A bare port such as COM3, or nothing left after the cleaning, is no name, so a general one
  // takes its place.
  const name = base && !/^COM\d+$/i.test(base) ? base : recommended ? 'Receipt printer' : 'USB printer';
  // The chip is added only when the name doesn't mention USB already, so "USB printer" shows just
  // its path.
  return {
    label: recommended ? name.replace(/\s*\(recommended\)/gi, '').trim() : name,
    detail: [path, !/usb/i.test(name) && chip].filter(Boolean).join(' · ') || 'Plugged in via USB',
  };
}

export function formatRawQueueLabel({ name, displayName }: { name?: string; displayName?: string }) {
  return { label: (displayName || name || 'Windows receipt printer').trim(), detail: 'Windows printer queue' };
}
