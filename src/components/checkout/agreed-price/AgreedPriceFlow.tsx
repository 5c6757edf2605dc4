/*
 * Leads from an approval to new prices in the cart. `step` picks the screen from state: a spinner
 * while data loads, the passcode panel while an approval is lacking, otherwise the pricing step.
 * An approval can come from the user's own right, from this opening or from prices agreed earlier.
 * The cart is written at the end, when prices and approval are both there, so leaving before that
 * changes nothing in it.
 */
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData } from '@/components/data';
import { askToDrop } from '@/components/navigation/use-leave-question';
import { Overlay } from '@/components/overlays/Overlay';
import type { AgreedPriceApproval } from '@/lib/cart/records';
import {
  carriedApproval,
  changedLines,
  exceedsApproval,
  type PricingLine,
  toPricingLine,
} from '@/lib/checkout/pricing-lines';
import { nowIso } from '@/lib/dates/time';
import { DYNAMIC_PRICING_PERMISSION, shouldSkipDynamicPriceApproval } from '@/lib/pricing/agreed-price';
import { displayNameOf } from '@/lib/text/person-name';
import { listPriceApprovers, loadUnitCostCents } from '@/services/sales/checkout/agreed-prices';
import { useAuthStore } from '@/stores/auth-store';
import { useCartStore } from '@/stores/cart/cart-store';
import { useThemeColor } from '@/theme/theme-store';
import { AgreedPriceApprovalPanel } from './AgreedPriceApprovalPanel';
import { PricingStep } from './PricingStep';

/**
 * A cost on the cart line wins; otherwise it is looked up. A failed lookup becomes null for that
 * line, because one rejection would fail `Promise.all` and leave the flow without lines.
 */
const readPricingLines = () =>
  Promise.all(
    useCartStore
      .getState()
      .items.map(async (line) =>
        toPricingLine(line, line.unit_cost_cents ?? (await loadUnitCostCents(line).catch(() => null))),
      ),
  );

/** Somebody approves, then the cashier sets the prices. Mounted anew for each opening. */
export function AgreedPriceFlow({
  storeId,
  currency,
  onClose,
}: {
  storeId: string;
  currency: string;
  onClose(): void;
}) {
  const colors = useThemeColor();
  const { top } = useSafeAreaInsets();
  const user = useAuthStore((auth) => auth.user);
  const access = usePermission(storeId);
  const approvers = useLocalData(storeId, ['store_members'], () => listPriceApprovers(storeId));
  const lines = useLocalData(storeId, [], readPricingLines);
  // The initialiser runs once, so the earlier approval is judged by the cart and time of the
  // opening and does not change while prices are typed.
  const [carried] = useState(() => carriedApproval(useCartStore.getState().items, nowIso()));
  // An approval obtained by passcode in this opening. It reaches the cart only together with
  // changed prices.
  const [given, setGiven] = useState<AgreedPriceApproval | null>(null);
  /** Prices that go beyond the earlier approval, while they wait for a new one. */
  const [waiting, setWaiting] = useState<PricingLine[] | null>(null);
  // The latest prices reported by the pricing step, kept so that `dismiss` can tell whether
  // something would be lost.
  const [typed, setTyped] = useState<readonly PricingLine[]>([]);

  const self = approvers.data?.find(({ userId }) => userId === user?.id);
  const mayApprove = shouldSkipDynamicPriceApproval({
    hasPermission: access.can(...DYNAMIC_PRICING_PERMISSION),
    grantsKnown: access.grantCache !== null,
    selfIsListedApprover: self !== undefined,
  });
  // Uses `||` so that an empty label falls through to the next name as well.
  const ownName = self?.label || displayNameOf(user) || 'You';

  function applyPrices(changed: PricingLine[], approval: AgreedPriceApproval) {
    // Without a changed line the cart is left alone, but the flow still closes.
    if (changed.length > 0) useCartStore.getState().applyAgreedPrices(changed, approval);
    onClose();
  }

  function apply(priced: PricingLine[]) {
    const { items } = useCartStore.getState();
    const changed = changedLines(priced, lines.data ?? []);
    const own = mayApprove && user ? { approverUserId: user.id, approverName: ownName, approvedAt: nowIso() } : null;
    // The user's own right comes first, then an approval given in this opening. The earlier one
    // counts just for prices that stay within it; beyond that there is no approval, and `waiting`
    // brings the passcode panel back.
    const approval = own ?? given ?? (exceedsApproval(changed, items) ? null : carried);
    if (approval) applyPrices(changed, approval);
    else setWaiting(changed);
  }

  /** A scan closes whatever is open. By its price, as a scanner may have typed into a field and taken that back. */
  async function dismiss() {
    const isTyped = changedLines(typed, lines.data ?? []).length > 0;
    if (!isTyped || (await askToDrop('These prices aren’t applied yet.'))) onClose();
  }

  function step() {
    // A failed load of approvers passes this test on purpose of the next step: the panel shows
    // that error, while the spinner would hide it.
    if (access.loading || approvers.status === 'loading' || !lines.data) {
      return <ActivityIndicator color={colors.primary} style={styles.fill} />;
    }
    const approverName = mayApprove ? ownName : (given ?? carried)?.approverName;
    // Waiting prices go to the panel even though an earlier approver's name is known.
    if (approverName && !waiting) {
      return (
        <PricingStep
          lines={lines.data}
          currency={currency}
          approverName={approverName}
          onChange={setTyped}
          onApply={apply}
          onClose={onClose}
        />
      );
    }
    // An approval for waiting prices applies them at once and closes the flow. Without waiting
    // prices it is stored, and the next render shows the pricing step.
    return (
      <AgreedPriceApprovalPanel
        storeId={storeId}
        managers={approvers.data ?? []}
        loadError={approvers.status === 'failed' ? 'Could not load people who can approve dynamic pricing.' : null}
        asked={waiting}
        currency={currency}
        onApproved={(approval) => (waiting ? applyPrices(waiting, approval) : setGiven(approval))}
        onClose={onClose}
      />
    );
  }

  // Dismissing the overlay may ask first, while the close buttons inside call `onClose` directly.
  return (
    <Overlay label="Dynamic Pricing" onDismiss={() => void dismiss()}>
      <View style={[styles.fill, { paddingTop: top, backgroundColor: colors.backgroundSoft }]}>{step()}</View>
    </Overlay>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
