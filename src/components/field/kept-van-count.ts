import { useEffect } from 'react';
import { movedSince, type TypedVanCount, type VanSettleDraft, type VanSettleMode } from '@/lib/field/van-counts';
import { subscribeToAppState } from '@/platform/app/app-state';
import { keepDocument, keptDocumentName, keptDocuments, leaveKeptDocuments } from '@/services/stock/workspace';
import { useAuthStore } from '@/stores/auth-store';

// A van takes a while to count, and a phone may end an application that nobody looks at.

/** With what it was counted against. */
type KeptVanCount = TypedVanCount &
  Pick<VanSettleDraft, 'vanId' | 'lastCountId' | 'lines' | 'cashExpectedCents'> & { keptAt: number };

/** From an evening to the next morning, but not to the next week's count of as many goods. */
const HOLDS_MS = 16 * 3_600_000;

const BLANK: KeptVanCount = {
  vanId: '',
  lastCountId: null,
  lines: [],
  cashExpectedCents: null,
  quantities: {},
  reason: '',
  keptAt: 0,
};

export const useVanCountName = (storeId: string, repId: string, mode: VanSettleMode): string =>
  keptDocumentName(
    `van_${mode}:${repId}`,
    storeId,
    useAuthStore(({ user }) => user?.id ?? ''),
  );

/**
 * What was typed before, for the figures of now. What has moved since is counted again, and the cash with it, as after a
 * customer's payment, or where nobody knows of one without a line. After another count or settlement, as one whose answer
 * was lost, nothing of it holds. Then the sheet begins with what the count said that is made again, if there is one.
 */
export function typedBefore(
  name: string,
  draft: VanSettleDraft,
  countedAgain: TypedVanCount['quantities'],
): TypedVanCount {
  const begin = { ...BLANK, quantities: countedAgain };
  const kept = { ...BLANK, ...keptDocuments.getState()[name] };
  if (kept.vanId !== draft.vanId || kept.lastCountId !== draft.lastCountId) return begin;
  if (Date.now() - kept.keptAt > HOLDS_MS) return begin;
  const moved = movedSince(kept.lines, draft.lines);
  const quantities = Object.entries(kept.quantities).filter(([productId]) => !moved.has(productId));
  const { cashExpectedCents } = draft;
  const isCashSame = moved.size === 0 && cashExpectedCents !== null && kept.cashExpectedCents === cashExpectedCents;
  return { ...kept, quantities: Object.fromEntries(quantities), cash: isCashSame ? kept.cash : undefined };
}

/** Null once nothing is typed. */
export function useKeepVanCount(name: string, typed: TypedVanCount | null, draft: VanSettleDraft): void {
  const { vanId, lastCountId, lines, cashExpectedCents } = draft;
  const { quantities, cash, reason } = typed ?? BLANK;
  const isTyped = typed !== null;
  useEffect(() => {
    const countedAgainst = { vanId, lastCountId, lines, cashExpectedCents };
    const content: KeptVanCount = { ...countedAgainst, quantities, cash, reason, keptAt: Date.now() };
    keepDocument(name, isTyped ? content : null);
  }, [name, isTyped, vanId, lastCountId, lines, cashExpectedCents, quantities, cash, reason]);
  useEffect(
    () =>
      subscribeToAppState((state) => {
        if (state !== 'active') void leaveKeptDocuments();
      }),
    [],
  );
}
