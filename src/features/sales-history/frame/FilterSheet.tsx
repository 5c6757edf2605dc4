/*
 * Lets the person choose which sales the report shows. Choices gather in a draft that starts from
 * the report's current filters; "Apply" hands it over whole and closes, and closing in any other
 * way drops it. The view decides which groups appear: origins, statuses and its own facets. In the
 * folding groups an empty choice means no restriction, which is shown as "All".
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { FilterChip, FilterGroup, FiltersSheet, StatusBadge } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { SALE_ORIGIN_ICONS } from '@/components/sales/SaleOriginBadge';
import { FACETS, type FilterOption, facetOptions, toggled } from '@/lib/orders/report/filters';
import { ORDER_REPORT_STATUS_OPTIONS } from '@/lib/orders/report/row';
import {
  SALE_ORIGIN_FILTER_ACCESSIBILITY_LABEL,
  SALE_ORIGIN_FILTER_GROUP_LABEL,
  SALE_ORIGIN_FILTERS,
  saleOriginFilterLabel,
} from '@/lib/sales/sale-origin';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Words } from '../list/Words';
import { defaultFiltersOf, type OrderReport } from './use-order-report';

/** Works on a draft: the list changes with "Apply". */
export function FilterSheet({ report, onClose }: { report: OrderReport; onClose: () => void }) {
  const { view, loaded } = report;
  // Read once, when the sheet opens: a later change to the report's filters does not reach a draft
  // in progress.
  const [draft, setDraft] = useState(report.filters);
  // Filtering the full option list keeps its order, whatever order the view names its keys in. A
  // view without statuses gets no "Status" group.
  const statuses = ORDER_REPORT_STATUS_OPTIONS.filter(({ key }) => view.statusKeys.includes(key));
  const apply = () => {
    report.setFilters(draft);
    onClose();
  };
  // Reset only puts the view's defaults into the draft; the list stays as it is until "Apply". The
  // facet options are built from the applied filters, not the draft, so ticking a box does not
  // reshuffle the list it is in.
  return (
    <FiltersSheet onReset={() => setDraft(defaultFiltersOf(view))} onApply={apply} onClose={onClose}>
      {view.hasOrigins ? (
        <FilterGroup title={SALE_ORIGIN_FILTER_GROUP_LABEL} label={SALE_ORIGIN_FILTER_ACCESSIBILITY_LABEL}>
          {SALE_ORIGIN_FILTERS.map((origin) => (
            <FilterChip
              key={origin}
              label={saleOriginFilterLabel(origin)}
              iconName={origin === 'all' ? undefined : SALE_ORIGIN_ICONS[origin]}
              selected={draft.origin === origin}
              onPress={() => setDraft({ ...draft, origin })}
            />
          ))}
        </FilterGroup>
      ) : null}
      <View>
        {statuses.length > 0 ? (
          <Accordion
            title="Status"
            options={statuses.map(({ key, label }) => ({ value: key, label }))}
            chosen={draft.statuses}
            onChange={(chosen) => setDraft({ ...draft, statuses: chosen })}
          />
        ) : null}
        {view.facets.map((key) => (
          <Accordion
            key={key}
            title={FACETS[key].title}
            options={facetOptions(loaded, key, report.filters[key])}
            chosen={draft[key] ?? []}
            onChange={(chosen) => setDraft({ ...draft, [key]: chosen })}
          />
        ))}
      </View>
    </FiltersSheet>
  );
}

interface AccordionProps {
  title: string;
  options: readonly FilterOption[];
  chosen: readonly string[];
  onChange(chosen: string[]): void;
}

/**
 * Holds no choice of its own: each tick passes a whole new list to `onChange`. The badge shows the
 * number chosen, so a closed group still tells that it restricts something; with two ticked it
 * reads 2, with none it is absent.
 */
function Accordion({ title, options, chosen, onChange }: AccordionProps) {
  const colors = useThemeColor();
  // Kept per group, so several can be open at once, and all start closed.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <View>
      <Pressable
        role="button"
        accessibilityState={{ expanded: isOpen }}
        onPress={() => setIsOpen(!isOpen)}
        style={styles.row}
      >
        <Words as="title" style={styles.grows}>
          {title}
        </Words>
        {chosen.length > 0 ? <StatusBadge tone="primary" label={`${chosen.length}`} style={styles.level} /> : null}
        <Icon name={isOpen ? 'chevron-down' : 'chevron-forward'} size={18} color={colors.neutral} />
      </Pressable>
      {isOpen ? (
        <>
          <CheckRow label="All" checked={chosen.length === 0} onChange={() => onChange([])} />
          {options.map(({ value, label, count }) => (
            <CheckRow
              key={value}
              label={count === undefined ? label : `${label} (${count})`}
              checked={chosen.includes(value)}
              onChange={() => onChange(toggled(chosen, value))}
            />
          ))}
        </>
      ) : null}
    </View>
  );
}

/**
 * The negative offset draws the focus outline inside the row, where neighbouring rows can't cover
 * it. `minHeight` keeps the row tall enough to tap even with a short title.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: TOUCH_TARGET, outlineOffset: -3 },
  level: { alignSelf: 'center' },
  grows: { flexGrow: 1, flexShrink: 1 },
});
