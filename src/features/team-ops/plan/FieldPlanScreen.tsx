/*
 * Lays out the target-setting screen for the selected store: three tabs, a month stepper, and
 * banners for people without access or stores without reps. The unsaved edits of the three tabs
 * and the chosen route are held here, above the tabs, because a tab unmounts as soon as another is
 * picked. Stepping the month or refreshing changes the key of the goal and product tabs, so they
 * mount anew and are handed the same edits again. The routes tab has no month and gets today and
 * the refresh count instead.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useEdits } from '@/components/data/use-edits';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Banner, Button, KIT_WIDE_BREAKPOINT } from '@/components/kit';
import { Label } from '@/components/kit/Words';
import { TeamOpsScreenLayout, TeamOpsTabs } from '@/components/team-ops';
import { formatCalendarYmd } from '@/lib/dates/calendar-date';
import { FIELD_PLAN_DENIED_COPY, FIELD_PLAN_TABS, type FieldPlanTab, type GoalsForm } from '@/lib/field/field-plan';
import { shiftMonthKey } from '@/lib/field/goal-inputs';
import {
  SALES_REPS_ADMIN_TRADE_OUTLET_COPY,
  SALES_REPS_OUTLET_UNAVAILABLE_TITLE,
} from '@/lib/permissions/sales-rep-outlet';
import { resolveStoreAudience } from '@/lib/settings/store-audience';
import { useAuthStore } from '@/stores/auth-store';
import { useMinWidth } from '@/theme/responsive';
import { type FocusEdit, ProductTargets } from './ProductTargets';
import { type RouteChoice, type RouteEdit, RouteTargets } from './RouteTargets';
import { TeamTargets } from './TeamTargets';

/** On a phone the three share one row. */
const SHORT_TABS = FIELD_PLAN_TABS.map(({ key, label }) => ({ key, label: label.replace(' targets', '') }));

/** "Mar 2025" */
const monthLabel = (month: string) => formatCalendarYmd(`${month}-01`).slice(3);

/** What the sales reps should reach this month, what they should push, and whom they visit when. */
export function FieldPlanScreen() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  const { can, loading } = usePermission(storeId);
  const today = useBusinessToday(useStoreTimezone(storeId));
  const [tab, setTab] = useState<FieldPlanTab>('targets');
  // Null until an arrow is pressed. While it is null the screen follows the business month;
  // afterwards it stays on the month reached.
  const [asked, setAsked] = useState<string | null>(null);
  // Goes up by one on a refresh. It is part of the keys below, so the same store and month then
  // count as new.
  const [round, setRound] = useState(0);
  const goals = useEdits<GoalsForm>('Some goals aren’t saved yet.');
  const focus = useEdits<FocusEdit>('Some product targets aren’t saved yet.');
  const routes = useEdits<RouteEdit>('Some routes aren’t saved yet.');
  // Starts empty, as RouteTargets has its own defaults for rep, scope and day. A later choice is
  // merged over the earlier ones, so picking a rep keeps the day.
  const [route, setRoute] = useState<RouteChoice>({});
  // The first seven characters of the day are its month: 2025-03-14 gives 2025-03.
  const month = asked ?? today.slice(0, 7);
  const step = (months: number) => setAsked(shiftMonthKey(month, months));
  // Falsy without a store, and then no tab is drawn. A key such as s1:2025-03:0 becomes
  // s1:2025-03:1 after a refresh.
  const of = storeId && { key: `${storeId}:${month}:${round}`, storeId, month, monthLabel: monthLabel(month) };
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  // Waits for the permission to load, so the denial doesn't flash up before the answer is known.
  const isDenied = !loading && !can('agents', 'manage');
  // The denial outranks this one: where both hold, just the denial banner is shown.
  const hasNoReps = useAuthStore((auth) => resolveStoreAudience(auth.selectedStore?.target) === 'b2c');
  return (
    <TeamOpsScreenLayout
      title="Targets"
      subtitle="Set team goals, focus products, and visit routes."
      onRefresh={() => setRound(round + 1)}
    >
      {isDenied ? <Banner title="You can’t set targets here">{FIELD_PLAN_DENIED_COPY}</Banner> : null}
      {hasNoReps && !isDenied ? (
        <Banner title={SALES_REPS_OUTLET_UNAVAILABLE_TITLE}>{SALES_REPS_ADMIN_TRADE_OUTLET_COPY}</Banner>
      ) : null}
      {of && !loading && !isDenied && !hasNoReps ? (
        <View style={styles.body}>
          <TeamOpsTabs<FieldPlanTab>
            label="Plan"
            value={tab}
            options={isWide ? FIELD_PLAN_TABS : SHORT_TABS}
            onChange={setTab}
          />
          {tab === 'routes' ? null : (
            <View style={styles.month}>
              <Button variant="outline" title="‹" accessibilityLabel="Month before" onPress={() => step(-1)} />
              <Label style={styles.monthName}>{monthLabel(month)}</Label>
              <Button variant="outline" title="›" accessibilityLabel="Next month" onPress={() => step(1)} />
            </View>
          )}
          {tab === 'targets' ? <TeamTargets {...of} key={of.key} edits={goals} /> : null}
          {tab === 'products' ? <ProductTargets {...of} key={of.key} edits={focus} /> : null}
          {tab === 'routes' ? (
            <RouteTargets
              {...{ storeId: of.storeId, today, round }}
              edits={routes}
              chosen={route}
              choose={(choice) => setRoute({ ...route, ...choice })}
            />
          ) : null}
        </View>
      ) : null}
    </TeamOpsScreenLayout>
  );
}

const styles = StyleSheet.create({
  body: { gap: 16 },
  month: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  monthName: { minWidth: 140, textAlign: 'center' },
});
