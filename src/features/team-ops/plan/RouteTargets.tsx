/*
 * Plans the customer visits of one sales rep, either as a weekday default or as an override for a
 * single date. The outer component settles which rep and day are open, reads that route and marks
 * the chips that have unsaved edits. The editor, mounted anew for each route, lays the edits over
 * the read and changes zone, stops, order and times. Edits are kept by the screen under the scope
 * written as JSON, so both components must build that scope alike. Saving and clearing share one
 * path that takes the server's answer and then drops the edit.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useLocalData, useServerData } from '@/components/data';
import type { Edits } from '@/components/data/use-edits';
import { DatePickerField } from '@/components/dates';
import { Button, EmptyState, FilterChip, StatusBadge, TextField } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { Hint, Label } from '@/components/kit/Words';
import { ConfirmModal } from '@/components/overlays/ConfirmModal';
import { showErrorToast, showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { TeamOpsSection } from '@/components/team-ops';
import { FIELD_PLAN_ROUTE_SCOPES, type FieldPlanRouteScope, fieldPlanStopTitle } from '@/lib/field/field-plan';
import {
  isoWeekdayOf,
  maskPlannedTimeInput,
  parsePlannedTimeInput,
  shiftIsoWeekday,
  weekdayLabel,
} from '@/lib/field/goal-inputs';
import { quickSearch } from '@/services/customers/directory';
import {
  dropFieldPlanRoute,
  fetchFieldPlanRoute,
  fieldPlanFailure,
  type PlannedRoute,
  type PlannedStop,
  type RouteScope,
  saveFieldPlanRoute,
} from '@/services/field/plan';
import { listSalesReps, type SalesRep } from '@/services/session/staff/sales-reps';
import { PickSheet } from './PickSheet';

/**
 * ISO weekday numbers, from 1 for Monday to 7 for Sunday.
 */
const WEEKDAYS = [1, 2, 3, 4, 5, 6, 7];

/** A route goes whole, with the one that the person saw: the save lays the difference over the one of now. */
export interface RouteEdit {
  /**
   * `opened` is the route as it stood when the edits began. Zone and planned times are held as
   * typed, and are trimmed and parsed at the save.
   */
  route: { opened: PlannedRoute; zone: string; stops: readonly PlannedStop[] };
}

/** Whose route is open, and for when. */
export interface RouteChoice {
  /**
   * Each field may be missing. RouteTargets then takes the first rep, the week, today's weekday or
   * today's date.
   */
  repId?: string;
  scope?: FieldPlanRouteScope;
  weekday?: number;
  date?: string;
}

interface RouteTargetsProps {
  storeId: string;
  today: string;
  round: number;
  edits: Edits<RouteEdit>;
  chosen: RouteChoice;
  choose(choice: RouteChoice): void;
}

