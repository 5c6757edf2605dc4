/*
 * Edits an outlet's delivery pricing and its maximum in-store discount, passing each change to the
 * editor's form. The two parts are checked separately: without the delivery settings a retry
 * stands in their place, while an unread discount is just left out, so the user cannot type over a
 * limit that was not loaded.
 */
import { DemoCard, DemoLabel, DemoSectionHeader } from '@/components/organisation/form';
import { DeliveryPricing } from '../DeliveryPricing';
import type { OutletEditor } from '../editor';
import { CardGrid, Field, GridCell, NotRead } from '../fields';

export function ShippingTab({ editor: { form, change, isRead, reload } }: { editor: OutletEditor }) {
  return (
    <CardGrid>
      <GridCell>
        <DemoCard>
          <DemoSectionHeader
            icon="boat-outline"
            title="Shipping"
            subtitle="Delivery pricing and max in-store discount."
          />
          {isRead('delivery') ? (
            <>
              <DemoLabel>Delivery pricing</DemoLabel>
              <DeliveryPricing form={form} onChange={change} />
            </>
          ) : (
            <NotRead onRetry={reload} />
          )}
          {isRead('discount') ? (
            <Field
              label="Max in-store discount %"
              keyboardType="number-pad"
              placeholder="No limit"
              value={form.maxDiscountPercent}
              onChangeText={(maxDiscountPercent) => change({ maxDiscountPercent })}
            />
          ) : null}
        </DemoCard>
      </GridCell>
    </CardGrid>
  );
}
