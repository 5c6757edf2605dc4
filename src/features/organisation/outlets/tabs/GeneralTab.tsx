/*
 * Shows an outlet’s identity, contact details and operating environment, and offers to close it.
 * The tab keeps no state: inputs show the edited form, and every keystroke or choice goes to the
 * editor’s change as a partial form, which is merged there and stays unsaved. Closing takes
 * another way. It depends on the closure status instead of the form, and is handed to onClose.
 */
import { StyleSheet, View } from 'react-native';
import type { IconName } from '@/components/base/Icon';
import { DemoCard, DemoLabel, DemoSectionHeader } from '@/components/organisation/form';
import { OpenMarketPicker } from '@/components/outlets/setup/OpenMarketPicker';
import type { StoreTypeScope } from '@/lib/onboarding/store-type-scope';
import { OUTLET_DISPLAY_NAME_MAX } from '@/lib/organisation/outlet-form';
import type { OutletEditor } from '../editor';
import { CardGrid, Choice, ChoiceGroup, Field, GridCell, Hint, QuietButton } from '../fields';

/**
 * The order here is the order on the screen. The value is what the form stores, and the label is
 * only shown.
 */
const ENVIRONMENTS: readonly { value: StoreTypeScope; label: string; icon: IconName }[] = [
  { value: 'open_market', label: 'Open Market', icon: 'bag-outline' },
  { value: 'standalone', label: 'Standalone', icon: 'storefront-outline' },
  { value: 'mall', label: 'Mall Complex', icon: 'business-outline' },
  { value: 'other', label: 'Kiosk / Other', icon: 'layers-outline' },
];

/**
 * Scope and market are changed in one step, so the form never holds a mall with a market left
 * over. Pressing “Mall Complex” gives storeTypeScope “mall” and openMarketId null. Pressing “Open
 * Market” spreads false, which adds nothing, and the market already picked stays. It needs just
 * form and change, so it can also stand outside this tab.
 */
export const OperatingEnvironment = ({ form, change }: Pick<OutletEditor, 'form' | 'change'>) => (
  <>
    <DemoLabel>Operating Environment (store type scope)</DemoLabel>
    <ChoiceGroup label="Operating environment">
      {ENVIRONMENTS.map(({ value, label, icon }) => (
        <Choice
          key={value}
          title={label}
          icon={icon}
          checked={form.storeTypeScope === value}
          onPress={() => change({ storeTypeScope: value, ...(value !== 'open_market' && { openMarketId: null }) })}
        />
      ))}
    </ChoiceGroup>
    {form.storeTypeScope === 'open_market' ? (
      <View style={styles.market}>
        <DemoLabel>Open market</DemoLabel>
        <Hint>Required — pick the physical market for this outlet.</Hint>
        <OpenMarketPicker
          value={form.openMarketId}
          countryCode={form.countryCode}
          onChange={(openMarketId) => change({ openMarketId })}
        />
      </View>
    ) : null}
  </>
);

/**
 * Text goes into the form exactly as typed, with no trimming or checking here; outletSaveFault is
 * what judges the display name and the missing market. The reference code is shown but can’t be
 * edited, so it has no change handler.
 */
export function GeneralTab({
  editor: { form, change, closure, rights },
  onClose,
}: {
  /**
   * Only form, change, closure and rights are used. The form has to be the edited one, or the
   * inputs would jump back while somebody types.
   */
  editor: OutletEditor;
  /**
   * Receives what is wanted, “request” to close or “cancel” to keep the outlet, the same two modes
   * closeOutlet takes. The tab itself sends nothing.
   */
  onClose: (mode: 'request' | 'cancel') => void;
}) {
  // Decides title, subtitle, button label and mode together, so that they can’t contradict each
  // other. A closure that was cancelled counts as open again: the card then says “Close this
  // outlet” and the button asks with “request”.
  const isClosing = closure === 'closing' || closure === 'archived';
  return (
    <CardGrid>
      <GridCell>
        <DemoCard>
          <DemoSectionHeader
            icon="storefront-outline"
            title="Outlet Identity & Contact"
            subtitle="Primary information printed on receipts and customer invoices."
          />
          <Field
            label="Outlet Display Name"
            hint="Prints on receipts and the public storefront. Does not change organisation legal name."
            maxLength={OUTLET_DISPLAY_NAME_MAX}
            autoCapitalize="words"
            value={form.displayName}
            onChangeText={(displayName) => change({ displayName })}
          />
          <Field label="Internal Reference Code" editable={false} value={form.code} />
          <Field
            label="Support Phone"
            keyboardType="phone-pad"
            value={form.phone}
            onChangeText={(phone) => change({ phone })}
          />
          <Field
            label="Store Email"
            keyboardType="email-address"
            autoCapitalize="none"
            value={form.email}
            onChangeText={(email) => change({ email })}
          />
          <Field
            label="Physical Address"
            multiline
            value={form.address}
            onChangeText={(address) => change({ address })}
          />
          <Field label="Town/Area" value={form.town} onChangeText={(town) => change({ town })} />
        </DemoCard>
      </GridCell>
      <GridCell>
        <View style={styles.column}>
          <DemoCard>
            <DemoSectionHeader icon="map-outline" title="Operating Mode" />
            <OperatingEnvironment form={form} change={change} />
          </DemoCard>
          {rights.canClose ? (
            <DemoCard>
              <DemoSectionHeader
                icon="power-outline"
                title={isClosing ? 'This outlet is closing' : 'Close this outlet'}
                subtitle={
                  isClosing
                    ? 'Its tills take no new sales. What they sold before still comes in.'
                    : 'Its tills stop selling at their next sync. Paid orders can still be delivered.'
                }
              />
              <QuietButton
                label={isClosing ? 'Keep it open' : 'Close outlet…'}
                onPress={() => onClose(isClosing ? 'cancel' : 'request')}
              />
            </DemoCard>
          ) : null}
        </View>
      </GridCell>
    </CardGrid>
  );
}

/**
 * The gap of 16 equals that of CardGrid, so cards above each other stand as far apart as cards
 * beside each other.
 */
const styles = StyleSheet.create({ column: { gap: 16 }, market: { gap: 8, marginTop: 16 } });
