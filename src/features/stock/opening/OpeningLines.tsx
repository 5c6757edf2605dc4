/*
 * Edits the opening stock of one product as a list of draft lines, one for each place. The parent
 * owns the lines: every edit, addition or removal builds a new array and hands it up through
 * onChange. Which places may still be picked comes from the stock records together with the lines
 * already drafted, so a line's choices change when another line takes a place.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Text } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { newId } from '@/lib/ids';
import {
  baseUnitsLabel,
  eligibleOpeningPlaces,
  emptyOpeningLine,
  type OpeningDraftLine,
  openedOpeningPlaces,
  qtyAt,
  type StockloomPlace,
  type StockloomProduct,
  unusedOpeningPlaces,
} from '@/lib/stock/workspace';
import { useThemeColor } from '@/theme/theme-store';
import { SearchableSelect, useStockloomStyles, useStockWithRecords } from '../workspace';
import { PackFields } from '../workspace/entry/PackFields';
import { TypedTotal } from '../workspace/entry/TypedTotal';
import { ALL_OPENED_NOTE, openingAlreadyOnHandLabel, openingPlaceLabel } from './opening-labels';

/**
 * The lines are read-only here; the parent has to store the array given to onChange and pass it
 * back, or the edit won't show.
 */
interface OpeningLinesProps {
  product: StockloomProduct;
  lines: readonly OpeningDraftLine[];
  onChange: (lines: OpeningDraftLine[]) => void;
}

/** What stands under the expanded product: a line for each place that it starts at. */
export function OpeningLines({ product, lines, onChange }: OpeningLinesProps) {
  const shared = useStockloomStyles();
  const { openingPlaces, balances, records } = useStockWithRecords();
  // Eligible places feed the choices of the lines, while places already opened are only reported,
  // with the quantity on hand there.
  const eligible = eligibleOpeningPlaces(product.id, openingPlaces, balances, records);
  const onHand = openedOpeningPlaces(product.id, openingPlaces, balances, records).map(
    (place) => `${place.name} ${baseUnitsLabel(product, qtyAt(balances, product.id, place.id))}`,
  );
  // The fresh id matters beyond React: edits and removals find their line by key, so two lines
  // sharing one would be changed or removed together.
  const addPlace = () => onChange([...lines, emptyOpeningLine(product, eligible, lines, `line-${newId()}`)]);
  // A line passes its own place when asking for unused ones, so its current pick stays among the
  // options. With Floor, A and B eligible and lines at Floor and A, the first line can choose
  // Floor or B, and "Add place" remains because B is free. Once B has a line too, the button gives
  // way to the note. With a single line, onRemove is undefined, so the product keeps at least one
  // line.
  return (
    <View style={styles.lines}>
      {onHand.length > 0 ? (
        <Text style={shared.meta}>{eligible.length > 0 ? openingAlreadyOnHandLabel(onHand) : ALL_OPENED_NOTE}</Text>
      ) : null}
      {lines.map((line) => (
        <OpeningLineBlock
          key={line.key}
          product={product}
          line={line}
          placeChoices={unusedOpeningPlaces(eligible, lines, line.placeId)}
          onChange={(changed) => onChange(lines.map((other) => (other.key === line.key ? changed : other)))}
          onRemove={lines.length > 1 ? () => onChange(lines.filter(({ key }) => key !== line.key)) : undefined}
        />
      ))}
      {unusedOpeningPlaces(eligible, lines).length > 0 ? (
        <Button
          title="Add place"
          accessibilityLabel="Add another place"
          variant="outline"
          size="sm"
          onPress={addPlace}
        />
      ) : eligible.length > 0 ? (
        <Text style={shared.meta}>Every remaining place has a row.</Text>
      ) : null}
    </View>
  );
}

interface OpeningLineBlockProps {
  product: StockloomProduct;
  line: OpeningDraftLine;
  placeChoices: readonly StockloomPlace[];
  onChange: (line: OpeningDraftLine) => void;
  /**
   * Left out for the only line, which then shows no remove button.
   */
  onRemove?: () => void;
}

/**
 * Holds no state: a change goes up as a copy of the line with one field replaced. The copy keeps
 * the key, by which the parent puts it back in the right position.
 */
function OpeningLineBlock({ product, line, placeChoices, onChange, onRemove }: OpeningLineBlockProps) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  // Choosing another place keeps the quantities already typed. The hint turns a null scopeTag into
  // undefined, so places without a tag pass no hint.
  return (
    <View style={[shared.card, styles.block, { backgroundColor: colors.backgroundSoft }]}>
      <View style={styles.place}>
        <SearchableSelect
          infieldLabel="Where?"
          placeholder="Select Floor or warehouse"
          searchPlaceholder="Search Floor or warehouse"
          accessibilityLabel={`${product.name} opening stock place`}
          value={line.placeId}
          options={placeChoices.map((place) => ({
            id: place.id,
            label: openingPlaceLabel(place),
            hint: place.scopeTag ?? undefined,
          }))}
          onChange={(placeId) => onChange({ ...line, placeId })}
        />
      </View>
      <View style={styles.packs}>
        <PackFields
          product={product}
          qtyByUom={line.qtyByUom}
          onChange={(qtyByUom) => onChange({ ...line, qtyByUom })}
          accessibilityPrefix="Opening"
        />
      </View>
      <View style={styles.total}>
        <TypedTotal product={product} qtyByUom={line.qtyByUom} />
        {onRemove ? (
          <Button
            variant="ghost"
            size="sm"
            accessibilityLabel="Remove opening row"
            icon={<Icon name="close" size={20} color={colors.neutral} />}
            onPress={onRemove}
          />
        ) : null}
      </View>
    </View>
  );
}

/**
 * Place and packs share a row when the block has at least 480 inside its padding (200 + 8 + 272);
 * below that the packs wrap under the place. The total has the full width, so it takes a row of
 * its own.
 */
const styles = StyleSheet.create({
  lines: { gap: 12, paddingHorizontal: 16, paddingTop: 8, paddingBottom: 16 },
  block: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'flex-end', gap: 8, padding: 12 },
  place: { flexGrow: 1, flexBasis: 200 },
  packs: { flexGrow: 1, flexShrink: 1, flexBasis: 272 },
  total: { width: '100%', flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
});
