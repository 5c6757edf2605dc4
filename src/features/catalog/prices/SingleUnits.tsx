/*
 * Lists the loaded units with two cells each, one for the selling price and one for the buying
 * cost, and leads on to the review. The cells hold nothing themselves: a letter goes to the
 * session by the unit's key, the store changes, and the row is drawn again from there. SingleUnits
 * picks the text for each cell and has it judged against the saved figure; SingleUnitRow lays the
 * result out as a card or as columns. The foot counts what has changed and blocks the review while
 * a cell is invalid.
 */
import { View } from 'react-native';
import { useStore } from 'zustand';
import { LongList, RowText } from '@/components/kit/LongList';
import { Hint, Label } from '@/components/kit/Words';
import { formatCents, type MoneyCellState } from '@/lib/pricing/session/money-cells';
import { moneyCell, type PriceRow } from '@/lib/pricing/session/saving';
import { formatCount } from '@/lib/text/count';
import { useThemeColor } from '@/theme/theme-store';
import {
  ColumnName,
  Foot,
  MoneyCell,
  outletsKeepOwn,
  TypedColumnName,
  unitRow,
  useHasColumns,
  usePriceSign,
  usePriceText,
} from './parts';
import { countCells, type PriceSession } from './price-session';

/** A price and a buying cost for each unit. */
export function SingleUnits({ session }: { session: PriceSession }) {
  // The whole state, because rows, typed texts, prices and the counts all feed this view. The
  // session's methods are handed on without the session, so they have to work when called without
  // it as their receiver.
  const state = useStore(session.state);
  const isDesktop = useHasColumns();
  // Invalid cells come first, both in the title and in blocking the review. A review is also
  // possible with nothing counted as changed, as long as state.prices holds a price.
  const { changed, invalid } = countCells('catalog', state);
  return (
    <>
      <LongList
        rows={state.rows}
        keyOf={({ key }) => key}
        heading={isDesktop ? <Heading /> : undefined}
        renderRow={(row) => {
          // The cell shows the typed text if there is any, else the price held in the session,
          // else the current one. With no text, a held 4950 and a current 4500 it shows 4950,
          // formatted.
          const typed = state.prices.get(row.key);
          // ?? keeps an empty typed text empty. The raw text goes before the formatted price, so
          // that half-typed figures aren't rewritten under the cursor.
          const sellText = state.priceTexts.get(row.key) ?? formatCents(typed ?? row.current_cents);
          // Starts from the unit's own cost alone. A cost known merely from cost_cents is offered
          // as the placeholder, so that it isn't taken for something typed.
          const costText = state.costTexts.get(row.key) ?? formatCents(row.own_cost_cents);
          return (
            <SingleUnitRow
              row={row}
              isDesktop={isDesktop}
              sellText={sellText}
              costText={costText}
              sellState={moneyCell(sellText, row.current_cents).state}
              costState={moneyCell(costText, row.own_cost_cents).state}
              costPlaceholder={(row.own_cost_cents == null && formatCents(row.cost_cents)) || 'leave'}
              onChangeSell={session.typePrice}
              onChangeCost={session.typeCost}
            />
          );
        }}
      />
      <Foot
        title={
          invalid > 0
            ? `${formatCount(invalid)} to mend`
            : changed > 0
              ? `${formatCount(changed)} changed`
              : 'Type new prices'
        }
        back={{ title: 'Back', onPress: session.back }}
        next={{
          title: 'Review',
          disabled: invalid > 0 || (changed === 0 && state.prices.size === 0),
          onPress: session.review,
        }}
      />
    </>
  );
}

interface SingleUnitRowProps {
  row: PriceRow;
  isDesktop: boolean;
  sellText: string;
  costText: string;
  /**
   * Worked out by the parent from the shown text and the saved figure, for each cell by itself: a
   * wrong cost doesn't mark the selling price.
   */
  sellState: MoneyCellState;
  costState: MoneyCellState;
  /**
   * The formatted cost_cents if the unit has no cost of its own, otherwise “leave”, which also
   * stands in when there is no such cost to format.
   */
  costPlaceholder: string;
  onChangeSell(key: string, text: string): void;
  onChangeCost(key: string, text: string): void;
}

