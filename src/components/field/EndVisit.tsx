import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { useNow } from '@/components/dates/use-now';
import { showAlert } from '@/components/overlays/alerts';
import { usePlace } from '@/components/place';
import { withinServerWait } from '@/lib/async/server-or-device';
import type { AgentVisit } from '@/lib/field/visit';
import { END_VISIT_FAILED_TITLE, formatVisitDuration, isBlankVisitBreakdown, isOwnVisit } from '@/lib/field/visit-end';
import { messageOr } from '@/lib/values/error-message';
import { captureCoords, discardBlankVisit, endVisit, getVisitCommercialBreakdown } from '@/services/field';
import { keepTillVisit } from '@/services/field/till-visit';
import { endOfSync, isSyncInProgress } from '@/services/local-write';
import { useAuthStore } from '@/stores/auth-store';
import { useCartStore } from '@/stores/cart';
import { type EndVisitAnswer, EndVisitModal } from './EndVisitModal';

/** Nobody waits long for a position at the end: without one, the visit ends where it began. */
const END_FIX_TIMEOUT_MS = 3000;

/** A sale by card or mobile money is the server's, and a sync may still be bringing it. */
async function readBreakdown(visitId: string) {
  const known = await getVisitCommercialBreakdown(visitId);
  if (!isBlankVisitBreakdown(known) || !isSyncInProgress()) return known;
  await withinServerWait(endOfSync()).catch(() => {});
  return getVisitCommercialBreakdown(visitId);
}

interface EndVisitProps {
  /** The visit to end; null while nobody asks for that. */
  visit: Pick<AgentVisit, 'id' | 'store_id' | 'agent_user_id' | 'started_at'> | null;
  onClose(): void;
  onEnded(answer: EndVisitAnswer): void;
}

/** Asks how the visit went, and ends it. The till then sells for no visit. */
export function EndVisit({ visit, onClose, onEnded }: EndVisitProps) {
  return visit ? <EndOpenVisit key={visit.id} visit={visit} onClose={onClose} onEnded={onEnded} /> : null;
}

function EndOpenVisit({ visit, onClose, onEnded }: EndVisitProps & { visit: NonNullable<EndVisitProps['visit']> }) {
  const userId = useAuthStore((auth) => auth.user?.id ?? '');
  const { currencyCode } = usePlace();
  const isOnTill = useCartStore((cart) => cart.activeVisit?.visitId === visit.id);
  const unsoldLines = useCartStore((cart) => cart.items.length);
  const now = useNow(1000);
  const [ending, setEnding] = useState(false);
  const tables = ['sales', 'credit_transactions', 'agent_visit_activities'];
  const breakdown = useLocalData(visit.id, tables, () => readBreakdown(visit.id));

  async function end(answer: EndVisitAnswer) {
    if (useCartStore.getState().paymentProcessing && isOnTill)
      return showAlert(END_VISIT_FAILED_TITLE, 'A payment is still running. End the visit once it is done.');
    setEnding(true);
    const of = { visitId: visit.id, storeId: visit.store_id, agentUserId: userId };
    try {
      if (answer.discard) await discardBlankVisit(of);
      else {
        const isOwn = isOwnVisit(visit, userId);
        // Where the manager sits says nothing of where the rep was.
        const coords = isOwn ? await captureCoords({ timeoutMs: END_FIX_TIMEOUT_MS }) : null;
        const { notes, unproductiveReason } = answer;
        await endVisit({ ...of, coords, notes, unproductiveReason, allowManage: !isOwn });
      }
      // The rep was told that the cart is emptied.
      if (useCartStore.getState().activeVisit?.visitId === visit.id) useCartStore.getState().clearLiveSale();
      await keepTillVisit();
      onEnded(answer);
    } catch (error) {
      setEnding(false);
      showAlert(END_VISIT_FAILED_TITLE, messageOr(error, 'The visit could not be ended. Try again.'));
    }
  }

  return (
    <EndVisitModal
      visible
      durationLabel={formatVisitDuration(visit.started_at, null, now)}
      breakdown={breakdown.data ?? null}
      currencyCode={currencyCode}
      ending={ending}
      forceClose={!isOwnVisit(visit, userId)}
      unsoldLines={isOnTill ? unsoldLines : 0}
      onCancel={onClose}
      onConfirm={end}
    />
  );
}
