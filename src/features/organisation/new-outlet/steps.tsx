/*
 * Renders the questions for a new outlet (shop details, products, warehouses) and a review of the
 * answers. None of the steps keeps state: they show the draft in `outlet` and send edits out
 * through `change`, and an edit is seen once it comes back in a new `outlet`. The lists of outlets
 * and warehouses come in from the caller and decide which choices are offered. The review sets the
 * same draft beside `defaults`, which may still be undefined, and changes nothing.
 */
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Card, TextField } from '@/components/kit';
import { PhoneNumberField } from '@/components/kit/PhoneNumberField';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { Hint } from '@/components/kit/Words';
import { StoreTypeScopeFields } from '@/components/outlets/setup/StoreTypeScopeFields';
import { SignupChoiceCard } from '@/components/signup';
import { findCountryByCode } from '@/lib/countries/country-dial-codes';
import { formatPhoneForDisplay, parseE164 } from '@/lib/countries/phone';
import { STORE_TYPE_SCOPE_OPTIONS } from '@/lib/onboarding/store-type-scope';
import {
  type CopySource,
  createOutletReviewTaxRateLabel,
  type NewOutlet,
  type OutletDefaults,
} from '@/lib/organisation/new-outlet';
import { taxesAreOff } from '@/lib/tax';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { LinkWarehousesPicker, ListingsCopyOutletPicker, PhoneCopyFromOutletPicker } from './pickers';

export interface Surroundings {
  sources: CopySource[];
  /** Null when they couldn't be read. */
  warehouses: { id: string; name: string; is_default: boolean }[] | null | undefined;
  /** Where an outlet can be. */
  countries: { code: string }[];
  sibling: OutletDefaults;
}

interface StepProps extends Surroundings {
  outlet: NewOutlet;
  countryCode: string;
  /** What the new outlet takes over. Known in the review. */
  defaults: OutletDefaults | undefined;
  /**
   * Gets just the fields that an input touched, such as `{ name }`, so the receiver has to merge
   * them into the draft. Replacing the draft with the part would lose the other answers.
   */
  change: (part: Partial<NewOutlet>) => void;
  disabled: boolean;
}

/**
 * The phone can be set in two ways that end in the same field: `PhoneNumberField` hands over its
 * value as it is, while the picker gives another outlet's number, which `parseE164` first turns
 * into the shape of the draft. The name isn't checked here; the caller does that and passes
 * `nameError`.
 */
export const ShopStep = ({
  outlet,
  countryCode,
  change,
  disabled,
  sources,
  nameError,
}: StepProps & { nameError: string | null }) => (
  <>
    <Card style={styles.card}>
      <TextField
        label="Outlet name"
        placeholder="e.g. Osu Kiosk"
        autoCapitalize="words"
        maxLength={255}
        value={outlet.name}
        onChangeText={(name) => change({ name })}
        error={nameError ?? undefined}
        editable={!disabled}
      />
      <PhoneNumberField
        label="Contact phone"
        value={outlet.phone}
        onChange={(phone) => change({ phone })}
        editable={!disabled}
      />
      {sources.length > 0 ? (
        <PhoneCopyFromOutletPicker
          sources={sources}
          disabled={disabled}
          onUse={(phone) => change({ phone: parseE164(phone) })}
        />
      ) : null}
    </Card>
    <Card>
      <StoreTypeScopeFields
        storeTypeScope={outlet.storeTypeScope}
        openMarketId={outlet.openMarketId}
        countryCode={countryCode}
        onChange={change}
      />
    </Card>
  </>
);

/**
 * The two cards are one radio group over `catalogStrategy`, and the questions of a card show under
 * it while it is checked. A press sends the strategy alone, so switching doesn't clear `listings`,
 * `sourceId` or `catalogName`; whoever saves the outlet has to read those that fit the strategy.
 */
