import { apiClient } from '@/services/api';
import { requestSync } from '@/services/local-write';

/** All that is about an outlet's partners lies below it. */
export const partnersPath = (storeId: string, ...parts: readonly string[]): string =>
  ['/stores', storeId, 'partners', ...parts].map((part, at) => (at === 0 ? part : encodeURIComponent(part))).join('/');

export const withQuery = (path: string, query: Readonly<Record<string, string | null | undefined>>): string => {
  const set = Object.entries(query).filter((pair): pair is [string, string] => Boolean(pair[1]));
  return set.length > 0 ? `${path}?${new URLSearchParams(set)}` : path;
};

type Answer<T> = { data: T };

export const readData = async <T>(path: string): Promise<T> => (await apiClient.get<Answer<T>>(path)).data;

/** What it changes is the server's, and comes to this till as to any other. */
export async function sendData<T>(
  method: 'post' | 'put' | 'patch' | 'delete',
  path: string,
  body?: unknown,
): Promise<T> {
  const { data } = await apiClient[method]<Answer<T>>(path, body);
  requestSync();
  return data;
}
