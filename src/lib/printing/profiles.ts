/*
 * Looks up the command strings of a printer family by id and lays out a document with them. Each
 * profile starts from one common set and then replaces the cut or adds a drawer pulse and a beep.
 * The layout functions take their commands from the chosen profile and only join strings, so
 * sending the result is up to the caller.
 */
import { ESCPOS, PAPER_CONFIG, type PaperSize } from '@/constants/printing';
import { DEFAULT_PROFILE_ID } from './printer';

const COMMON = {
  init: ESCPOS.INIT,
  lineFeed: '\n',
  left: ESCPOS.ALIGN_LEFT,
  center: ESCPOS.ALIGN_CENTER,
  right: ESCPOS.ALIGN_RIGHT,
  boldOn: ESCPOS.BOLD_ON,
  boldOff: ESCPOS.BOLD_OFF,
  underlineOn: ESCPOS.UNDERLINE_ON,
  underlineOff: ESCPOS.UNDERLINE_OFF,
  doubleHeight: ESCPOS.DOUBLE_HEIGHT,
  normalSize: ESCPOS.NORMAL_SIZE,
  cut: ESCPOS.CUT_PARTIAL,
  qrCode: (data: string) => ESCPOS.QR_CODE(data),
};

/**
 * Follows the keys of COMMON, so a command added there is required of each profile at once.
 */
export type PrinterProfileCommands = Record<Exclude<keyof typeof COMMON, 'qrCode'>, string> & {
  qrCode(data: string): string;
  openDrawer?: string;
  beep?: string;
};

/** The commands that one family of printers understands. */
export interface PrinterProfile {
  id: string;
  name: string;
  commands: PrinterProfileCommands;
}

/** A pulse of 50 ms on the drawer's first pin. */
const openDrawer = '\x1bp\x00\x19\xfa';
const beep = '\x1bB\x02\x02';
/**
 * Feeds the paper to the blade before cutting, while the full cut below happens where the paper
 * stands. The zero byte belongs to the command.
 */
const FEED_AND_CUT = '\x1dVB\x00';
const FULL_CUT = '\x1dV\x00';

const STANDARD: PrinterProfile = {
  id: DEFAULT_PROFILE_ID,
  name: 'Standard ESC/POS',
  commands: { ...COMMON, openDrawer },
};

/**
 * An override has to stand after the spread of COMMON, or the common cut would win.
 */
export const PRINTER_PROFILES: readonly PrinterProfile[] = [
  STANDARD,
  { id: 'xprinter_80mm', name: 'XPrinter 80mm', commands: { ...COMMON, openDrawer, beep, cut: FEED_AND_CUT } },
  { id: 'xprinter_58mm', name: 'XPrinter 58mm', commands: { ...COMMON, openDrawer } },
  { id: 'escpos_chinese', name: 'Generic thermal', commands: { ...COMMON, openDrawer, beep } },
  { id: 'escpos_legacy', name: 'Older thermal', commands: { ...COMMON, openDrawer, cut: FULL_CUT } },
];

/**
 * An unknown, null or absent id gives the standard profile, so callers need no check of their own.
 */
export const getProfileById = (id?: string | null) => PRINTER_PROFILES.find((profile) => profile.id === id) ?? STANDARD;

export interface ProfileDocument {
  header?: string;
  lines: readonly { left: string; right?: string; bold?: boolean }[];
  qrCode?: string;
  footer?: string;
}

/**
 * Leaves the printer centred, so whatever follows has to set its own alignment.
 */
export const profileHeading = (c: PrinterProfileCommands, text: string) =>
  `${c.center}${c.doubleHeight}${c.boldOn}${text}${c.boldOff}${c.normalSize}${c.lineFeed.repeat(2)}`;

export function formatReceiptWithProfile(
  profileId: string,
  { header, lines, qrCode, footer }: ProfileDocument,
  paper: PaperSize = '80mm',
): string {
  const c = getProfileById(profileId).commands;
  const lf = c.lineFeed;
  const body = lines.map(({ left, right, bold }) => {
    // With 48 columns and a right part of 5 characters, the left is padded to 42, and a space and
    // the 5 fill the line. A left part that is too long is not cut: it keeps the one space and
    // runs over.
    const text = right ? `${left.padEnd(PAPER_CONFIG[paper].charactersPerLine - right.length - 1)} ${right}` : left;
    return (bold ? c.boldOn + text + c.boldOff : text) + lf;
  });
  return [
    c.init,
    header ? profileHeading(c, header) : '',
    c.left,
    ...body,
    qrCode ? lf + c.center + c.qrCode(qrCode) + lf : '',
    footer ? lf + c.center + footer + lf : '',
    lf.repeat(3),
    c.cut,
  ].join('');
}
