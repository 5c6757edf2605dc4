// How high the library is with its parts, to choose between them on a low window.

export interface LibraryLayout {
  chips: boolean;
  /** One row of chips, and the introduction only on request. */
  tight: boolean;
  links: boolean;
  listMin: number;
  footer: boolean;
  gap: number;
}

interface LibraryExtras {
  /** The categories of a chosen channel have a row of their own. */
  categoryRow?: boolean;
  introOpen?: boolean;
  footerExtra?: number;
  extra?: number;
}

const ROW = 44;
const INTRO = 40;
const STATUS = 24;
const FOOTER = 56;

export const ROOMY: LibraryLayout = { chips: true, tight: false, links: true, listMin: 224, footer: true, gap: 8 };

export function libraryLayoutHeight(layout: LibraryLayout, options: LibraryExtras = {}): number {
  const { chips, tight, links, listMin, footer, gap } = layout;
  const { categoryRow = false, introOpen = false, footerExtra = 0, extra = 0 } = options;
  const chipRows = chips ? (tight ? 1 : 2) + (categoryRow ? 1 : 0) : 0;
  const parts = [
    ROW,
    ...(tight && !introOpen ? [] : [INTRO]),
    ...Array<number>(chipRows).fill(ROW),
    links ? ROW : STATUS,
    listMin,
    ...(footer ? [FOOTER + footerExtra] : []),
  ];
  return parts.reduce((sum, height) => sum + height, gap * (parts.length - 1) + extra);
}
