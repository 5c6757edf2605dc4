/*
 * Shows one group of products with a pair of switches for each unit name, one for selling in it
 * and one for allowing fractions, and below them a part that opens to change single products. The
 * card holds no choices itself: it reads them from the state through groupUnitChoice and sends
 * edits up through onChange. The group switches and the product rows share that same state and
 * callback, so both work on one set of answers. Its only own state is whether the product part is
 * open.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Card } from '@/components/kit';
import { Toggle } from '@/components/kit/Toggle';
import { Hint, Label } from '@/components/kit/Words';
import {
  groupUnitChoice,
  setGroupUnitChoice,
  type UnitReviewGroup,
  type UnitReviewState,
} from '@/lib/intake/unit-review';
import { formatCount } from '@/lib/text/count';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useWorkbenchStyles, WorkbenchButton } from '../kit';
import { RowChoices, type TypeOf } from '../questions/RowChoices';

/**
 * Caps how many product rows are drawn once the card is open. A group of 27 shows 20 and a line
 * telling of the 7 others, which still follow the group's switches.
 */
const MOST_ROWS = 20;

interface UnitReviewCardProps {
  group: UnitReviewGroup;
  state: UnitReviewState | undefined;
  typeOf: TypeOf;
  allowFractions?: boolean;
  /**
   * Takes a function of the state and not a finished state, so that an edit builds on whatever
   * state the owner passes in, not on the one this render saw.
   */
  onChange: (change: (state: UnitReviewState | undefined) => UnitReviewState) => void;
}

/** Which units the products of one kind of pack are sold in, and which can be split. */
export function UnitReviewCard({ group, state, typeOf, allowFractions, onChange }: UnitReviewCardProps) {
  const styles = useWorkbenchStyles();
  const [isOpen, setIsOpen] = useState(false);
  const { key, label, rows, unitNames } = group;
  // Counts products with an entry of their own in the state, over the whole group and not just the
  // rows drawn. It shows on the button even while the part is closed; zero, or no state yet,
  // leaves it out.
  const changed = rows.filter(({ id }) => state?.rows[id]).length;
  return (
    <Card style={own.card}>
      <View>
        <Label>{`${formatCount(rows.length)} · ${label}`}</Label>
        <Hint>Units sold in this group</Hint>
      </View>
      {unitNames.map((name) => {
        const { sell, fractional } = groupUnitChoice(state, key, name, typeOf, allowFractions);
        return (
          <View key={name} style={own.unit}>
            <Text numberOfLines={1} style={[styles.body, styles.flex]}>
              {name}
            </Text>
            <Hint>Sell</Hint>
            <Toggle
              accessibilityLabel={`Sell ${name} for ${label}`}
              value={sell}
              onChange={(next) => onChange((now) => setGroupUnitChoice(now, key, rows, name, { sell: next }))}
            />
            <Hint>Fractions</Hint>
            <Toggle
              accessibilityLabel={`Allow fractions of ${name} for ${label}`}
              value={fractional}
              onChange={(next) => onChange((now) => setGroupUnitChoice(now, key, rows, name, { fractional: next }))}
            />
          </View>
        );
      })}
      <View accessibilityState={{ expanded: isOpen }} style={own.more}>
        <WorkbenchButton
          variant="ghost"
          title={`${isOpen ? 'Hide' : 'Change for one product'}${changed ? ` · ${changed} changed` : ''}`}
          onPress={() => setIsOpen(!isOpen)}
        />
      </View>
      {isOpen
        ? rows
            .slice(0, MOST_ROWS)
            .map((row) => (
              <RowChoices
                key={row.id}
                row={row}
                state={state}
                typeOf={typeOf}
                allowFractions={allowFractions}
                onChange={onChange}
              />
            ))
        : null}
      {isOpen && rows.length > MOST_ROWS ? (
        <Hint>
          {`${formatCount(rows.length - MOST_ROWS)} more products follow the group choice. Open them in the editor to change one.`}
        </Hint>
      ) : null}
    </Card>
  );
}

const own = StyleSheet.create({
  card: { gap: 8 },
  unit: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: TOUCH_TARGET },
  more: { alignItems: 'flex-start' },
});
