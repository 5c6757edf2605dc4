export type DownloadPriority = 'visible' | 'prefetch';

/** Leaves sync room on a slow line. */
const DOWNLOADS_AT_ONCE = 3;

interface Job {
  address: string;
  priority: DownloadPriority;
  start: () => void;
}

const waiting: Job[] = [];
let running = 0;

/** How many image views show each address just now. */
const views = new Map<string, number>();

export const isImageVisible = (address: string): boolean => views.has(address);
export const listVisibleImages = (): string[] => [...views.keys()];

/** A picture on the screen is downloaded before those that are only fetched ahead. Gives a function that ends that. */
export function registerVisibleImage(address: string): () => void {
  const key = address.trim();
  views.set(key, (views.get(key) ?? 0) + 1);
  return () => {
    const left = (views.get(key) ?? 0) - 1;
    if (left > 0) views.set(key, left);
    else views.delete(key);
  };
}

/** Runs the download when its turn has come. */
export async function enqueueImageDownload<T>(
  address: string,
  priority: DownloadPriority,
  download: () => Promise<T>,
): Promise<T> {
  await new Promise<void>((start) => {
    const firstAhead = priority === 'visible' ? waiting.findIndex((job) => job.priority === 'prefetch') : -1;
    waiting.splice(firstAhead < 0 ? waiting.length : firstAhead, 0, { address, priority, start });
    pumpImageDownloads();
  });
  try {
    return await download();
  } finally {
    running -= 1;
    pumpImageDownloads();
  }
}

function pumpImageDownloads(): void {
  while (running < DOWNLOADS_AT_ONCE && waiting.length > 0) {
    const urgent = waiting.findIndex((job) => job.priority === 'visible' || isImageVisible(job.address));
    const [job] = waiting.splice(Math.max(0, urgent), 1);
    running += 1;
    job?.start();
  }
}
