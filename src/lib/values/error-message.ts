import { isInEngineWords, reportUnforeseen } from '@/lib/diagnostics/report-failure';

/**
 * What an error says of itself, or the text that was thrown; the other text when that is nothing, or the engine's own
 * words. Those go to support.
 */
export function messageOr(error: unknown, otherwise: string): string {
  if (isInEngineWords(error)) {
    reportUnforeseen(error, 'Screen');
    return otherwise;
  }
  const message = error instanceof Error ? error.message : error;
  return typeof message === 'string' && message ? message : otherwise;
}
