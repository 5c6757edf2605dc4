/*
 * Shows whether a product is active at each outlet and, beside that, where its units sell. The
 * status button only opens the status sheet, which does the switching, and it appears only if the
 * workspace's sections allow it.
 */
import { ProductOverviewPanel } from '@/components/catalog/overview/ProductOverviewPanel';
import { useResponsive } from '@/theme/responsive';
import { ProductTabSection } from '../../ProductTabSection';
import { overviewVersionOf, type Workspace } from '../workspace';
import { Columns, Fact } from './layout';

export function AvailabilityTab(workspace: Workspace) {
  const { product, model, context, sections, openSheet } = workspace;
  const { isMobile } = useResponsive();
  // Decides the button alone. The rows below need both the outlet's listing and the catalog's own
  // flag, so an outlet that lists a paused product still reads Inactive.
  const isActive = product.is_active === 1;
  const toggle = {
    label: isActive ? 'Deactivate' : 'Activate',
    variant: 'soft',
    onPress: () => openSheet('status'),
  } as const;
  return (
    <Columns>
      <ProductTabSection title="Status" cta={sections.showStatusToggle ? toggle : undefined}>
        {model.listings.map(({ store_id, store_name, listed }) => (
          <Fact key={store_id} label={store_name} value={listed && model.product.is_active ? 'Active' : 'Inactive'} />
        ))}
      </ProductTabSection>
      <ProductTabSection title="Where each unit sells">
        <ProductOverviewPanel
          context={context}
          productId={product.id}
          version={overviewVersionOf(workspace)}
          compact={isMobile}
        />
      </ProductTabSection>
    </Columns>
  );
}
