/*
 * Makes a printable slip from a title and plain sentences, the title and head centred and the rest
 * on the left under a double rule. The caller picks the paper size when it calls `format`.
 */
import { ESCPOS, PAPER_CONFIG, type PaperSize } from '@/constants/printing';
import { escposToHtml } from '@/lib/printing/escpos-html';
import { bold } from './blocks';
import { createPaper } from './paper';

/** A slip of plain sentences under a title, for whichever paper the printer has. */
export function textSlipLayout(title: string, head: readonly string[], lines: readonly string[]) {
  return {
    jobName: title,
    format(size: PaperSize) {
      // Made without a currency, as no amounts are printed here.
      const paper = createPaper(PAPER_CONFIG[size].charactersPerLine);
      const escpos = [
        ESCPOS.INIT + ESCPOS.ALIGN_CENTER + bold(paper.lines(title)) + paper.lines(...head),
        ESCPOS.ALIGN_LEFT + paper.doubleRule + paper.lines(...lines),
        ESCPOS.FEED_TO_BLADE + ESCPOS.CUT_PARTIAL,
      ].join('');
      // The preview is drawn from the same commands that go to the printer.
      return { escpos, html: escposToHtml(escpos, size) };
    },
  };
}
