/*
 * Shows the goals of a store's team and its reps for one month as text boxes, and saves what was
 * typed. The plan is read per store and month, turned into text forms, and the unsaved edits are
 * laid over it at drawing time, so plan and typing stay two separate things. Typing goes out
 * through the caller's `edits`, under a key made of month and person. Saving reads the plan again,
 * lays the same edits over that newer copy, sends the difference, and drops the edits once the
 * answer is in. The recruiting card below shows figures from the same plan.
 */
import { memo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import type { Edits } from '@/components/data/use-edits';
import { Button, KIT_WIDE_BREAKPOINT, StatusBadge, TextField } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { showErrorToast, showInfoToast, showSuccessToast } from '@/components/overlays/toast';
import { usePlace } from '@/components/place';
import { TeamOpsSection } from '@/components/team-ops';
import { recruitingSummaryLabel } from '@/lib/customers/owner-book';
import {
  EMPTY_GOALS_FORM,
  fieldPlanOverrideBadge,
  formIsEmpty,
  type GoalsForm,
  goalsToForm,
  type TargetForms,
  teamTargetsRequest,
} from '@/lib/field/field-plan';
import { maskIntegerGoalInput, maskMoneyGoalInput } from '@/lib/field/goal-inputs';
import { hasChanges } from '@/lib/values/changes';
import {
  type FieldPlanRecruiting,
  type FieldPlanTargets,
  fetchFieldPlanTargets,
  fieldPlanFailure,
  saveFieldPlanTargets,
} from '@/services/field/plan';
import { useMinWidth } from '@/theme/responsive';
import { useUiDensity } from '@/theme/use-type-scale';

interface TeamTargetsProps {
  storeId: string;
  month: string;
  monthLabel: string;
  /**
   * Held by the caller and not in the form, so that typed text doesn't depend on this component
   * staying mounted.
   */
  edits: Edits<GoalsForm>;
}

export function TeamTargets({ storeId, month, monthLabel, edits }: TeamTargetsProps) {
  // Store and month both stand in the key because the fetch depends on both: a change of either
  // asks for another plan.
  const targets = useServerData(`field-plan:${storeId}:${month}`, () => fetchFieldPlanTargets(storeId, month));
  return (
    <Loaded from={targets} what="the targets">
      {(read) => <TargetsForm {...{ storeId, monthLabel, read, edits }} />}
    </Loaded>
  );
}

/**
 * Takes the place of a user id in the edit keys, so the team's boxes go through the same code as
 * those of a rep. No rep may have this word as their id.
 */
const TEAM = 'team';
/** From here on all six goals of a rep stand in one row. */
const ONE_ROW = 1100;

/**
 * Reps are keyed by user id here, while the plan has them as a list. The list's order is still
 * needed for drawing, which is why the screen walks `plan.agents` and looks up the form by id.
 */
const formsOf = ({ team, agents }: FieldPlanTargets): TargetForms => ({
  team: goalsToForm(team),
  agents: Object.fromEntries(agents.map((rep) => [rep.user_id, goalsToForm(rep.goals)])),
});

interface TargetsFormProps extends Pick<TeamTargetsProps, 'storeId' | 'monthLabel' | 'edits'> {
  read: FieldPlanTargets;
}

function TargetsForm({ storeId, monthLabel, read, edits }: TargetsFormProps) {
  // The answer to a save is kept together with the read it was made on. As soon as `read` is
  // another object, `in` no longer matches and the newer read wins, without an effect to clear the
  // old answer.
  const [saved, setSaved] = useState<{ in: FieldPlanTargets; plan: FieldPlanTargets } | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const plan = saved?.in === read ? saved.plan : read;
  // The month is part of the key, so that goals typed for one month don't turn up in the boxes of
  // another.
  const keyOf = (whose: string) => `${plan.month} ${whose}`;
  // Used on two bases: on the plan on screen for drawing, and on the freshly fetched one for
  // saving. Both must go through here, or what is sent could differ from what is shown.
  const withEdits = ({ team, agents }: TargetForms): TargetForms => ({
    team: edits.over(keyOf(TEAM), team),
    agents: Object.fromEntries(Object.entries(agents).map(([id, form]) => [id, edits.over(keyOf(id), form)])),
  });
  const forms = withEdits(formsOf(plan));

  async function store(): Promise<void> {
    // A rep's goals go whole: those that a colleague has set meanwhile go along as they are.
    const current = await fetchFieldPlanTargets(storeId, plan.month);
    const latest = formsOf(current);
    // Three outcomes: a string is a message for the user and ends the save, an empty result means
    // that nothing differs from the latest plan, and anything else is the request to send.
    const request = teamTargetsRequest(plan.month, withEdits(latest), latest);
    if (typeof request === 'string') return showErrorToast(request);
    const keys = [TEAM, ...Object.keys(latest.agents)].map(keyOf);
    // Both tests are needed. Without a request but with edits left, the server already has those
    // values: the code goes on, takes `current` as the plan and clears the edits, without a second
    // save.
    if (!request && !keys.some((key) => hasChanges(edits.changes(key)))) return showInfoToast('Nothing changed yet.');
    // What was typed may stand there already, when the answer to an earlier save got lost.
    setSaved({ in: read, plan: request ? await saveFieldPlanTargets(storeId, request) : current });
    // Must come after the awaited save. If that throws, this line isn't reached and the typed
    // goals stay in the boxes for another try.
    edits.drop(...keys);
    showSuccessToast('Team targets saved. Agents will see them on their next sync.');
  }

  async function save() {
    setIsBusy(true);
    await store().catch((error) => {
      console.warn('[FieldPlan] Failed to save targets', error);
      showErrorToast(fieldPlanFailure(error, 'Could not save targets'));
    });
    // Reached after a failure too, since the `catch` above has turned the rejection into a toast.
    // Otherwise the button would go on showing that it loads.
    setIsBusy(false);
  }

  // The form is spread into single text props because `forms` is built anew at each render: `memo`
  // compares the texts, where a fresh form object would count as a change for all reps.
  const boxes = (whose: string, name: string, form: GoalsForm, goals: Goals) => (
    <GoalBoxes {...form} name={name} about={keyOf(whose)} goals={goals} change={edits.change} />
  );
  return (
    <View style={styles.column}>
      <TeamOpsSection title="Team default" description="For every sales rep without a goal of their own.">
        {boxes(TEAM, 'Team', forms.team, plan.team)}
      </TeamOpsSection>
      {plan.agents.map(({ user_id: id, display_name: name, goals }) => {
        // The forms come from this same plan, so each rep has an entry. The empty form covers the
        // lookup by id, which can yield undefined.
        const form = forms.agents[id] ?? EMPTY_GOALS_FORM;
        // Judged by the form with the edits in it, so the badge follows the typing and not just
        // the saved plan.
        const badge = fieldPlanOverrideBadge(formIsEmpty(form));
        return (
          <TeamOpsSection key={id} title={name} accessory={<StatusBadge {...badge} />}>
            {boxes(id, name, form, goals)}
            <Hint>Empty boxes use the team default.</Hint>
          </TeamOpsSection>
        );
      })}
      <Button title="Save team targets" loading={isBusy} onPress={save} style={styles.save} />
      <FieldPlanRecruitingCard month={monthLabel} metric={plan.recruiting} />
    </View>
  );
}

// biome-ignore format: a table
const BOXES: readonly { key: keyof GoalsForm; label: string; spoken: string; hint: string }[] = [
  { key: 'sales', label: 'Sales', spoken: 'sales goal', hint: 'e.g. 50000' },
  { key: 'visits', label: 'Visits', spoken: 'visits goal', hint: 'e.g. 120' },
  { key: 'newShops', label: 'New shops', spoken: 'new shops goal', hint: 'e.g. 8' },
  { key: 'attendancePct', label: 'Attendance %', spoken: 'attendance percent goal', hint: 'e.g. 90' },
  { key: 'visitsPct', label: 'Visits %', spoken: 'visits percent goal', hint: 'e.g. 80' },
  { key: 'productivePct', label: 'Productive %', spoken: 'productive percent goal', hint: 'e.g. 70' },
];

/**
 * Taken from the function that reads it, so the two can't drift apart.
 */
type Goals = Parameters<typeof goalsToForm>[0];

interface GoalBoxesProps extends GoalsForm {
  name: string;
  about: string;
  /** As they were read. */
  goals: Goals;
  change: Edits<GoalsForm>['change'];
}

/** Typing draws one rep's boxes anew, however many there are. */
const GoalBoxes = memo(function GoalBoxes({ name, about, goals, change, ...form }: GoalBoxesProps) {
  const { currencyCode } = usePlace();
  const isWide = useMinWidth(KIT_WIDE_BREAKPOINT);
  const isRow = useMinWidth(ONE_ROW);
  const hasLargeText = useUiDensity().stackTitleAndPrice;
  // The share of the row sets how many boxes fit: 12% puts all six in one row (72% plus gaps), 30%
  // gives three, 45% two and 100% one. Boxes grow to fill what is left. Large text rules out the
  // single row, so a wide screen then falls back to three.
  const flexBasis = isRow && !hasLargeText ? '12%' : isWide ? '30%' : hasLargeText ? '100%' : '45%';
  return (
    <View style={styles.boxes}>
      {BOXES.map(({ key, label, spoken, hint }) => {
        // Sales is the one amount of money: it gets the money mask, the decimal keypad and the
        // currency. The other five take whole numbers.
        const isMoney = key === 'sales';
        const mask = isMoney ? maskMoneyGoalInput : maskIntegerGoalInput;
        return (
          <TextField
            key={key}
            label={label}
            accessibilityLabel={`${name} ${spoken}`}
            placeholder={hint}
            keyboardType={isMoney ? 'decimal-pad' : 'number-pad'}
            autoCorrect={false}
            autoComplete="off"
            currency={isMoney ? currencyCode : null}
            value={form[key]}
            onChangeText={(text) => change(about, goalsToForm(goals), { [key]: mask(text) })}
            containerStyle={[styles.box, { flexBasis }]}
          />
        );
      })}
    </View>
  );
});

/**
 * Without a metric a hint stands in for all the lines. With one, the store pool line shows even
 * when there are no rows, and the unattributed line appears from a count of 1.
 */
function FieldPlanRecruitingCard({ month, metric }: { month: string; metric: FieldPlanRecruiting | null }) {
  return (
    <TeamOpsSection title={`Recruiting · ${month}`}>
      <View accessibilityLabel="Recruiting this month" style={styles.lines}>
        {metric ? (
          <>
            <Line name="Store pool" value={`Owned ${metric.store_pool_owned}`} />
            {metric.unattributed_created > 0 ? (
              <Line name="Added before owner stamp" value={`Recruited ${metric.unattributed_created}`} />
            ) : null}
            {metric.rows.length === 0 ? <Hint>No recruited or owned customers in this month.</Hint> : null}
            {metric.rows.map((row) => (
              <Line key={row.user_id} name={row.display_name} value={recruitingSummaryLabel(row.created, row.owned)} />
            ))}
          </>
        ) : (
          <Hint>Counts load with the month. Pull to refresh.</Hint>
        )}
      </View>
    </TeamOpsSection>
  );
}

/**
 * The name grows and so pushes the value to the far edge; when both don't fit, the value wraps
 * below.
 */
const Line = ({ name, value }: { name: string; value: string }) => (
  <View style={styles.line}>
    <Label style={styles.name}>{name}</Label>
    <Hint>{value}</Hint>
  </View>
);

const styles = StyleSheet.create({
  column: { gap: 12 },
  boxes: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  box: { flexGrow: 1, flexShrink: 1, minWidth: 0 },
  save: { alignSelf: 'flex-start' },
  lines: { gap: 4 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 12, minHeight: 32 },
  name: { flexGrow: 1 },
});