export function ProductsStep({ outlet, change, disabled, sources }: StepProps) {
  const isShared = outlet.catalogStrategy === 'share_pick';
  return (
    <Card style={styles.card}>
      <View role="radiogroup" aria-label="Products" style={styles.choices}>
        <SignupChoiceCard
          icon="albums-outline"
          title="Sell what your other outlets sell"
          description="The same product list. Prices and stock are this shop’s own."
          checked={isShared}
          disabled={disabled}
          onPress={() => change({ catalogStrategy: 'share_pick' })}
        />
        {isShared ? (
          <View style={styles.inner}>
            <RadioRows label="To begin with">
              <RadioRow
                label="Copy another outlet"
                hint="Its listed products and prices, with no stock"
                checked={outlet.listings === 'copy'}
                disabled={disabled}
                onPress={() => change({ listings: 'copy' })}
              />
              {outlet.listings === 'copy' ? (
                <ListingsCopyOutletPicker
                  sources={sources}
                  sourceId={outlet.sourceId}
                  disabled={disabled}
                  onPick={(sourceId) => change({ sourceId })}
                />
              ) : null}
              <RadioRow
                label="Start with none listed"
                hint="Turn on products one by one later"
                checked={outlet.listings === 'none'}
                disabled={disabled}
                onPress={() => change({ listings: 'none' })}
              />
            </RadioRows>
          </View>
        ) : null}
        <SignupChoiceCard
          icon="add-circle-outline"
          title="Its own product catalog"
          description="For a shop that sells something else. It starts empty."
          checked={!isShared}
          disabled={disabled}
          onPress={() => change({ catalogStrategy: 'new_catalog' })}
        />
        {isShared ? null : (
          <View style={styles.inner}>
            <TextField
              label="Catalog name"
              value={outlet.catalogName}
              onChangeText={(catalogName) => change({ catalogName })}
              editable={!disabled}
            />
          </View>
        )}
      </View>
    </Card>
  );
}

export function WarehousesStep({ outlet, change, disabled, warehouses }: StepProps) {
  const { warehouseIds } = outlet;
  // The three cards differ by their key, so their radio state is made here and spread into them. A
  // press on 'create' sends `{ warehouses: 'create' }` and leaves the picked ids and the typed
  // name alone.
  const choice = (key: NewOutlet['warehouses']) => ({
    checked: outlet.warehouses === key,
    disabled,
    onPress: () => change({ warehouses: key }),
  });
  // Sends a new array instead of changing the draft's. With ['a', 'b'], toggling 'a' sends ['b'],
  // and toggling 'c' sends ['a', 'b', 'c'].
  const toggle = (id: string) =>
    change({
      warehouseIds: warehouseIds.includes(id) ? warehouseIds.filter((other) => other !== id) : [...warehouseIds, id],
    });
  // A missing list gives the hint, while an empty one was read and gives none; neither offers
  // linking, as there is nothing to link. The picker goes by the draft alone, so it may show
  // without a list and then gets an empty one.
  return (
    <Card style={styles.card}>
      {warehouses ? null : <Hint>Your warehouses couldn’t be read. You can link them later.</Hint>}
      <View role="radiogroup" aria-label="Warehouses" style={styles.choices}>
        {warehouses?.length ? (
          <SignupChoiceCard
            icon="link-outline"
            title="Link existing warehouses"
            description="This shop gets its goods from them."
            {...choice('link')}
          />
        ) : null}
        {outlet.warehouses === 'link' ? (
          <View style={styles.inner}>
            <LinkWarehousesPicker
              warehouses={warehouses ?? []}
              linkedIds={warehouseIds}
              disabled={disabled}
              onToggle={toggle}
            />
          </View>
        ) : null}
        <SignupChoiceCard
          icon="add-circle-outline"
          title="Create a warehouse"
          description="A store room of its own."
          {...choice('create')}
        />
        {outlet.warehouses === 'create' ? (
          <View style={styles.inner}>
            <TextField
              label="Warehouse name"
              value={outlet.warehouseName}
              onChangeText={(warehouseName) => change({ warehouseName })}
              editable={!disabled}
            />
          </View>
        ) : null}
        <SignupChoiceCard
          icon="time-outline"
          title="None yet"
          description="All goods stand on the shop floor. The outlet’s set-up asks for one later."
          {...choice('none')}
        />
      </View>
    </Card>
  );
}