/**
 * Turns the state of a cell into the look that MoneyCell knows. A state without an entry wouldn't
 * compile where the row looks it up.
 */
const LOOKS = { unchanged: 'plain', dirty: 'changed', invalid: 'wrong' } as const;

/**
 * Both cells are built once and placed by either layout, so labels and callbacks can't differ
 * between card and columns.
 */
function SingleUnitRow(props: SingleUnitRowProps) {
  const { row, isDesktop, sellText, costText, sellState, costState, costPlaceholder } = props;
  const [sign, priceText] = [usePriceSign(), usePriceText()];
  const colors = useThemeColor();
  const name = `${row.name} ${row.unit_label}`;
  const sell = (
    <MoneyCell
      label={`${name} sell price`}
      value={sellText}
      placeholder="leave"
      look={LOOKS[sellState]}
      onChange={(text) => props.onChangeSell(row.key, text)}
    />
  );
  const cost = (
    <MoneyCell
      label={`${name} buy cost`}
      value={costText}
      placeholder={costPlaceholder}
      look={LOOKS[costState]}
      onChange={(text) => props.onChangeCost(row.key, text)}
    />
  );
  // Tells that some outlets have prices of their own, with their number; at zero nothing is shown.
  const kept = row.outlet_override_count > 0 ? <Hint>{outletsKeepOwn(row.outlet_override_count)}</Hint> : null;
  const unit = `${row.unit_label}${row.is_default_sell ? ' · default' : ''}`;
  if (!isDesktop) {
    // One sentence serves both cells of the card. The columns have no such line and show a wrong
    // cell by its look alone.
    const isWrong = sellState === 'invalid' || costState === 'invalid';
    return (
      <View style={unitRow.card}>
        <View style={unitRow.line}>
          <View style={unitRow.grow}>
            <Label numberOfLines={2}>{row.name}</Label>
            <Hint>{[unit, row.sku].filter(Boolean).join(' · ')}</Hint>
            {kept}
          </View>
          <RowText weight="semiBold">{priceText(row.current_cents)}</RowText>
        </View>
        <View style={unitRow.line}>
          <View style={unitRow.grow}>
            <Hint>{`Buy cost (${sign})`}</Hint>
            {cost}
          </View>
          <View style={unitRow.grow}>
            <Hint>{`Sell price (${sign})`}</Hint>
            {sell}
          </View>
        </View>
        {isWrong ? <Hint style={{ color: colors.danger }}>Enter a valid price (0 or greater).</Hint> : null}
      </View>
    );
  }
  // “No SKU” appears only beside a barcode: the line is drawn if at least one of the two exists,
  // so a unit with neither has just its name.
  const codes = [row.sku || 'No SKU', row.barcode].filter(Boolean).join(' · ');
  return (
    <View style={unitRow.row}>
      <View style={unitRow.name}>
        <Label numberOfLines={1}>{row.name}</Label>
        {row.sku || row.barcode ? <Hint numberOfLines={1}>{codes}</Hint> : null}
      </View>
      <View style={unitRow.unit}>
        <RowText>{unit}</RowText>
        {kept}
      </View>
      <RowText style={unitRow.figure}>{priceText(row.current_cents)}</RowText>
      <View style={unitRow.cell}>{cost}</View>
      <View style={unitRow.cell}>{sell}</View>
    </View>
  );
}

/**
 * Has to name the columns in the order in which the wide row draws them, with the cost before the
 * selling price.
 */
function Heading() {
  return (
    <View style={[unitRow.row, unitRow.heading]}>
      <ColumnName label="Product" style={unitRow.name} />
      <ColumnName label="Unit" style={unitRow.unit} />
      <ColumnName label="Now" style={unitRow.figure} />
      <TypedColumnName label="Buy cost" />
      <TypedColumnName label="Sell price" />
    </View>
  );
}
