import { createSingleTimer } from '@/lib/async/single-timer';

/** Long enough that the pass doesn't compete with the first screens. */
export const STARTUP_INTEGRITY_DELAY_MS = 7500;

/** Loads the pass only when it is due: nobody needs its code for the first screens. */
type LoadIntegrityPass = () => Promise<() => Promise<unknown>>;

let loadPass: LoadIntegrityPass | null = null;
const timer = createSingleTimer();

/** The pass belongs to the services above the database; they hand it down when the application starts. */
export function setStartupIntegrityPass(load: LoadIntegrityPass | null): void {
  loadPass = load;
}

/** Arms the one timer anew. The returned function disarms it, unless somebody else has armed it since. */
export function scheduleStartupIntegrityScan(delayMs = STARTUP_INTEGRITY_DELAY_MS): () => void {
  return timer.arm(delayMs, (isCurrent) => void runScan(isCurrent));
}

export function cancelStartupIntegrityScan(): void {
  timer.disarm();
}

async function runScan(isCurrent: () => boolean): Promise<void> {
  try {
    const pass = await loadPass?.();
    if (pass && isCurrent()) await pass();
  } catch (error) {
    console.warn('[DB] Startup local data integrity pass failed (non-fatal)', error);
  }
}
