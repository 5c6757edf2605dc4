import { router } from 'expo-router';
import { type SheetButton, showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { IS_SAME_UNIT } from '@/lib/catalog/following-costs';
import { unitsRouteParams } from '@/lib/catalog/product-routes';
import { type NewCost, takeNewCosts } from '@/services/catalog/workspace/new-costs';

const WHY = {
  dear: IS_SAME_UNIT,
  'other-dear': 'Another of its units would cost more than it sells for.',
  changed: 'It was changed meanwhile.',
  failed: 'It could not be saved.',
};

interface NamedCost extends NewCost {
  unitName: string;
}

const openUnit = ({ productId, uomId }: NamedCost) =>
  router.push({ pathname: '/product/[id]/units', params: unitsRouteParams(productId, null, null, uomId) });

/** A button for each, which leads to its unit's fields. */
export const waysToChange = (costs: readonly NamedCost[], change = openUnit): SheetButton[] =>
  costs.map((cost) => ({ text: `Change ${cost.unitName}`, onPress: () => change(cost) }));

interface Outlet {
  storeId: string;
  money(cents: number): string;
}

/**
 * Asks until each of the costs has been answered: who puts one right would never come back to the others. `leave` opens
 * the pages of those chosen so far. It waits for the answer, as Back would else leave the page under the question.
 */
export function offerNewCosts(title: string, costs: readonly NamedCost[], outlet: Outlet, leave = () => {}): void {
  const use = async () => {
    leave();
    const left = await takeNewCosts(outlet.storeId, costs);
    if (left.length > 0) offerNewCosts('Not all new costs are saved', left, outlet);
    else showSuccessToast('The new costs are saved.');
  };
  const change = (chosen: NamedCost) => {
    const leaveToo = () => {
      leave();
      openUnit(chosen);
    };
    // The page names the product's other units too. Their costs may follow the one that is typed there.
    const others = costs.filter(({ productId }) => productId !== chosen.productId);
    if (others.length > 0) offerNewCosts('And the other new costs?', others, outlet, leaveToo);
    else leaveToo();
  };
  const ways = waysToChange(costs, change);
  // Side by side with the costs, long names would leave no room to read them.
  const back: SheetButton = {
    text: 'Back',
    style: 'cancel',
    onPress: () => offerNewCosts(title, costs, outlet, leave),
  };
  const putRight = { text: 'Put one right', onPress: () => showAlert('Which one?', undefined, [...ways, back]) };
  showAlert(title, newCostsText(costs, outlet.money), [
    { text: costs.length > 1 ? 'Use the new costs' : 'Use the new cost', onPress: () => void use() },
    ...(costs.length > 1 ? [putRight] : ways),
    { text: 'OK', style: 'cancel', onPress: leave },
  ]);
}

/** "The cost of Bucket stays at ₵24.00, not ₵26.00. The cost of Bleach stays at ₵15.00, not ₵16.50." */
const newCostsText = (costs: readonly NamedCost[], money: Outlet['money']): string =>
  costs
    .map(({ unitName, cents, newCents, refusal }) => {
      const why = refusal ? ` ${WHY[refusal]}` : '';
      return `The cost of ${unitName} stays at ${money(cents)}, not ${money(newCents)}.${why}`;
    })
    .join(' ');