export function RouteTargets({ storeId, today, round, edits, chosen, choose }: RouteTargetsProps) {
  const reps = useLocalData(`reps:${storeId}`, ['store_members', 'users'], () => listSalesReps(storeId));
  // Weekday and date have separate fields, so switching the scope back and forth loses neither.
  const { repId, scope = 'week', weekday = isoWeekdayOf(today), date = today } = chosen;
  // A chosen rep who is no longer in the list gives way to the first one. While the list loads
  // there is no rep at all.
  const rep = reps.data?.find(({ userId }) => userId === repId) ?? reps.data?.[0];
  // A scope carries a weekday or a date, not both; the editor tells the two kinds apart by the
  // date.
  const day = scope === 'week' ? { weekday } : { date };
  const at = rep && { agentUserId: rep.userId, ...day };
  // The refresh count makes a refresh a new read and a new editor. It is not part of the edit's
  // key, so unsaved work outlasts it.
  const key = at && `route:${storeId}:${JSON.stringify(at)}:${round}`;
  const route = useServerData(key ?? null, () => fetchFieldPlanRoute(storeId, at ?? { agentUserId: '' }));
  // The edit keys are scopes written as JSON by the editor, for example
  // {"agentUserId":"r1","weekday":3}. Reading them back tells which chips to mark.
  const unsaved = edits.unsaved.map((edited): RouteScope => JSON.parse(edited));
  // Gives the props to spread on a chip. With an unsaved edit it adds the pencil and says so in
  // the accessibility label, so the mark isn't visual alone.
  const mark = (label: string, isMarked: (edited: RouteScope) => boolean) =>
    unsaved.some(isMarked)
      ? ({ label, iconName: 'create-outline', accessibilityLabel: `${label}, not saved yet` } as const)
      : { label };
  const isOfRep = ({ agentUserId }: RouteScope) => agentUserId === rep?.userId;
  // Needs a loaded, empty list. While the data is undefined the chips are simply absent.
  if (reps.data?.length === 0) return <EmptyState icon="people-outline" title="This outlet has no sales reps yet" />;
  return (
    <View style={styles.column}>
      <View style={styles.chips}>
        {reps.data?.map(({ userId, displayName }) => (
          <FilterChip
            key={userId}
            {...mark(displayName, ({ agentUserId }) => agentUserId === userId)}
            selected={userId === rep?.userId}
            onPress={() => choose({ repId: userId })}
          />
        ))}
      </View>
      <View style={styles.chips}>
        {FIELD_PLAN_ROUTE_SCOPES.map((one) => (
          <FilterChip
            key={one.key}
            {...mark(one.label, (edited) => isOfRep(edited) && Boolean(edited.date) === (one.key === 'date'))}
            selected={one.key === scope}
            onPress={() => choose({ scope: one.key })}
          />
        ))}
      </View>
      {scope === 'week' ? (
        <View style={styles.chips}>
          {WEEKDAYS.map((one) => (
            <FilterChip
              key={one}
              {...mark(weekdayLabel(one), (edited) => isOfRep(edited) && edited.weekday === one)}
              selected={one === weekday}
              onPress={() => choose({ weekday: one })}
            />
          ))}
        </View>
      ) : (
        <View style={styles.date}>
          <DatePickerField label="Date" value={date} onChange={(next) => next && choose({ date: next })} />
        </View>
      )}
      <Loaded from={route} what="the route">
        {(read) => rep && at && <RouteEditor key={key} {...{ storeId, rep, at, read, edits }} />}
      </Loaded>
    </View>
  );
}

/**
 * `Pick` is TypeScript's own utility type here; the interface of that name in PickSheet isn't
 * imported.
 */
interface RouteEditorProps extends Pick<RouteTargetsProps, 'storeId' | 'edits'> {
  rep: SalesRep;
  at: RouteScope;
  read: PlannedRoute;
}

