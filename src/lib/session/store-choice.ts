import type { OfflinePasscodeChoice } from '@/lib/access/offline-passcode';
import { ApiError } from '@/lib/api/api-error';
import { isRecord } from '@/lib/values/guards';

/** One of the outlets that a passcode opens, as sign-in hands it to the outlet picker. */
export interface StoreChoice {
  storeId: string;
  name: string;
  /** The person's job there. */
  role: string;
  memberId: string;
  logoUrl: string | null;
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '');

/** The outlets of a sign-in that the server answered with a choice (409); none for any other failure. */
export function storeChoicesOf(error: unknown): StoreChoice[] {
  if (!(error instanceof ApiError) || error.statusCode !== 409) return [];
  const choices: unknown = error.payload?.choices;
  if (!Array.isArray(choices)) return [];
  return choices.flatMap((choice: unknown) => {
    if (!isRecord(choice) || !isRecord(choice.store) || !text(choice.store.id)) return [];
    const { id, name, logo_url } = choice.store;
    const logoUrl = text(logo_url) || null;
    return [{ storeId: text(id), name: text(name), role: text(choice.role), memberId: text(choice.memberId), logoUrl }];
  });
}

export function storeChoiceOnDevice({ store, role, memberId }: OfflinePasscodeChoice): StoreChoice {
  return { storeId: store.id, name: store.name, role, memberId, logoUrl: null };
}

/** Reads the choices of a hand-off, which holds them as text. */
export function parseStoreChoices(json: string | null | undefined): StoreChoice[] {
  try {
    const parsed: unknown = JSON.parse(json || '[]');
    if (!Array.isArray(parsed)) return [];
    return parsed.filter(isRecord).flatMap(({ storeId, name, role, memberId, logoUrl }) =>
      text(storeId)
        ? [
            {
              storeId: text(storeId),
              name: text(name),
              role: text(role),
              memberId: text(memberId),
              logoUrl: text(logoUrl) || null,
            },
          ]
        : [],
    );
  } catch {
    return [];
  }
}
