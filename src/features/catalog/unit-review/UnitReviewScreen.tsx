/*
 * Previews and applies switch settings for many units of one catalog. The screen works out who is
 * asking and for which catalog, loads the units and hands them to the review, which derives a plan
 * from the loaded rows, the chosen target and the chosen actions whenever it renders. The plan is
 * a preview until the button is pressed; then it is applied and the outcomes take the place of the
 * form and list. From there a retry starts from those outcomes, or the person goes back to an
 * emptied choice and freshly read units.
 */
import { useLocalSearchParams } from 'expo-router';
import { type ReactElement, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { Banner, Button, Card, EmptyState } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { LongList } from '@/components/kit/LongList';
import { OptionRow } from '@/components/kit/OptionRow';
import { Hint, Label } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { showErrorToast } from '@/components/overlays/toast';
import { ReportScreenLayout } from '@/components/report';
import { routeText } from '@/lib/catalog/product-context';
import {
  buildRules,
  hasAnyAction,
  KEEP_ALL,
  type UnitActionChoice,
  type UnitRuleTarget,
  unitNameChoices,
  unitTypeChoices,
} from '@/lib/catalog/unit-review/choices';
import type { UnitOutcomeRow } from '@/lib/catalog/unit-review/outcomes';
import { planChanges, stockWarningCount, type UnitRulePlan, unitKeyOf } from '@/lib/catalog/unit-review/plan';
import { formatCatalogProductCount } from '@/lib/organisation/product-counts';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { catalogProductsHref } from '@/services/catalog/catalog-routes';
import {
  type AppliedUnits,
  applyUnitPlan,
  loadUnitsUnderReview,
  retryUnits,
  type UnitsUnderReview,
} from '@/services/catalog/unit-review';
import { isForbiddenError } from '@/services/catalog/workspace/unit-switches';
import { useResponsive } from '@/theme/responsive';
import { productsToReview } from './chosen-products';
import { OutcomeRow, PlanRow, summaryOf } from './rows';

const TITLE = 'Unit rules';
/**
 * Used for the empty state, the toast and the banner over the outcomes, so a refusal reads the
 * same whether it comes before the load, during a save or with the results.
 */
const PERMISSION_MESSAGE = 'You need product update permission for this catalog.';
/**
 * The form's check row and the hint on a blocked unit both take this text, so the hint quotes the
 * label exactly as it stands in the form.
 */
const NORMALIZE = 'Normalize standard limits';

export const CatalogUnitReviewRoute = () => <UnitReviewScreen />;

/** Switches of many units at once: which units, what to set, what that would do, and what became of it. */
function UnitReviewScreen() {
  const catalogId = routeText(useLocalSearchParams().id);
  const onBack = useSafeBackHandler(catalogProductsHref(catalogId));
  const { merchantId } = useActiveMerchantId();
  const { can, loading } = useMerchantRights();
  // Read once, in the state initializer, so the set under review stays put while this screen is
  // mounted even if another selection is stored meanwhile. Null means that no products were picked
  // for this catalog, and the loader gets that null.
  const [chosen] = useState(() => productsToReview(catalogId));
  const mayUpdate = can('products', 'update');
  // Merchant, catalog and right must all be there before the read gets a key and the review gets
  // something to write to. The rejecting branch below keeps the loader's type whole for the case
  // without them.
  const at = merchantId && catalogId && mayUpdate ? { merchantId, catalogId } : null;
  const reading = useServerData(at && `unit-rules:${catalogId}`, () =>
    at ? loadUnitsUnderReview(at, chosen) : Promise.reject(new Error('No catalog')),
  );
  // The right can be missing on this side or be refused by the server. Both end in the same empty
  // state, and no retry is offered for it.
  const isForbidden = !mayUpdate || isForbiddenError(reading.error);
  // Review is keyed by the catalog, so another catalog starts with a fresh form and can't inherit
  // the choices or outcomes of the last one.
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle={reading.data && subtitleOf(reading.data, chosen !== null)}
      onBack={onBack}
      loading={loading}
      scrollable={false}
    >
      {isForbidden ? (
        <EmptyState icon="lock-closed-outline" title={PERMISSION_MESSAGE} />
      ) : (
        <Loaded from={reading} what="the units">
          {(units) =>
            at && (
              <Review key={catalogId} at={at} units={units} isReading={reading.isRefreshing} onReload={reading.retry} />
            )
          }
        </Loaded>
      )}
    </ReportScreenLayout>
  );
}