function RouteEditor({ storeId, rep, at, read, edits }: RouteEditorProps) {
  // Holds the last answer with the read it belongs to. A new read is another object, so an old
  // answer no longer counts.
  const [answered, setAnswered] = useState<{ in: PlannedRoute; route: PlannedRoute } | null>(null);
  const latest = answered?.in === read ? answered.route : read;
  // The text depends on the order of the properties, so `at` must be built the same way each time
  // for its edit to be found again.
  const key = JSON.stringify(at);
  // The state without edits. A route without a zone gives an empty string, as the text field needs
  // text.
  const now = { route: { opened: latest, zone: latest.route?.zone_name ?? '', stops: latest.stops } };
  const shown = edits.over(key, now).route;
  const { opened: saved, zone, stops } = shown;
  // Lays the given fields over what this render shows. Two calls in a row would both start from
  // the same `shown`, and the second would undo the first, so fields that change together go in
  // one call.
  const change = (fields: Partial<RouteEdit['route']>) => edits.change(key, now, { route: { ...shown, ...fields } });
  const setStops = (next: readonly PlannedStop[]) => change({ stops: next });
  const [isBusy, setIsBusy] = useState(false);
  const [isPicking, setIsPicking] = useState(false);
  const [asksToClear, setAsksToClear] = useState(false);
  const { date } = at;
  const isDate = Boolean(date);
  // A date scope has no weekday of its own, so it is worked out from the date.
  const weekday = at.weekday ?? isoWeekdayOf(date ?? '');
  // A date is filled from the default of its own weekday, a weekday from the day before it. For
  // Wednesday, 3, a date reads 3 and the weekly default reads 2.
  const source = isDate ? weekday : shiftIsoWeekday(weekday, -1);
  const sourceDay = weekdayLabel(source);
  // Looks at the stored route, not at the edits: an override that is typed but unsaved still shows
  // as the default.
  const hasRoute = Boolean(saved.route);

  // Takes a request already under way, so saving and clearing end alike. The answer is set before
  // the edit is dropped, or the old read would show through. On failure the edit stays.
  async function store(saving: Promise<PlannedRoute>, done: string) {
    setIsBusy(true);
    try {
      const answer = await saving;
      setAnswered({ in: read, route: answer });
      edits.drop(key);
      showSuccessToast(done);
    } catch (error) {
      console.warn('[FieldPlan] Failed to save route', error);
      showErrorToast(fieldPlanFailure(error, 'Could not save the route'));
    }
    setIsBusy(false);
  }

  // One time that can't be parsed stops the whole save before anything is sent. A route without
  // stops can't be saved, as the button is disabled; removing it goes through the clear button.
  const save = () => {
    const timed = stops.map((stop) => ({ ...stop, planned_time: parsePlannedTimeInput(stop.planned_time) }));
    if (timed.some((stop) => stop.planned_time === 'invalid'))
      return showErrorToast('Write each planned time as hours and minutes, such as 09:30.');
    // Brings the stored route into the same shape as the new one, so that the two can be compared.
    // A zone of blanks is sent as null.
    const opened = { zone_name: saved.route?.zone_name ?? null, stops: saved.stops };
    const route = { zone_name: zone.trim() || null, stops: timed };
    return store(
      saveFieldPlanRoute(storeId, at, { opened, route }),
      `Route saved. ${rep.displayName} will see it on their next sync.`,
    );
  };

  // Reads the stored weekday default, not unsaved edits of that day, and puts it into this edit.
  // Nothing is stored until the person saves.
  async function copy() {
    try {
      const from = await fetchFieldPlanRoute(storeId, { agentUserId: rep.userId, weekday: source });
      const count = from.stops.length;
      if (count === 0) return showInfoToast(`No ${sourceDay} default to ${isDate ? 'fill from' : 'copy'}.`);
      // The copied stops replace all the present ones, but a zone already typed is kept. With no
      // stops to copy, the return above leaves the edit as it was.
      change({ stops: from.stops, zone: zone.trim() ? zone : (from.route?.zone_name ?? '') });
      showInfoToast(
        isDate
          ? `Filled ${count} stops from the ${sourceDay} default. Save to override this date.`
          : `Copied ${count} stops from ${sourceDay}. Save to confirm.`,
      );
    } catch (error) {
      console.warn('[FieldPlan] Copy adjacent day failed', error);
      showErrorToast('Could not read that weekday default.');
    }
  }

  // Works on a copy. The inner splice takes the stop out before the outer one puts it in: in A, B,
  // C, moving 2 to 1 takes out C and gives A, C, B.
  const move = (from: number, to: number) => {
    const next = [...stops];
    next.splice(to, 0, ...next.splice(from, 1));
    setStops(next);
  };
  const day = weekdayLabel(weekday);
  return (
    <TeamOpsSection
      title={`${rep.displayName} · ${date ?? day}`}
      description={fieldPlanStopTitle(stops.length)}
      accessory={
        isDate ? (
          <StatusBadge label={hasRoute ? 'Override' : `${day} default`} tone={hasRoute ? 'primary' : 'neutral'} />
        ) : undefined
      }
    >
      <TextField
        label="Zone"
        placeholder="e.g. Makola north"
        value={zone}
        onChangeText={(text) => change({ zone: text })}
      />
      {isDate && !hasRoute && stops.length === 0 ? (
        <Hint>
          On this date {rep.displayName} drives the {day} route. Fill it in to change it for this date only.
        </Hint>
      ) : null}
      {stops.map((stop, index) => {
        // The row's key is the customer id, so a customer can be on a route just once; the picker
        // leaves out those already there.
        const name = stop.customer_name ?? 'Customer';
        return (
          <View key={stop.customer_id} style={styles.stop}>
            <Label style={styles.number}>{index + 1}</Label>
            <Label style={styles.name}>{name}</Label>
            <View style={styles.controls}>
              <TextField
                accessibilityLabel={`Planned time at ${name}`}
                placeholder="09:30"
                keyboardType="number-pad"
                value={stop.planned_time ?? ''}
                onChangeText={(text) =>
                  setStops(stops.with(index, { ...stop, planned_time: maskPlannedTimeInput(text) }))
                }
                containerStyle={styles.time}
              />
              <IconButton
                icon="arrow-up"
                label={`Move ${name} up`}
                disabled={index === 0}
                onPress={() => move(index, index - 1)}
              />
              <IconButton
                icon="arrow-down"
                label={`Move ${name} down`}
                disabled={index === stops.length - 1}
                onPress={() => move(index, index + 1)}
              />
              <IconButton
                icon="close"
                label={`Remove ${name}`}
                onPress={() => setStops(stops.filter((other) => other !== stop))}
              />
            </View>
          </View>
        );
      })}
      <View style={styles.chips}>
        <Button title="Save route" loading={isBusy} disabled={stops.length === 0} onPress={save} />
        <Button variant="outline" title="Add a stop" onPress={() => setIsPicking(true)} />
        <Button variant="outline" title={isDate ? `Fill from ${sourceDay}` : `Copy ${sourceDay}`} onPress={copy} />
        {isDate || hasRoute ? (
          <Button
            variant="caution"
            title={isDate && hasRoute ? 'Drop override' : 'Clear day'}
            onPress={() => setAsksToClear(true)}
          />
        ) : null}
      </View>
      <ConfirmModal
        visible={asksToClear}
        icon="trash-outline"
        confirmStyle="destructive"
        {...clearQuestion({ date, day, name: rep.displayName, hasRoute })}
        onCancel={() => setAsksToClear(false)}
        onConfirm={() => {
          // The question closes at once and the button shows the wait. `store` handles its own
          // failure, so its promise needs no waiting for. A successful clearing also drops the
          // unsaved edits of this day.
          setAsksToClear(false);
          void store(
            dropFieldPlanRoute(storeId, at),
            date ? `Override for ${date} dropped.` : `${day} default cleared.`,
          );
        }}
      />
      {isPicking ? (
        <PickSheet
          title="Add stops"
          placeholder="Search customers"
          of={`customers:${rep.userId}:${stops.length}`}
          tables={['customers']}
          find={async (text) => {
            // Before anything is typed, the rep's own customers.
            const book = text ? undefined : ({ ownerBook: 'book', viewerUserId: rep.userId } as const);
            const found = await quickSearch(storeId, text, book);
            // Default customers and those already on the route are left out. The stop count is in
            // the sheet's key, so after a pick the lookup runs again without that customer.
            return found
              .filter(({ id, is_default }) => !is_default && !stops.some((stop) => stop.customer_id === id))
              .map(({ id, name, phone }) => ({ id, name: name ?? 'Customer', detail: phone ?? undefined }));
          }}
          onPick={({ id, name }) => setStops([...stops, { customer_id: id, customer_name: name, planned_time: null }])}
          onClose={() => setIsPicking(false)}
        />
      ) : null}
    </TeamOpsSection>
  );
}

