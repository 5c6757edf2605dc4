/*
 * Holds the wizard's questions as data, and translates between their answers and the settings of a
 * printer record. `answersOf` reads a record into answers, and `settingsOf` turns answers back
 * into a profile id, a paper size and a character set. Both judge the record by `kindOf`, so
 * answers that nobody changed lead back to the profile the record already had.
 */
import type { IconName } from '@/components/base/Icon';
import { PLAIN_LETTERS } from '@/lib/printing/code-page';
import { DEFAULT_PROFILE_ID, type PaperSize, type PrinterRecord } from '@/lib/printing/printer';

/** What the wizard asks about a printer that it has connected. */

type PrinterKind = 'standard' | 'chinese' | 'legacy';

/**
 * A key added here must also get an entry in `QUESTIONS`, or the types don't match.
 * `QUESTION_ORDER` has no such check and must be extended by hand.
 */
export interface Answers {
  paper_size: PaperSize;
  printer_type: PrinterKind;
  encoding: string;
}

export type Question = keyof Answers;

export const QUESTION_ORDER: readonly Question[] = ['paper_size', 'printer_type', 'encoding'];

/**
 * Ties the options of a question to its own answer type: 'legacy' can't be offered as a paper
 * width.
 */
type Questions = {
  [Q in Question]: {
    title: string;
    options: { value: Answers[Q]; label: string; description: string; icon: IconName }[];
  };
};

export const QUESTIONS: Questions = {
  paper_size: {
    title: 'How wide is the paper?',
    options: [
      { value: '80mm', label: '80 mm', description: 'The wide roll of most counter printers.', icon: 'document' },
      {
        value: '58mm',
        label: '58 mm',
        description: 'The narrow roll of portable printers and handhelds.',
        icon: 'document-outline',
      },
    ],
  },
  printer_type: {
    title: 'What kind of printer is it?',
    options: [
      {
        value: 'chinese',
        label: 'XPrinter or similar',
        description: 'Also most printers without a brand.',
        icon: 'print-outline',
      },
      {
        value: 'standard',
        label: 'Standard ESC/POS',
        description: 'Epson and printers like it. Choose this if unsure.',
        icon: 'ribbon-outline',
      },
      {
        value: 'legacy',
        label: 'Older printer',
        description: 'When the others print stray characters.',
        icon: 'time-outline',
      },
    ],
  },
  encoding: {
    title: 'Which letters can it print?',
    options: [
      {
        value: 'utf8',
        label: 'Letters with accents',
        description: 'Prints é, ü and £. Right for most printers.',
        icon: 'language-outline',
      },
      {
        value: PLAIN_LETTERS,
        label: 'Plain letters only',
        description: 'Prints é as e, if accents come out wrong.',
        icon: 'text-outline',
      },
    ],
  },
};

/**
 * Sorts profiles by parts of their id, case-sensitively: 'xprinter_58' is chinese, 'escpos_legacy'
 * is legacy, and an id with none of these words counts as standard. A record without an id is
 * judged by the default one.
 */
function kindOf(profileId = DEFAULT_PROFILE_ID): PrinterKind {
  if (/xprinter|chinese/.test(profileId)) return 'chinese';
  return profileId.includes('legacy') ? 'legacy' : 'standard';
}

export const answersOf = (printer: PrinterRecord): Answers => ({
  paper_size: printer.paperSize,
  printer_type: kindOf(printer.profileId),
  encoding: printer.characterSet ?? 'utf8',
});

/** A profile that a test page has proved stays, as long as the answers agree with it. */
export function settingsOf({ paper_size: paperSize, printer_type: kind, encoding }: Answers, printer: PrinterRecord) {
  const profiles = { standard: DEFAULT_PROFILE_ID, chinese: `xprinter_${paperSize}`, legacy: 'escpos_legacy' };
  // The encoding plays no part here, so changing only the letters keeps the profile. A record on
  // 'xprinter_58' with 58mm paper keeps that id until the kind or the width changes; an empty id
  // falls through to the table.
  const isUnchanged = kind === kindOf(printer.profileId) && paperSize === printer.paperSize;
  return { profileId: (isUnchanged && printer.profileId) || profiles[kind], paperSize, characterSet: encoding };
}