/**
 * A picked set is tested first, so its subtitle says "chosen" even when some of it was left out;
 * the banner in the form tells of those. Without a pick, leftOut decides between "first" and
 * "All".
 */
function subtitleOf({ productIds, leftOut }: UnitsUnderReview, isChosen: boolean): string {
  const count = formatCatalogProductCount(productIds.length);
  if (isChosen) return `${count} chosen`;
  return leftOut > 0 ? `The catalog’s first ${count}` : `All of the catalog: ${count}`;
}

/** Four blocked units aren't found behind three hundred that stay as they are. */
const URGENCY = { blocked: 0, change: 1, no_change: 2 } as const;

interface ReviewProps {
  at: { merchantId: string; catalogId: string };
  /**
   * Holds the rows to plan on, the product ids they belong to, a message for each product with an
   * error, and how many products didn't fit in.
   */
  units: UnitsUnderReview;
  /** The units are read anew: what is known of them would be refused. */
  isReading: boolean;
  onReload(): void;
}

/**
 * Keeps the state of the whole review. The form, the list and the outcomes below get theirs from
 * here, so swapping one view for another loses none of it.
 */
function Review({ at, units, isReading, onReload }: ReviewProps) {
  const [target, setTarget] = useState<UnitRuleTarget>({ kind: 'base' });
  const [choice, setChoice] = useState(KEEP_ALL);
  // Starting again resets the choice but neither this nor the target, so a second round goes on
  // with the same units picked.
  const [normalizes, setNormalizes] = useState(false);
  // Null means idle. Any text means that a save is running, and it doubles as the title of the
  // button.
  const [progress, setProgress] = useState<string | null>(null);
  // Decides what is shown: the form and preview while null, the outcomes once set.
  const [applied, setApplied] = useState<AppliedUnits | null>(null);

  const rules = buildRules(target, choice);
  const options = { normalizeStandardLimits: normalizes };
  // Derived and not kept in state, so the preview can't lag behind the form. The same object goes
  // to the save when the button is pressed.
  const plan = planChanges(units.rows, units.productIds, rules, options);

  // Both the first save and the retry go through here, so they share the guard, the progress text
  // and the handling of errors. Errors end here, which is why the callers can drop the promise.
  const run = async (work: () => Promise<AppliedUnits>) => {
    if (progress !== null) return;
    setProgress('Saving…');
    try {
      // Set after the work has succeeded. When a retry throws, the outcomes of the run before stay
      // on the screen.
      setApplied(await work());
    } catch (error) {
      showErrorToast(
        isForbiddenError(error) ? PERMISSION_MESSAGE : messageOr(error, 'Could not load the units again.'),
      );
    }
    // Reached after success and failure alike, because the catch doesn't throw again. Without it
    // the guard above would turn away any later attempt.
    setProgress(null);
  };
  // The callback replaces the first "Saving…" as the work goes on, for example with "Saving 40 of
  // 120…".
  const apply = () =>
    run(() =>
      applyUnitPlan(at, plan, (done, total) => setProgress(`Saving ${formatCount(done)} of ${formatCount(total)}…`)),
    );
  // Clearing the outcomes brings the form back, and the rows it would plan on still date from
  // before the save. So they are read again, and isReading holds the button until that is done.
  const startAgain = () => {
    setApplied(null);
    setChoice(KEEP_ALL);
    onReload();
  };

  // The form isn't rendered beside the outcomes, so the rules and options can't change between one
  // retry and the next.
  if (applied) {
    return (
      <Outcomes
        applied={applied}
        isBusy={progress !== null}
        onRetry={() => void run(() => retryUnits(at, applied.outcomes, rules, options))}
        onDone={startAgain}
      />
    );
  }
  const { summary } = plan;
  // Counted apart from the summary: a warning doesn't keep a unit from being changed, it is merely
  // told next to the button.
  const warned = stockWarningCount(plan);
  // Made here as one element because TwoPanes decides where it goes: beside the list or above it.
  const form = (
    <RuleForm
      units={units}
      target={target}
      choice={choice}
      normalizes={normalizes}
      onTarget={setTarget}
      onChoice={setChoice}
      onNormalizes={setNormalizes}
    />
  );
  // The rows are copied before sorting, since sort works in place and would reorder the plan
  // itself. Sorting is stable: change, blocked, no_change, change becomes blocked, the two changes
  // in their old order, then no_change. One unit to change is enough to enable the button, however
  // many are blocked.
  return (
    <TwoPanes
      side={form}
      foot={
        <>
          <View style={styles.words}>
            <Label>{hasAnyAction(choice) ? countsOf(summary) : 'Choose what to set'}</Label>
            {warned > 0 ? <Hint>{`${formatCount(warned)} with part of a unit in stock`}</Hint> : null}
          </View>
          <Button
            title={progress ?? (summary.change === 1 ? 'Change 1 unit' : `Change ${formatCount(summary.change)} units`)}
            disabled={summary.change === 0 || progress !== null || isReading}
            onPress={() => void apply()}
          />
        </>
      }
    >
      {(header) => (
        <LongList
          rows={[...plan.rows].sort((a, b) => URGENCY[a.status] - URGENCY[b.status])}
          keyOf={(row) => unitKeyOf(row)}
          header={header}
          renderRow={(row) => <PlanRow row={row} normalizeOption={NORMALIZE} />}
          empty={
            <EmptyState
              icon="options-outline"
              title={
                hasAnyAction(choice) ? 'No unit matches.' : 'What would change shows here before anything is saved.'
              }
            />
          }
        />
      )}
    </TwoPanes>
  );
}

