/** Who takes what a counter's scanner types. */
export interface ScanBinding {
  take(code: string): void;
  /** Asked at the scan. */
  isListening(): boolean;
  /** Before the first character reaches a field. What it gives puts back what was made of a code that was typed there. */
  begin?(): () => void;
  /** It also takes a code while a dialog is open, whose fields then lose what was typed into them. */
  overDialogs: boolean;
  /** It also takes a code out of an empty field for words, which keeps it otherwise. */
  fromEmptyFields: boolean;
  /** Only where nobody else takes it. */
  isFallback: boolean;
}

const scans = new Set<ScanBinding>();

/** The returned function ends it. */
export function addTaker(scan: ScanBinding): () => void {
  scans.add(scan);
  return () => void scans.delete(scan);
}

/** Before a code's first character. Gives what puts back what is made of the code where it is typed. */
export const beginScan = (): (() => void)[] =>
  [...scans].flatMap((scan) => (scan.isListening() && scan.begin?.()) || []);

export function findTaker(isInDialog: boolean): ScanBinding | undefined {
  const inReach = [...scans].filter((scan) => scan.isListening() && (scan.overDialogs || !isInDialog));
  return inReach.findLast((scan) => !scan.isFallback) ?? inReach.at(-1);
}