interface Clearing {
  date?: string | null;
  day: string;
  name: string;
  hasRoute: boolean;
}

/**
 * Words the question for three cases. The date is tested first, because without one it is the
 * weekday default that goes, whether or not a route is stored.
 */
function clearQuestion({ date, day, name, hasRoute }: Clearing) {
  if (!date)
    return {
      title: 'Clear this day?',
      message: `Remove the ${day} default for ${name}. Other weekdays stay. On ${day} they will have no route unless a specific date override exists.`,
      confirmText: 'Clear day',
    };
  if (hasRoute)
    return {
      title: 'Drop this override?',
      message: `Drop the ${date} override for ${name}. They will fall back to the ${day} default.`,
      confirmText: 'Drop override',
    };
  // A date without an override: the weekday default stays as it is, and the text says beforehand
  // that there is nothing to remove.
  return {
    title: 'Clear this day?',
    message: `There is no override on ${date} yet. Clearing does nothing unless you save an override first.`,
    confirmText: 'Clear day',
  };
}

const styles = StyleSheet.create({
  column: { gap: 12 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  date: { maxWidth: 220 },
  stop: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 4 },
  number: { width: 20 },
  // In a line that wraps, Android heeds the minimum, not the basis, of the one part that gives way.
  name: { flexGrow: 1, flexShrink: 1, flexBasis: 140, minWidth: 140 },
  controls: { flexDirection: 'row', alignItems: 'center' },
  time: { width: 84 },
});