/** "11 to change · 2 blocked": what there is none of isn't named. */
function countsOf({ change, no_change, blocked }: UnitRulePlan['summary']): string {
  // The pairs are tuples through "as const"; otherwise the count and its words would both be typed
  // as number or string. Counts of 0, 5 and 0 give "5 already so", and three zeros leave an empty
  // text, which falls through to "Nothing to change".
  const counts = [[change, 'to change'] as const, [no_change, 'already so'] as const, [blocked, 'blocked'] as const];
  const named = counts.filter(([count]) => count > 0).map(([count, what]) => `${formatCount(count)} ${what}`);
  return named.join(' · ') || 'Nothing to change';
}

/**
 * The form is controlled: values come in, changes go out through the callbacks, and it keeps
 * nothing itself.
 */
interface RuleFormProps {
  units: UnitsUnderReview;
  target: UnitRuleTarget;
  choice: UnitActionChoice;
  normalizes: boolean;
  onTarget(target: UnitRuleTarget): void;
  onChoice(choice: UnitActionChoice): void;
  onNormalizes(on: boolean): void;
}

/**
 * "keep" is an answer of its own and not the lack of one: it leaves a switch as each unit has it,
 * while "on" and "off" set it.
 */
const ACTIONS = [
  { value: 'keep', label: 'Keep' },
  { value: 'on', label: 'On' },
  { value: 'off', label: 'Off' },
] as const;
/**
 * The keys index the choice directly, so a key here must be a field of UnitActionChoice.
 */
const SWITCHES = [
  { key: 'inStore', label: 'In store' },
  { key: 'online', label: 'Online' },
  { key: 'fractions', label: 'Fractions' },
] as const;

function RuleForm({ units, target, choice, normalizes, onTarget, onChoice, onNormalizes }: RuleFormProps) {
  // The names and types come from the loaded rows, so the list offers what occurs among them,
  // after the base units. A type "weight" would read "All sold by weight".
  const targets: { label: string; target: UnitRuleTarget }[] = [
    { label: 'Every base unit', target: { kind: 'base' } },
    ...unitNameChoices(units.rows).map((value) => ({ label: value, target: { kind: 'name', value } as const })),
    ...unitTypeChoices(units.rows).map((value) => ({
      label: `All sold by ${value}`,
      target: { kind: 'type', value } as const,
    })),
  ];
  // Errors carry a product id alone. A product with an error but no row isn't found here, and its
  // banner goes without a title.
  const names = new Map(units.rows.map(({ product_id, product_name }) => [product_id, product_name]));
  // Targets are new objects on each render, so the select compares their JSON text, such as
  // {"kind":"base"}. The kind also keeps a name and a type of the same wording apart, and kind
  // must stay before value for the texts to match. An unknown text leaves the present target in
  // place.
  return (
    <Card style={styles.form}>
      {units.leftOut > 0 ? (
        <Banner tone="info">
          {`One review holds ${formatCatalogProductCount(units.productIds.length)}: ${formatCount(units.leftOut)} more are left out.`}
        </Banner>
      ) : null}
      {[...units.errors].map(([id, message]) => (
        <Banner key={id} tone="warning" title={names.get(id)}>
          {message}
        </Banner>
      ))}
      <FilterSelect
        fill
        label="Units"
        value={JSON.stringify(target)}
        options={targets.map((each) => ({ value: JSON.stringify(each.target), label: each.label }))}
        onChange={(value) => onTarget(targets.find((each) => JSON.stringify(each.target) === value)?.target ?? target)}
      />
      {SWITCHES.map(({ key, label }) => (
        <View key={key} style={styles.question}>
          <Label>{label}</Label>
          <OptionRow
            label={label}
            options={ACTIONS}
            value={choice[key]}
            onChange={(action) => onChoice({ ...choice, [key]: action })}
          />
        </View>
      ))}
      {choice.fractions === 'off' ? (
        <CheckRow
          label={NORMALIZE}
          hint="A smallest quantity of 0.25 becomes 1."
          checked={normalizes}
          onChange={onNormalizes}
        />
      ) : null}
    </Card>
  );
}

