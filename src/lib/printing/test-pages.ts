/*
 * Composes two test prints as strings, one from the commands of a profile and one from the plain
 * ESC/POS constants. Both reset the printer first, show styles, alignment and a QR code, and end
 * with a feed and a cut. They read the clock for the date, so two calls can differ.
 */
import { ESCPOS, PAPER_CONFIG, type PaperSize } from '@/constants/printing';
import { getProfileById, profileHeading } from './profiles';

/** Shows whether a printer understands this profile. */
export function generateTestPayload(profileId: string, paper: PaperSize = '80mm'): string {
  // An unknown id prints the standard profile, and the name on the paper shows that.
  const { name, commands: c } = getProfileById(profileId);
  const rule = (mark: string) => mark.repeat(PAPER_CONFIG[paper].charactersPerLine);
  // Each inner list is a paragraph, with a blank line between two of them. Alignment holds until
  // it is changed, so the rules after centred or right-aligned text start by going back to the
  // left.
  const paragraphs = [
    [`${c.center}Profile: ${name}`, `Paper: ${paper}`],
    [c.left + rule('-')],
    [`${c.boldOn}Bold Text Test${c.boldOff}`, `${c.underlineOn}Underlined Text${c.underlineOff}`],
    [`${c.left}Left Aligned`, `${c.center}Center Aligned`, `${c.right}Right Aligned`],
    [c.left + rule('-')],
    ['Item Name                $10.00', 'Another Item              $5.50'],
    [rule('='), `${c.boldOn}TOTAL                    $15.50${c.boldOff}`],
    [`${c.center}Scan to verify:`, c.qrCode('PRINTER_TEST_OK')],
    ['If you can read this clearly,', 'your printer is working!'],
    [new Date().toLocaleString()],
  ];
  const text = paragraphs.map((lines) => lines.join(c.lineFeed)).join(c.lineFeed.repeat(2));
  // The reset goes first, as it would undo any style set before it.
  return c.init + profileHeading(c, 'TEST PRINT') + text + c.lineFeed.repeat(3) + c.cut;
}

/** For a printer without a profile. */
export function formatTestReceipt(paper: PaperSize = '80mm', printerName?: string): string {
  const { ALIGN_LEFT, ALIGN_CENTER, ALIGN_RIGHT } = ESCPOS;
  const width = PAPER_CONFIG[paper].charactersPerLine;
  const rule = '-'.repeat(width);
  // Each entry is one line. Normal size returns before the row of "=", since the width counts
  // characters of that size. Control characters are taken out of the printer's name, or an escape
  // byte in it would start a command. Without a name the line is absent, not blank.
  return [
    `${ESCPOS.INIT}${ALIGN_CENTER}${ESCPOS.DOUBLE_SIZE}PRINTER TEST`,
    ESCPOS.NORMAL_SIZE + '='.repeat(width),
    '',
    `${ALIGN_LEFT}Date: ${new Date().toLocaleString()}`,
    `Paper: ${paper}`,
    `Characters/Line: ${width}`,
    // A name is whatever a device nearby calls itself.
    ...(printerName ? [`Printer: ${printerName.replace(/\p{Cc}/gu, '')}`] : []),
    '',
    rule,
    'FORMATTING TESTS:',
    `${ESCPOS.BOLD_ON}Bold Text${ESCPOS.BOLD_OFF}`,
    `${ESCPOS.UNDERLINE_ON}Underlined Text${ESCPOS.UNDERLINE_OFF}`,
    `${ALIGN_CENTER}Centered Text`,
    `${ALIGN_RIGHT}Right Aligned`,
    ALIGN_LEFT + rule,
    'SPECIAL CHARACTERS:',
    '₵ £ € $ ¥ ₦',
    'ñ ü ö ä',
    '',
    rule,
    `${ALIGN_CENTER}QR CODE TEST:`,
    ESCPOS.QR_CODE('https://example.com'),
    ALIGN_LEFT + '='.repeat(width),
    `${ALIGN_CENTER}Test Successful!`,
    'Vesk POS System',
    ALIGN_LEFT + ESCPOS.FEED_LINES(3) + ESCPOS.CUT_PARTIAL,
  ].join('\n');
}
