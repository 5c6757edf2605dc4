import { withTimeoutOr } from '@/db/with-timeout';

const STEP_SECONDS = 40;
const LATE = Symbol('late');

/** Null for a step that fails or takes too long. The step itself goes on, and its late result is dropped. */
export async function withTimeout<T>(step: Promise<T>, label: string): Promise<T | null> {
  try {
    const result = await withTimeoutOr<T, typeof LATE>(step, STEP_SECONDS * 1000, LATE);
    if (result !== LATE) return result;
    console.warn(`[NativeUpdate] ${label} timed out after ${STEP_SECONDS}s; continuing`);
  } catch (error) {
    console.warn(`[NativeUpdate] ${label} failed:`, error);
  }
  return null;
}