interface OutcomesProps {
  applied: AppliedUnits;
  isBusy: boolean;
  onRetry(): void;
  onDone(): void;
}

/**
 * Shows what came of a save, with the next step at the foot.
 */
function Outcomes({ applied: { outcomes, isForbidden }, isBusy, onRetry, onDone }: OutcomesProps) {
  // Decides the buttons. With 3 rows to retry there are "Change more" and "Try again (3)"; with
  // none, the main button itself becomes "Change more".
  const retryable = outcomes.filter((row) => row.retryable).length;
  // What needs a look comes first.
  const isFine = ({ outcome }: UnitOutcomeRow) => outcome === 'updated' || outcome === 'unchanged';
  // False counts as 0 and sorts first, so updated, error, unchanged becomes error, updated,
  // unchanged. The copy leaves the applied outcomes, which a retry is given, in their own order.
  const rows = [...outcomes].sort((a, b) => Number(isFine(a)) - Number(isFine(b)));
  return (
    <TwoPanes
      foot={
        <>
          <View style={styles.words}>
            <Label>{summaryOf(outcomes)}</Label>
          </View>
          {retryable > 0 ? <Button title="Change more" variant="secondary" disabled={isBusy} onPress={onDone} /> : null}
          <Button
            title={retryable > 0 ? `Try again (${formatCount(retryable)})` : 'Change more'}
            loading={isBusy}
            onPress={retryable > 0 ? onRetry : onDone}
          />
        </>
      }
    >
      {() => (
        <>
          {isForbidden ? <Banner tone="danger">{PERMISSION_MESSAGE}</Banner> : null}
          <LongList rows={rows} keyOf={(row) => unitKeyOf(row)} renderRow={(row) => <OutcomeRow row={row} />} />
        </>
      )}
    </TwoPanes>
  );
}

interface TwoPanesProps {
  /**
   * Left out by the outcomes, whose list then takes the full width.
   */
  side?: ReactElement;
  foot: ReactElement;
  /** Gets the side where there is no room beside the list. */
  children(header?: ReactElement): ReactElement;
}

/**
 * Puts the side in its own scrolling pane on a desktop, and otherwise hands it to the children as
 * a header that scrolls with the list. Crossing that width mounts the side anew in the other
 * place, so whatever it must remember has to live above this component.
 */
function TwoPanes({ side, foot, children }: TwoPanesProps) {
  const { isDesktop } = useResponsive();
  return (
    <View style={styles.fill}>
      <View style={styles.panes}>
        {side && isDesktop ? (
          <ScrollView keyboardShouldPersistTaps="handled" style={styles.side}>
            {side}
          </ScrollView>
        ) : null}
        <View style={styles.fill}>{children(isDesktop ? undefined : side)}</View>
      </View>
      <View style={styles.foot}>{foot}</View>
    </View>
  );
}

/**
 * A minimum width of 0 lets the list column shrink below the width of its content. The side needs
 * flexGrow 0 because a ScrollView grows by default and would leave its 360. In the foot, the words
 * claim at least 160, and the buttons wrap below when that doesn't fit.
 */
const styles = StyleSheet.create({
  fill: { flex: 1, minWidth: 0 },
  panes: { flex: 1, flexDirection: 'row', gap: 16 },
  side: { flexGrow: 0, width: 360 },
  form: { gap: 16 },
  question: { gap: 6 },
  words: { flex: 1, minWidth: 160 },
  foot: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 12, paddingBottom: 12 },
});
