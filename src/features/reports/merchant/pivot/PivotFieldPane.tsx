/*
 * Lets the user arrange the pivot in three zones for rows, columns and values, with a list of all
 * fields below them. A drag ends in drop and a tap in assignDim or toggleMeasure; each asks a
 * helper for the new arrangement and hands the outcome to take. That either tells why it was
 * refused or passes a full arrangement to onChange. The pane itself keeps only the axis for taps
 * and what is being dragged over what, while the arrangement belongs to the parent.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { showWarningToast } from '@/components/overlays/toast';
import {
  assignPivotDim,
  dropPivotField,
  type PivotDragPayload,
  type PivotFieldRejection,
  type PivotZone,
  togglePivotMeasure,
} from '@/lib/reports/merchant/pivot/arrangement';
import {
  PIVOT_DIMS,
  PIVOT_MEASURES,
  type PivotFieldArrangement,
  pivotDimLabel,
  pivotMeasureLabel,
} from '@/lib/reports/merchant/pivot/fields';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { PivotDragSurface } from './PivotDragSurface';
import { Zone, ZoneChip } from './zones';

interface PivotFieldPaneProps {
  fields: PivotFieldArrangement;
  onChange(fields: PivotFieldArrangement): void;
}

const tellRefusal = ({ error, message }: PivotFieldRejection) => showWarningToast(`${error}. ${message}.`);

/**
 * With nothing dragged the kinds differ, so a.id is never read from null. Where the field came
 * from isn't compared: dragging one from the list also fades its chip in a zone.
 */
const isSame = (a: PivotDragPayload | null, b: PivotDragPayload) => a?.kind === b.kind && a.id === b.id;

type Hover = { zone: PivotZone; index?: number } | null;