/** With what decides it, as nobody can change it later. */
function countryOf({ country_code }: OutletDefaults, { phone }: NewOutlet): string {
  // An empty code falls back to 'GH' just like a missing one, and a code that the country list
  // doesn't know is shown as it stands. With an empty `country_code` and a phone in 'GH', the
  // phone number is named as the reason; with a phone from elsewhere, the country stands alone.
  const code = country_code || 'GH';
  const name = findCountryByCode(code)?.name ?? code;
  return code === phone.countryCode ? `${name}, by its phone number` : name;
}

/**
 * Turns the ids and keys of the draft into words by looking them up in the lists. Rows that hang
 * on `defaults` read '…' until those are there, so a fallback such as 'GHS' isn't taken for the
 * outlet's real currency.
 */
export function ReviewStep({ outlet, sources, warehouses, defaults }: StepProps) {
  const scope = STORE_TYPE_SCOPE_OPTIONS.find(({ value }) => value === outlet.storeTypeScope)?.label;
  const source = sources.find(({ id }) => id === outlet.sourceId)?.name;
  // Names follow the order of the warehouse list, not that of picking, and an id that isn't in the
  // list drops out. With A, B and C listed and C picked before A, the review names A, then C.
  const linked = (warehouses ?? []).filter(({ id }) => outlet.warehouseIds.includes(id)).map(({ name }) => name);
  // Prices are shared only among outlets that sell in one money.
  const isShared = sources.some(({ currencyCode }) => (currencyCode || 'GHS') === (defaults?.currency_code || 'GHS'));
  // A missing currency counts as GHS on both sides of the test above: a source with an empty code
  // matches defaults in GHS, but not defaults in NGN.
  const unlisted = isShared ? 'Shared catalog, none listed yet' : 'A catalog of its own, still empty';
  // The order of the cases matters. Copying can be told at once, but whether an unlisted catalog
  // is shared rests on the currency in `defaults`, so without them the answer would be a guess
  // made with GHS.
  const listed = outlet.listings === 'copy' ? `Copied from ${source}, with no stock` : defaults ? unlisted : '…';
  const goods = { link: linked.join(', '), create: `${outlet.warehouseName.trim()} (new)`, none: 'None yet' };
  return (
    <Card style={styles.review}>
      <ReviewRow label="Outlet" value={outlet.name.trim()} />
      <ReviewRow label="Phone" value={formatPhoneForDisplay(outlet.phone)} />
      <ReviewRow label="Operating environment" value={scope ?? ''} />
      <ReviewRow
        label="Products"
        value={outlet.catalogStrategy === 'share_pick' ? listed : `${outlet.catalogName.trim()} (new catalog)`}
      />
      <ReviewRow label="Warehouses" value={goods[outlet.warehouses]} />
      <ReviewRow label="Country" value={defaults ? countryOf(defaults, outlet) : '…'} />
      <ReviewRow label="Currency" value={defaults ? defaults.currency_code || 'GHS' : '…'} />
      <ReviewRow label="Tax rate" value={defaults ? createOutletReviewTaxRateLabel(defaults.tax_rate) : '…'} />
      {defaults?.tax_rate ? <Hint>{taxesAreOff(defaults.country_code)}</Hint> : null}
    </Card>
  );
}

function ReviewRow({ label, value }: { label: string; value: string }) {
  const colors = useThemeColor();
  return (
    <View style={styles.reviewRow}>
      <Hint style={styles.reviewLabel}>{label}</Hint>
      <Text style={[styles.reviewValue, { color: colors.neutralStrong }]}>{value}</Text>
    </View>
  );
}

/**
 * A review row needs 168 + 16 + 160 = 344 to hold label and value side by side. In a narrower
 * card, the value wraps under its label and grows to fill the line.
 */
const styles = StyleSheet.create({
  card: { gap: 16 },
  choices: { gap: 12 },
  inner: { marginLeft: 16, gap: 12 },
  review: { gap: 16 },
  reviewRow: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 16 },
  reviewLabel: { width: 168 },
  reviewValue: { flexGrow: 1, flexShrink: 1, flexBasis: 160, fontSize: FONT_SIZE.md, fontWeight: '600' },
});
