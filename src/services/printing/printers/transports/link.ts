/** An open way to one printer. */
export interface Link {
  /** Takes a byte string; fails unless all of it went out. */
  write(data: string): Promise<void>;
  isAlive(): Promise<boolean> | boolean;
  close?(): unknown;
  /** The text is drawn by a font, so the data isn't fitted to a printer's code page. */
  drawsText?: boolean;
}

/** How a link says that it has ended by itself, and whether trying again unasked is worth it. */
export type OnLost = (reason: string, reconnects: boolean) => void;
