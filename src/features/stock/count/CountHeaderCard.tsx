import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { DocumentPrintButton } from '@/components/documents/DocumentPrintButton';
import {
  buildBlankCountSheetHtml,
  buildCountSheetRows,
  countSheetTitle,
  DEFAULT_COUNT_SHEET_OPTIONS,
  productsOnCountSheet,
} from '@/lib/stock/count/sheet';
import { buildCountVarianceDoc, countVarianceTitle } from '@/lib/stock/count/variance';
import { buildCountVarianceHtml } from '@/lib/stock/count/variance-page';
import { Field, placeOptions, SelectDropdown, useStockloom, useStockloomStyles } from '../workspace';
import { countSheetMenuItems } from './count-look';
import { useCostText } from './use-cost-text';
import type { CountDraft } from './use-count-draft';

interface CountPartProps {
  draft: CountDraft;
  storeName: string;
}

/** Where and by whom. Whoever is signed in posts. */
export function CountHeaderCard({ draft }: { draft: CountDraft }) {
  const shared = useStockloomStyles();
  return (
    <View style={[shared.card, styles.fields]}>
      <View style={styles.place}>
        <SelectDropdown
          infieldLabel="Count on"
          accessibilityLabel="Count on"
          value={draft.place?.id}
          options={placeOptions(draft.places)}
          onChange={draft.setPlaceId}
        />
      </View>
      <View style={styles.person}>
        <SelectDropdown
          infieldLabel="Counted by"
          accessibilityLabel="Counted by"
          value={draft.countedById}
          options={draft.people.map(({ id, name }) => ({ id, label: name }))}
          onChange={draft.setCounterId}
        />
      </View>
      <Field label="Posted by" style={styles.poster}>
        <View style={styles.level}>
          <Text style={shared.meta}>{draft.header.postedBy}</Text>
        </View>
      </Field>
    </View>
  );
}

export function PrintCountSheet({ draft, storeName }: CountPartProps) {
  const { products, balances, actorName } = useStockloom();
  const [options, setOptions] = useState(DEFAULT_COUNT_SHEET_OPTIONS);
  const { placeName } = draft.header;
  const listedIds = new Set(draft.lines.map((line) => line.productId));
  const source = { products, balances, placeId: draft.place?.id ?? '', options, listedIds };
  const page = { storeName, placeName, placeCode: draft.place?.code, options, printedBy: actorName };
  const job = {
    title: countSheetTitle(placeName),
    noun: 'Count sheet',
    rowCount: productsOnCountSheet(source).length,
    buildA4: () => buildBlankCountSheetHtml({ ...page, rows: buildCountSheetRows(source) }),
  };
  return (
    <DocumentPrintButton
      kind="count_sheet"
      label="Count sheet"
      job={job}
      disabled={!draft.place}
      extraItems={countSheetMenuItems(options, setOptions)}
    />
  );
}

export function PrintDraftVariance({ draft, storeName }: CountPartProps) {
  const { productsById: products } = useStockloom();
  const costText = useCostText();
  const header = () => ({ ...draft.header, storeName, status: 'draft' as const, at: new Date() });
  const job = {
    title: countVarianceTitle(header()),
    noun: 'Count variance report',
    rowCount: draft.rows.length,
    buildA4: () =>
      buildCountVarianceHtml(buildCountVarianceDoc({ ...header(), lines: draft.rows, products }), costText),
  };
  return (
    <DocumentPrintButton kind="count_variance" label="Draft variance" job={job} disabled={draft.rows.length === 0} />
  );
}

const styles = StyleSheet.create({
  fields: { flexDirection: 'row', flexWrap: 'wrap' },
  place: { flexGrow: 1, flexBasis: 240 },
  person: { flexGrow: 1, flexBasis: 168 },
  poster: { flexGrow: 1, flexBasis: 96 },
  level: { minHeight: 44, justifyContent: 'center' },
});
