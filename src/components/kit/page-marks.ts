const MOST_WITHOUT_GAPS = 9;
const NEIGHBOURS = 2;

/** The pages that a pager names: the first, the last and those around the current one. */
export function pageMarks(currentPage: number, pageCount: number): (number | 'gap')[] {
  const last = Math.max(0, Math.floor(pageCount));
  const current = Math.min(last, Math.max(1, Math.floor(currentPage)));
  const pages = Array.from({ length: last }, (_, at) => at + 1).filter(
    (page) => last <= MOST_WITHOUT_GAPS || page === 1 || page === last || Math.abs(page - current) <= NEIGHBOURS,
  );
  return pages.flatMap((page, at) => (page - (pages[at - 1] ?? 0) > 1 ? ['gap', page] : [page]));
}
