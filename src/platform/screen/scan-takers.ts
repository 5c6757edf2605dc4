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

/** A counter's scanner types faster than this, also a slow one, and no person types four characters and Enter so. */
export const SCAN_GAP_MS = 80;
export const SHORTEST_CODE = 4;
/** One without a cable may falter in the middle of a code. Digits that came as quickly as its own are its own. */
const SCAN_PAUSE_MS = 400;
const BEGUN_CODE = new RegExp(`^\\d{${SHORTEST_CODE},}$`);

/** Whether a key that comes after such a pause belongs to what was typed before. */
export const goesOn = (typed: string, pauseMs: number): boolean =>
  pauseMs < SCAN_GAP_MS || (pauseMs < SCAN_PAUSE_MS && BEGUN_CODE.test(typed));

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

/** A search or another field for words keeps a code that stands there alone, unless somebody wants it all the same. */
export const isWantedFromWords = (taker: ScanBinding | undefined, isInDialog: boolean, isCodeAlone: boolean): boolean =>
  taker !== undefined && !taker.isFallback && (isInDialog || !isCodeAlone || taker.fromEmptyFields);
