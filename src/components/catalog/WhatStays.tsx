/*
 * Tells a person which prices a save did not touch and offers the ways to change them. The inner
 * component turns the kept entries into a sentence and buttons, while the banner around it
 * supplies the currency, the call to the service and the closing. A press on the catalog button
 * runs under the inner busy state, goes through the banner's giveUp, and ends in onFollowed or in
 * an alert.
 */
import { StyleSheet, View } from 'react-native';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { Banner, Button } from '@/components/kit';
import { showError } from '@/components/overlays/alerts';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { ProductContext } from '@/lib/catalog/product-context';
import { type KeptPrice, keptText } from '@/lib/catalog/what-stays';
import { moneyWithSign } from '@/lib/money';
import { messageOr } from '@/lib/values/error-message';
import { giveUpOutletPrices } from '@/services/catalog/workspace/kept-prices';
import { closeKeptList, keptListKey } from '@/stores/kept-prices';
import { Body, layout } from './parts';

interface WhatStaysProps {
  kept: readonly KeptPrice[];
  /**
   * Takes cents: the banner divides by 100, so 1250 is formatted from 12.5.
   */
  money(cents: number): string;
  onChangeUnit(uomId: string): void;
  /** Gives up what outlets charge instead. */
  onUseCatalogPrice(): Promise<void>;
}

/** Says which prices and costs a save left as they were, and leads to each. */
export function WhatStays({ kept, money, onChangeUnit, onUseCatalogPrice }: WhatStaysProps) {
  const [isBusy, run] = useOneAtATime();
  // Entries of an outlet are left out, as they have the catalog button. The map keeps one entry
  // for each unit id, so a unit whose price and cost both stayed gets a single button.
  const units = new Map(kept.flatMap(({ storeId, uomId, unitName }) => (storeId ? [] : [[uomId, unitName]])));
  // Counts entries, not outlets: two units kept at one outlet make 2.
  const atOutlets = kept.filter(({ storeId }) => storeId).length;
  return (
    <View style={layout.wrap}>
      <Body variant="sm" style={styles.words}>
        {keptText(kept, money, atOutlets)}
      </Body>
      <View style={[layout.wrap, styles.buttons]}>
        {[...units].map(([uomId, name]) => (
          <Button
            key={uomId}
            size="sm"
            variant="outline"
            title={`Change ${name}`}
            onPress={() => onChangeUnit(uomId)}
          />
        ))}
        {atOutlets > 0 ? (
          <Button
            size="sm"
            variant="outline"
            title="Use catalog price"
            loading={isBusy}
            onPress={() => run(onUseCatalogPrice)}
          />
        ) : null}
      </View>
    </View>
  );
}

interface WhatStaysBannerProps extends Pick<WhatStaysProps, 'kept' | 'onChangeUnit'> {
  context: ProductContext;
  productId: string;
  /** An outlet follows the catalog again. */
  onFollowed(): void;
}

/** Stands below the head of a product's page, for as long as it is true or until it is closed. */
export function WhatStaysBanner({ context, productId, kept, onChangeUnit, onFollowed }: WhatStaysBannerProps) {
  const { sign } = useOutletMoney();
  // The error handler is the second argument of then, so it answers only for the service call and
  // not for an error thrown by onFollowed.
  const giveUp = () =>
    giveUpOutletPrices(context, productId, kept).then(onFollowed, (error) =>
      showError('Error', messageOr(error, 'Unable to switch to the catalog price right now.')),
    );
  // The banner holds no closed state of its own: closing goes to the store, under a key made of
  // the context and the product.
  return (
    <Banner tone="warning" onDismiss={() => closeKeptList(keptListKey(context, productId))}>
      <WhatStays
        kept={kept}
        money={(cents) => moneyWithSign(sign, cents / 100)}
        onChangeUnit={onChangeUnit}
        onUseCatalogPrice={giveUp}
      />
    </Banner>
  );
}

const styles = StyleSheet.create({
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 200 },
  buttons: { flexShrink: 1 },
});
