/*
 * Shows the catalog select and the form for a new catalog. Selection, typed name, progress and
 * errors live in the target passed in, and the controls call back into it. The form opens on
 * request, or by itself when fetching ended with no catalogs and nothing to retry.
 */
import { StyleSheet, View } from 'react-native';
import { Banner } from '@/components/kit';
import { useResponsive } from '@/theme/responsive';
import { WorkbenchButton, WorkbenchField } from '../kit';
import { BulkCatalogSelect } from './BulkCatalogSelect';
import type { TargetCatalog } from './use-target-catalog';

/** Chooses the catalog, or makes a new one on the spot. */
export function CatalogPicker({ target }: { target: TargetCatalog }) {
  const { isMobile } = useResponsive();
  const { catalogs, showCreate, createName, creating, fetching } = target;
  // Unread catalogs are no reason to make another one.
  const isOpen = showCreate || (!fetching && !catalogs.length && !target.retry);
  // Without catalogs the select and the toggle are both gone, and the form stands alone, as there
  // is nothing to go back to. While a catalog is being created both are disabled, so the selection
  // is not changed from here under the running request. On a phone the toggle shrinks to '+',
  // which is why it carries a spoken label.
  return (
    <View style={styles.stack}>
      <View style={styles.line}>
        {catalogs.length ? (
          <View style={styles.select}>
            <BulkCatalogSelect
              catalogs={catalogs}
              catalogId={target.selectedId}
              productCounts={target.productCounts}
              disabled={creating}
              onSelect={target.select}
            />
          </View>
        ) : null}
        {catalogs.length ? (
          <WorkbenchButton
            variant="ghost"
            title={showCreate ? 'Cancel' : isMobile ? '+' : 'New catalog'}
            accessibilityLabel={showCreate ? 'Cancel new catalog' : 'New catalog'}
            disabled={creating}
            onPress={() => target.setShowCreate(!showCreate)}
          />
        ) : null}
      </View>
      {isOpen ? (
        <View style={styles.create}>
          <WorkbenchField
            label="New catalog name"
            value={createName}
            onChange={target.setCreateName}
            onSubmit={() => void target.create()}
          />
          <WorkbenchButton
            title="Create"
            loading={creating}
            disabled={!createName.trim()}
            onPress={() => void target.create()}
          />
        </View>
      ) : null}
      {target.error ? <Banner tone="danger">{target.error}</Banner> : null}
      {target.retry ? <WorkbenchButton variant="outline" title="Try again" onPress={target.retry} /> : null}
    </View>
  );
}

/**
 * A minWidth of 0 lets the select shrink below a long catalog name, so the toggle beside it keeps
 * its place in the row.
 */
const styles = StyleSheet.create({
  stack: { gap: 8 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  select: { flexShrink: 1, minWidth: 0 },
  create: { flexDirection: 'row', alignItems: 'flex-end', gap: 8, maxWidth: 480 },
});
