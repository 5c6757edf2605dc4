import { reportUnforeseen } from '@/lib/diagnostics/report-failure';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { ApiError, apiClient } from '@/services/api';
import { withoutQuery } from '@/services/api/rate-limits';

export type Answer = Record<string, unknown>;

const asAnswer = (body: unknown): Answer => (isRecord(body) ? body : {});

export const getAnswer = (path: string): Promise<Answer> => answerOf(path, apiClient.get(path));
export const postAnswer = (path: string, body: Answer): Promise<Answer> => answerOf(path, apiClient.post(path, body));

/** The callers turn every failure into words for the cashier. */
async function answerOf(path: string, call: Promise<unknown>): Promise<Answer> {
  try {
    return asAnswer(await call);
  } catch (error) {
    reportUnforeseen(error, 'Payment', { path: withoutQuery(path) });
    throw error;
  }
}

/** Undefined for what is empty, so that it is left out of a request too. */
export const textOf = (value: unknown): string | undefined => (typeof value === 'string' && value) || undefined;

/** The server's own words where it sent some. */
export function refusalOf(error: unknown, otherwise: string) {
  const refusal = error instanceof ApiError ? error : undefined;
  return {
    message: textOf(refusal?.payload?.error) ?? messageOr(error, otherwise),
    code: textOf(refusal?.payload?.code) ?? null,
    statusCode: refusal?.statusCode,
  };
}
