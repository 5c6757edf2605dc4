import { type ExtractionJob, mergeExtraction } from '@/lib/intake/editing';
import { currentAppState } from '@/platform/app/app-state';
import { readImageJobs } from './api';
import type { KeptDraft } from './kept-draft';

// Asks how the server's reading of photos goes, and takes over what it read.

const OPEN_STATES = ['queued', 'processing', 'retry'];
const MOST_IN_REQUEST = 100;
const PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 60_000;
const PHOTO_JOBS_WAIT = 'Waiting for a connection. Your draft stays here; image reading continues on the server.';

const openJobs = (draft: KeptDraft): string[] => [
  ...new Set(
    draft
      .latest()
      .rows.flatMap(({ extraction }) =>
        extraction?.jobId && OPEN_STATES.includes(extraction.state) ? [extraction.jobId] : [],
      ),
  ),
];

function takeOver(draft: KeptDraft, jobs: readonly ExtractionJob[]): void {
  const byId = new Map(jobs.map((job) => [job.id, job]));
  draft.update(({ rows, nameStyle }) => ({
    rows: rows.map((row) => {
      const job = byId.get(row.extraction?.jobId ?? '');
      return job ? mergeExtraction(row, job, nameStyle) : row;
    }),
  }));
}

/** `say` gets a text while the server can't be asked, and an empty one after. */
export function followPhotoJobs(
  draft: KeptDraft,
  outlet: { merchantId: string; storeId: string | null },
  say: (problem: string) => void,
): () => void {
  let isOver = false;
  let failures = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function look(): Promise<void> {
    const ids = openJobs(draft);
    if (ids.length && draft.view().loaded && currentAppState() === 'active') {
      try {
        for (let at = 0; at < ids.length && !isOver; at += MOST_IN_REQUEST) {
          const { jobs } = await readImageJobs(outlet.merchantId, ids.slice(at, at + MOST_IN_REQUEST), outlet.storeId);
          if (!isOver) takeOver(draft, jobs);
        }
        failures = 0;
        if (!isOver) say('');
      } catch {
        failures += 1;
        if (!isOver) say(PHOTO_JOBS_WAIT);
      }
    }
    if (!isOver) timer = setTimeout(look, Math.min(LONGEST_PAUSE_MS, PAUSE_MS * 2 ** Math.min(failures, 4)));
  }

  void look();
  return () => {
    isOver = true;
    clearTimeout(timer);
  };
}
