import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Loaded, useIsInFront, useLocalData } from '@/components/data';
import { EndVisit, sellAtStop } from '@/components/field';
import { RecordCustomerPayment } from '@/components/payments/RecordCustomerPayment';
import { ReportScreenLayout } from '@/components/report';
import { buildCustomerDetailHref } from '@/lib/customers/detail-route';
import { type FieldHubAction, fieldActionBeginHref, parseFieldHubAction } from '@/lib/field/action-gate';
import { FIELD_OPERATIONS_HREF } from '@/lib/field/field-selling';
import { geofenceBadge } from '@/lib/field/geofence';
import { consumeStillAtStopAsk } from '@/lib/field/still-at-stop';
import { loadStopHub, STOP_HUB_TABLES, type StopHub } from '@/services/field';
import { useAuthStore } from '@/stores/auth-store';
import { useCartStore } from '@/stores/cart';
import { ActivityPage } from './activities/ActivityPage';
import { FulfilSheet } from './FulfilSheet';
import { type HintAnchor, VisitGeofenceHintOverlay, VisitGeofencePin } from './geofence-pin';
import { StillAtStopPrompt } from './StillAtStopPrompt';
import { StopHubBody } from './StopHubBody';
import { useVisitTime } from './use-visit-time';

/** What a sales rep does at a customer's, from the first sale to the end of the visit. */
export function StopHubScreen() {
  const storeId = useAuthStore((auth) => auth.currentStoreId);
  const userId = useAuthStore((auth) => auth.user?.id);
  const tillVisitId = useCartStore((cart) => cart.activeVisit?.visitId ?? '');
  const key = storeId && userId ? `${storeId} ${userId} ${tillVisitId}` : null;
  const hub = useLocalData(key, STOP_HUB_TABLES, () => loadStopHub(storeId ?? '', userId ?? ''));
  const action = parseFieldHubAction([useLocalSearchParams<{ action?: string }>().action].flat()[0]);
  const hasNone = hub.status === 'ready' && !hub.isRefreshing && hub.data === null;
  useLeaveWithoutVisit({ isVisiting: Boolean(hub.data), hasNone, action });

  if (hub.data) return <OpenStop key={hub.data.visit.id} hub={hub.data} asked={action} onRefresh={hub.retry} />;
  return (
    <ReportScreenLayout title="Visit">
      <Loaded from={hub} what="the visit">
        {() => null}
      </Loaded>
    </ReportScreenLayout>
  );
}

interface Standing {
  isVisiting: boolean;
  /** Known to be on no visit. */
  hasNone: boolean;
  action: FieldHubAction | null;
}

/** A visit that ended here leads home, where the next stop is. Whoever comes without one picks the shop first. */
function useLeaveWithoutVisit({ isVisiting, hasNone, action }: Standing): void {
  const isInFront = useIsInFront();
  const wasVisiting = useRef(false);
  const leave = useEffectEvent(() => {
    router.replace(wasVisiting.current ? FIELD_OPERATIONS_HREF : fieldActionBeginHref({ action }));
    wasVisiting.current = false;
  });
  useEffect(() => {
    if (isVisiting) wasVisiting.current = true;
    if (isInFront && hasNone) leave();
  }, [isInFront, isVisiting, hasNone]);
}

interface OpenStopProps {
  hub: StopHub;
  /** What the rep came for. */
  asked: FieldHubAction | null;
  onRefresh(): void;
}

type Step = Exclude<FieldHubAction, 'van_sale' | 'take_order'> | 'end' | 'still-here';

function OpenStop({ hub, asked, onRefresh }: OpenStopProps) {
  const { visit, gate, bagLocationId } = hub;
  const [step, setStep] = useState<Step | null>(null);
  const [hint, setHint] = useState<HintAnchor | null>(null);
  const isInFront = useIsInFront();
  const time = useVisitTime(visit.started_at);
  const badge = geofenceBadge(visit.checkin_distance_meters);
  const name = visit.customer_name || 'Customer';
  const close = () => setStep(null);

  function act(action: FieldHubAction) {
    const isSelling = action === 'van_sale' || action === 'take_order';
    if (!isSelling) return setStep(action);
    if (action === 'van_sale' ? gate.canSell : gate.canBook) void sellAtStop(action, bagLocationId);
  }

  const open = useEffectEvent((action: FieldHubAction) => {
    // Coming back to the hub must not open it once more.
    router.setParams({ action: undefined });
    act(action);
  });
  useEffect(() => {
    if (isInFront && asked) open(asked);
  }, [isInFront, asked]);
  useEffect(() => {
    if (isInFront && consumeStillAtStopAsk()) setStep('still-here');
  }, [isInFront]);

  return (
    <>
      <ReportScreenLayout
        title={name}
        subtitle={`Visit · ${time}`}
        headerActionsEnd={badge && <VisitGeofencePin badge={badge} hintOpen={hint !== null} onHintAnchor={setHint} />}
        actions={[
          {
            key: 'account',
            label: 'Customer',
            icon: 'person-outline',
            onPress: () => router.push(buildCustomerDetailHref(visit.customer_id, { returnToHub: true })),
          },
          { key: 'end', label: 'End visit', icon: 'flag-outline', onPress: () => setStep('end') },
        ]}
        onRefresh={onRefresh}
      >
        <StopHubBody hub={hub} onAction={act} onEnd={() => setStep('end')} />
      </ReportScreenLayout>

      <VisitGeofenceHintOverlay anchor={hint} onDismiss={() => setHint(null)} />
      <StillAtStopPrompt visible={step === 'still-here'} onContinue={close} onEndVisit={() => setStep('end')} />
      <EndVisit visit={step === 'end' ? visit : null} onClose={close} onEnded={close} />
      <RecordCustomerPayment
        customerId={step === 'collect' ? visit.customer_id : null}
        customerName={name}
        onClose={close}
      />
      {step === 'fulfill' ? <FulfilSheet hub={hub} onClose={close} /> : null}
      {step === 'merchandising' || step === 'stock_count' || step === 'feedback' ? (
        <ActivityPage type={step} visit={visit} onClose={close} />
      ) : null}
    </>
  );
}
