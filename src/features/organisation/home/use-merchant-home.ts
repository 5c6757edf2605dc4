/*
 * Holds the state behind the home page: the outlets, their figures, progress, errors and the
 * outlet being opened. Raising a counter starts a new reading, which happens on retry, on return
 * to the page and when the server's list arrives late. Each reading aborts the one before it, and
 * its setters go quiet once aborted, so only the latest reading writes its results.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useIsInFront } from '@/components/data/in-front';
import { enterFromHome } from '@/components/organisation/enter-outlet';
import { useMerchantShellOptional } from '@/components/organisation/shell/context';
import type { HubOutlet } from '@/services/access/merchants/merchant-records';
import { loadOverviewCounts, type OverviewCounts } from '@/services/organisation/overview-counts';
import { loadHome, type MerchantHome } from './load-home';

/**
 * Null stands for figures that aren't known yet, which is different from a count of zero.
 */
const NOT_COUNTED: OverviewCounts = { products: null, users: null, devices: null };

export function useMerchantHome() {
  const router = useRouter();
  const shell = useMerchantShellOptional();
  const { merchantId } = useLocalSearchParams<{ merchantId?: string }>();
  const [home, setHome] = useState<MerchantHome | null>(null);
  const [counts, setCounts] = useState(NOT_COUNTED);
  const [isSettled, setIsSettled] = useState(false);
  const [progress, setProgress] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [enteringId, setEnteringId] = useState<string | null>(null);
  // The number means nothing in itself; its change is what makes the effect below run again.
  const [visit, setVisit] = useState(0);

  const readAgain = () => setVisit((last) => last + 1);
  // An effect event sees the current `home` and router without being a dependency, so storing a
  // new home doesn't set off another reading.
  const load = useEffectEvent(async (signal: AbortSignal) => {
    // Wraps a setter so that it does nothing once this reading has been overtaken or the page is
    // gone.
    const unless =
      <Args extends unknown[]>(act: (...args: Args) => void) =>
      (...args: Args) => {
        if (!signal.aborted) act(...args);
      };
    setError(null);
    try {
      const onProgress = unless(setProgress);
      // The person may be sent elsewhere on the first reading, or while the list shown came from
      // the device. Once a home from the server is shown, later readings leave them where they
      // are.
      const found = await loadHome({
        router,
        merchantId,
        signal,
        onProgress,
        mayLeadElsewhere: !home || home.isFromDevice,
        // Kept by then, so the next reading has it at once.
        onServerList: unless(readAgain),
      });
      // Null means that they are on the way to another page, so the progress text is left
      // standing.
      if (signal.aborted || !found) return;
      setHome(found);
      setProgress(null);
      // The outlets are there to be opened while the figures are still on their way.
      loadOverviewCounts(found.outlets, found.merchantId)
        .then(
          unless((news: OverviewCounts | null) => news && setCounts(news)),
          (failure) => console.warn('[MerchantHome] Failed to load overview stats', failure),
        )
        .finally(unless(() => setIsSettled(true)));
      await shell?.refreshChromeHints();
    } catch (failure) {
      // The home already shown is kept, so a failed later reading adds an error but takes no
      // outlets away.
      unless(setError)(failure instanceof Error ? failure.message : String(failure));
      unless(setProgress)(null);
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another visit loads anew, and so does another organisation
  useEffect(() => {
    const ended = new AbortController();
    void load(ended.signal);
    return () => ended.abort();
  }, [visit, merchantId]);

  // Outlets are added, renamed and closed on other pages.
  const isInFront = useIsInFront();
  // Remembers having been behind another page, so the first showing doesn't load twice: only in
  // front, away, in front again raises the counter.
  const wasAway = useRef(false);
  useEffect(() => {
    if (isInFront && wasAway.current) setVisit((last) => last + 1);
    wasAway.current = !isInFront;
  }, [isInFront]);

  return {
    home,
    counts,
    /** What else the page asks for waits until it can be used. */
    isSettled,
    progress,
    error,
    enteringId,
    retry: readAgain,
    async enter(outlet: HubOutlet) {
      // One outlet at a time: further presses are ignored until the current opening has ended.
      if (enteringId) return;
      setEnteringId(outlet.id);
      // The result is null on success, which also clears an earlier error.
      setError(await enterFromHome(outlet, router, setProgress));
      setProgress(null);
      setEnteringId(null);
    },
  };
}
