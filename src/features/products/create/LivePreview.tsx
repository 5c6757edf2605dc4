/*
 * Draws a read-only card that shows how the product typed into the wizard stands so far. The raw
 * form texts are parsed again on each render, and each fact becomes a finished string with its own
 * fallback wording, so the markup below only lists label and value pairs. The card keeps no state
 * and writes nothing back to the wizard.
 */
import { StyleSheet, View } from 'react-native';
import { Card, StatusBadge } from '@/components/kit';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { moneyWithSign } from '@/lib/money';
import { parseOptionalCostCents, parseRequiredPriceCents } from '@/lib/money/typed-amount';
import { Body, Hint, layout, Strong } from '../parts';
import { PhotoFrame } from './steps/PhotoField';
import type { CreateWizard } from './use-create-wizard';
import { CREATE_PRODUCT_WAYS_TO_SELL_CHIPS, createProductPersistHint } from './wizard-steps';

const NOT_CHOSEN = 'Not chosen yet';

/**
 * Trimming comes before the fallback, so a code made of spaces counts as empty.
 */
const codePreview = (code: string) => code.trim() || 'Generated on Pricing Next';

/**
 * An optional cost has three outcomes. The invalid case is tested first, so text that can't be
 * parsed asks for a check instead of passing as a cost left out. Valid cents are divided for
 * display: 250 becomes 2.5 before the sign is added.
 */
function costPreview(text: string, sign: string): string {
  const { cents, invalid } = parseOptionalCostCents(text);
  if (invalid) return 'Check cost';
  return cents === null ? 'Not set' : moneyWithSign(sign, cents / 100);
}

/**
 * A quantity is ignored while stock isn't allowed. Otherwise 3 shows as "3", and 0 as "None yet".
 */
function stockPreview({ isAllowed, quantity }: CreateWizard['stock']): string {
  if (!isAllowed) return 'Add later';
  return quantity > 0 ? String(quantity) : 'None yet';
}

export function LivePreview({ wizard }: { wizard: CreateWizard }) {
  const { step, form, saved, ways, photo, stock } = wizard;
  const { sign } = useOutletMoney();
  const priceCents = parseRequiredPriceCents(form.price);
  // The keys serve as visible labels and as React keys, and their order here is the order of the
  // rows.
  const facts = {
    SKU: codePreview(form.sku),
    Category: form.category?.label || 'Not set',
    Barcode: codePreview(form.barcode),
    'Selling price': priceCents === null ? 'Needed' : moneyWithSign(sign, priceCents / 100),
    Cost: costPreview(form.cost, sign),
    'Base unit': form.unit?.name ?? NOT_CHOSEN,
    'Ways to sell': CREATE_PRODUCT_WAYS_TO_SELL_CHIPS.find(({ id }) => id === ways)?.label ?? NOT_CHOSEN,
    'Opening stock': stockPreview(stock),
  };
  // Matters only until the product is saved, since a saved one shows the success tone whatever the
  // step.
  const unsavedTone = step === 'about' ? 'neutral' : 'primary';
  return (
    <Card style={layout.stack}>
      <View style={[layout.wrap, styles.apart]}>
        <Hint weight="semiBold">Live preview</Hint>
        <StatusBadge
          label={createProductPersistHint(step, saved !== null)}
          tone={saved ? 'success' : unsavedTone}
          style={styles.badge}
        />
      </View>
      <View style={layout.row}>
        <PhotoFrame uri={photo.uri} />
        <Strong variant="lg" numberOfLines={2} style={layout.fill}>
          {form.name.trim() || 'New product'}
        </Strong>
      </View>
      {Object.entries(facts).map(([label, value]) => (
        <View key={label} style={layout.row}>
          <Hint>{label}</Hint>
          <Body variant="sm" weight="medium" style={[layout.fill, styles.value]}>
            {value}
          </Body>
        </View>
      ))}
    </Card>
  );
}

const styles = StyleSheet.create({
  apart: { justifyContent: 'space-between' },
  badge: { maxWidth: '100%' },
  value: { textAlign: 'right' },
});
