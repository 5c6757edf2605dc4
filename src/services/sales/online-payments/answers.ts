import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { ApiError, apiClient } from '@/services/api';

export type Answer = Record<string, unknown>;

const asAnswer = (body: unknown): Answer => (isRecord(body) ? body : {});

export const getAnswer = async (path: string): Promise<Answer> => asAnswer(await apiClient.get(path));
export const postAnswer = async (path: string, body: Answer): Promise<Answer> =>
  asAnswer(await apiClient.post(path, body));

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
