/*
 * Closes the create wizard once the product is saved. It shows one of three things: a way to
 * choose outlets if nobody sells the product, the count and its place if the user may add stock,
 * or a line saying who can add it later. The quantity and the place are kept in wizard.stock, not
 * here, so that wizard.next can save them. PlaceChoice gets that same object spread into its
 * props.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Button, Card, Sheet, StatusBadge } from '@/components/kit';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import type { OpeningPlace } from '@/services/stock/opening-places';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from '../../parts';
import type { CreateWizard } from '../use-create-wizard';
import { InitialStockByUnits } from './InitialStockByUnits';

export function OpeningStockStep({ wizard, productId }: { wizard: CreateWizard; productId: string }) {
  // Being sold nowhere is tested before the right to add stock, so even a user with that right is
  // first led to choosing outlets. It also hides the Ready badge.
  const { stock, form, isBusy, whereabouts } = wizard;
  // The name is used in sentences such as "… is ready", so a blank one needs words in its place.
  const name = form.name.trim() || 'Your product';
  return (
    <Card style={layout.stack}>
      <View style={layout.row}>
        <Strong variant="lg" style={layout.fill}>
          Product saved
        </Strong>
        {whereabouts.isSoldNowhere ? null : <StatusBadge label="Ready" tone="success" />}
      </View>
      {whereabouts.isSoldNowhere ? (
        <SoldNowhere productId={productId} name={name} />
      ) : stock.isAllowed ? (
        <>
          <Body>{`${name} is ready. Count stock in the units you set up — we convert to the smallest unit for you.`}</Body>
          <InitialStockByUnits
            productId={productId}
            disabled={isBusy}
            onBaseQuantityChange={stock.setQuantity}
            onSubmit={wizard.next}
          />
          <View style={layout.row}>
            <Strong>Where?</Strong>
            <PlaceChoice {...stock} disabled={isBusy} />
          </View>
        </>
      ) : (
        <Body>
          {whereabouts.home.listAtStore
            ? `${name} is ready. Stock can be added later by someone who manages inventory.`
            : `${name} is ready. Stock can be added later at the outlets that sell it.`}
        </Body>
      )}
    </Card>
  );
}

/**
 * Without the right to update products the button is left out and only the statement remains.
 */
function SoldNowhere({ productId, name }: { productId: string; name: string }) {
  // The rights are those in the business, not in one outlet, as the page behind the button deals
  // with listings across outlets.
  const { can } = useMerchantRights();
  return (
    <>
      <Body>No outlet sells it yet.</Body>
      {can('products', 'update') ? (
        <Button
          variant="secondary"
          title="Choose outlets"
          onPress={() =>
            router.replace({ pathname: '/merchant/catalog-listings', params: { product: productId, search: name } })
          }
        />
      ) : null}
    </>
  );
}

/**
 * The name of the chosen place is the button, and pressing it opens the list of all places. Three
 * states come before that: loading, no place, and a place to show.
 */
function PlaceChoice({
  places,
  place,
  setPlaceId,
  outletName,
  disabled,
}: CreateWizard['stock'] & { disabled: boolean }) {
  const colors = useThemeColor();
  const [isOpen, setIsOpen] = useState(false);
  // filter(Boolean) drops a missing outlet name together with its dot: "Harbour · Floor" with one,
  // "Floor" without.
  const nameOf = ({ label }: OpeningPlace) => [outletName, label].filter(Boolean).join(' · ');
  // Loading must be tested first. There may be no place yet at that point, and the hint about
  // being online would show for a moment while the places are still on their way.
  if (places.status === 'loading')
    return <ActivityIndicator color={colors.primary} accessibilityLabel="Loading places" />;
  // Below this line a place exists, which the button's title and the comparison in the list rely
  // on.
  if (!place) return <Hint style={layout.fill}>Floor loads when you are online.</Hint>;
  return (
    <>
      <Button
        variant="secondary"
        title={nameOf(place)}
        accessibilityLabel="Choose opening stock place"
        icon={<Icon name="chevron-down" size={18} color={colors.neutral} />}
        disabled={disabled}
        onPress={() => setIsOpen(true)}
        style={styles.choice}
      />
      <Sheet scroll visible={isOpen} title="Opening stock place" onClose={() => setIsOpen(false)}>
        <RadioRows label="Opening stock place">
          {places.data?.map((one) => (
            <RadioRow
              key={one.id}
              label={nameOf(one)}
              checked={one.id === place.id}
              onPress={() => {
                // A press on a row both chooses and closes, so there is no separate button to
                // confirm. Closing the sheet itself keeps the earlier place.
                setPlaceId(one.id);
                setIsOpen(false);
              }}
            />
          ))}
        </RadioRows>
      </Sheet>
    </>
  );
}

/**
 * Lets the button give way in its row, so a long outlet name doesn't push it past the edge of the
 * card.
 */
const styles = StyleSheet.create({ choice: { flexShrink: 1 } });