/** What the pivot is split by and which figures it has. Each field is dragged, or placed by taps. */
export function PivotFieldPane({ fields, onChange }: PivotFieldPaneProps) {
  const colors = useThemeColor();
  // A tap on a field not yet in use puts it here. Focusing the Rows or Columns zone changes it.
  const [axis, setAxis] = useState<'row' | 'col'>('row');
  // This and over serve the looks during a drag; the drop itself brings its own payload.
  const [dragged, setDragged] = useState<PivotDragPayload | null>(null);
  const [over, setOver] = useState<Hover>(null);
  const { rowDims, colDims, measures } = fields;
  const { can } = useMerchantRights();

  // The helpers return only the lists they deal with, and the others are filled in from the
  // present fields, so onChange gets a complete arrangement.
  const take = (next: Partial<PivotFieldArrangement> & { ok: boolean; rejected?: PivotFieldRejection }) => {
    // A refused change leaves the arrangement as it was.
    if (next.rejected) return tellRefusal(next.rejected);
    onChange({
      rowDims: next.rowDims ?? rowDims,
      colDims: next.colDims ?? colDims,
      measures: next.measures ?? measures,
    });
  };
  // The marks are cleared at once and not left to dragend, which may not come if the dragged chip
  // has been taken off the page by the change. Without an index the field was dropped on the zone
  // and not on a chip.
  const drop = (payload: PivotDragPayload, zone: PivotZone, index?: number) => {
    setDragged(null);
    setOver(null);
    take(dropPivotField({ ...fields, payload, zone, index }));
  };
  // Naming the axis a field is already on takes it off again. Both the chip's remove button and a
  // tap on a ticked field rely on this.
  const assignDim = (target: 'row' | 'col', id: string) => take(assignPivotDim({ rowDims, colDims, axis: target, id }));
  // The helper calls the new list next, while take looks for it under measures.
  const toggleMeasure = (id: string) => {
    const { next, ...outcome } = togglePivotMeasure({ current: measures, id });
    take({ ...outcome, measures: next });
  };
  // Shared by chips and list entries, which differ only in the origin named in the payload. The
  // end of a drag clears the marks even when nothing was dropped.
  const dragOf = (payload: PivotDragPayload) => ({
    payload,
    dragging: isSame(dragged, payload),
    onDragStart: () => setDragged(payload),
    onDragEnd: () => {
      setDragged(null);
      setOver(null);
    },
  });

  const chipsOf = (zone: PivotZone, ids: readonly string[], labelOf: (id: string) => string) =>
    ids.map((id, index) => {
      // Only the values zone holds measures; the other two hold dimensions.
      const payload: PivotDragPayload =
        zone === 'values' ? { kind: 'measure', id, from: zone } : { kind: 'dim', id, from: zone };
      // The moves go through drop like a drag, with the index of the chip to insert before,
      // counted while the moved one is still in the list. In a, b, c moving c left gives 1, before
      // b, and moving a right gives 0 + 2 = 2, before c; 0 + 1 would be before b, where it already
      // is. The ends have no handler for the side where there is no room.
      return (
        <ZoneChip
          key={id}
          label={labelOf(id)}
          {...dragOf(payload)}
          dropZone={zone}
          dropIndex={index}
          onDropField={drop}
          onHover={(isOver) => setOver(isOver ? { zone, index } : { zone })}
          insertBefore={Boolean(dragged) && over?.zone === zone && over.index === index}
          onRemove={() => (zone === 'values' ? toggleMeasure(id) : assignDim(zone, id))}
          onMoveLeft={index > 0 ? () => drop(payload, zone, index - 1) : undefined}
          onMoveRight={index < ids.length - 1 ? () => drop(payload, zone, index + 2) : undefined}
        />
      );
    });
  // The zone lights up only while a field of this pane is being dragged, so a leftover hover alone
  // shows nothing.
  const zoneOf = (zone: PivotZone) => ({
    colors,
    dropZone: zone,
    onDropField: drop,
    highlighted: Boolean(dragged) && over?.zone === zone,
    onHover: (isOver: boolean) => setOver(isOver ? { zone } : null),
  });
  return (
    <View style={styles.pane}>
      <Zone {...zoneOf('row')} title="Rows" hint={axis === 'row' ? 'Taps go here' : ''} onFocus={() => setAxis('row')}>
        {chipsOf('row', rowDims, pivotDimLabel)}
      </Zone>
      <Zone
        {...zoneOf('col')}
        title="Columns"
        hint={axis === 'col' ? 'Taps go here' : colDims.length ? '' : 'Tap, then choose a field'}
        onFocus={() => setAxis('col')}
      >
        {chipsOf('col', colDims, pivotDimLabel)}
      </Zone>
      <Zone {...zoneOf('values')} title="Values" hint="">
        {chipsOf('values', measures, pivotMeasureLabel)}
      </Zone>
      <View>
        <ListHead title="Split by" />
        {Object.entries(PIVOT_DIMS).map(([id, label]) => {
          // A ticked field is assigned to the axis it is on, which removes it, and only an
          // unticked one goes to the axis for taps. With a field in Columns and taps going to
          // Rows, a tap thus takes it out and doesn't move it over.
          const isInRows = rowDims.includes(id);
          const isTicked = isInRows || colDims.includes(id);
          // Splitting by seller needs the right to see staff. If it is already in the arrangement
          // it stays listed without that right, so that it can be unticked.
          if (id === 'seller' && !isTicked && !can('reports', 'view_staff')) return null;
          return (
            <PivotDragSurface key={id} {...dragOf({ kind: 'dim', id, from: 'catalog' })}>
              <FieldItem
                {...{ label, isTicked }}
                hint="Drag to Rows or Columns"
                onPress={() => assignDim(isTicked ? (isInRows ? 'row' : 'col') : axis, id)}
              />
            </PivotDragSurface>
          );
        })}
        <ListHead title="Figures" />
        {Object.entries(PIVOT_MEASURES).map(([id, label]) => (
          <PivotDragSurface key={id} {...dragOf({ kind: 'measure', id, from: 'catalog' })}>
            <FieldItem
              {...{ label }}
              isTicked={measures.includes(id)}
              hint="Drag to Values"
              onPress={() => toggleMeasure(id)}
            />
          </PivotDragSurface>
        ))}
      </View>
    </View>
  );
}

function ListHead({ title }: { title: string }) {
  const colors = useThemeColor();
  return (
    <AppText variant="sm" weight="bold" style={[styles.listHead, { color: colors.neutral }]}>
      {title}
    </AppText>
  );
}

interface FieldItemProps {
  label: string;
  isTicked: boolean;
  /**
   * Passed on as the accessibility hint only, so it is read out but not drawn.
   */
  hint: string;
  onPress(): void;
}

/**
 * The whole row is the checkbox. It keeps no tick of its own: the press changes the arrangement,
 * and the new tick comes back as a prop.
 */
function FieldItem({ label, isTicked, hint, onPress }: FieldItemProps) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="checkbox"
      accessibilityLabel={label}
      accessibilityHint={hint}
      accessibilityState={{ checked: isTicked }}
      onPress={onPress}
      style={({ pressed, hovered }) => [styles.item, (pressed || hovered) && rowHighlight(colors)]}
    >
      <Icon
        name={isTicked ? 'checkbox' : 'square-outline'}
        size={20}
        color={isTicked ? colors.primary : colors.neutral}
      />
      <AppText variant="sm" style={{ color: colors.neutralStrong }}>
        {label}
      </AppText>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  pane: { gap: 10 },
  listHead: { paddingTop: 10, paddingBottom: 2 },
  item: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: TOUCH_TARGET, paddingHorizontal: 6 },
});
