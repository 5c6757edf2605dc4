/*
 * Settles how products are packed, priced and sold, from what many share down to single rows. The
 * review narrowed by reviewForUnits decides which lists appear: pack sizes to check, then units to
 * confirm, each with its own controls in the rows. Below them, rows that need no selling unit are
 * grouped into cards for what the till sells. Answers go to the workbench, either as edits to rows
 * or as changes to the wizard state, and the lists follow from the model on the next render. Just
 * the text being typed and the number of cards shown are kept locally.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Card, FilterChip } from '@/components/kit';
import { SwitchRow } from '@/components/kit/SwitchRow';
import { Hint, Label } from '@/components/kit/Words';
import { describePackaging } from '@/lib/intake/evidence';
import { readMoney } from '@/lib/intake/money';
import { resolveEffectiveProfile } from '@/lib/intake/profile';
import type { ReasonCode } from '@/lib/intake/review';
import type { BulkProductRow } from '@/lib/intake/row';
import { canApplyUnits, canConfirmUnits } from '@/lib/intake/unit-fixes';
import { groupRowsForUnitReview, tillSummary } from '@/lib/intake/unit-review';
import type { WizardState } from '@/lib/intake/wizard';
import { reviewForUnits } from '@/lib/intake/wizard-steps';
import { getCurrencySymbol, moneyWithSign } from '@/lib/money';
import { formatCount } from '@/lib/text/count';
import { ReadingChips, useWorkbenchStyles, WorkbenchButton, WorkbenchField } from '../../kit';
import { useUnitTypes } from '../../questions/RowChoices';
import { OpenUnits } from '../../questions/UnitQuestions';
import { BucketBar } from '../../table/BucketBar';
import { useReviewOptions, useWorkbench, useWorkbenchState } from '../../workbench';
import { BucketRowList } from '../BucketRowList';
import { StagePage } from '../StagePage';
import { UnitReviewCard } from '../UnitReviewCard';
import type { IntakeWizardModel } from '../use-intake-wizard';

/** By what shops weigh and measure. */
const MEASURES = ['Kilogram', 'Gram', 'Litre', 'Millilitre', 'Metre', 'Yard'];
/**
 * How many group cards are drawn before somebody asks for the rest.
 */
const GROUPS_AT_ONCE = 12;
const PRICE_UNIT = ['priceUnit'] as const;

/**
 * Both callbacks lead away from the lists: one to a single row, the other to the sheet with all
 * rows of a reason.
 */
interface WizardUnitsStageProps {
  model: IntakeWizardModel;
  onEditRow: (rowId: string) => void;
  onOpenBucketInSheet: (code: ReasonCode) => void;
}

/**
 * In the list of units, a row that still needs a selling unit gets the unit chips, and the others
 * get a summary of their levels. The "Apply units" button tries canApplyUnits first and confirms
 * the units as they stand where that doesn't hold, so a row that passes both tests is applied.
 */
export function WizardUnitsStage({ model, onEditRow, onOpenBucketInSheet }: WizardUnitsStageProps) {
  const { wizard, rows, draft } = model;
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  const businessProfile = useWorkbenchState((state) => state.businessProfile);
  const busy = useWorkbenchState((state) => state.busy);
  const typeOf = useUnitTypes();
  const { allowFractions, weighedBaseUnit } = wizard.decisions;
  // Worked out from the business's profile and the draft's own. The conditions below use this
  // result and not wizard.profile, so that the sections agree with each other.
  const profile = resolveEffectiveProfile(businessProfile, wizard.profile);
  // Merges into the decisions of the moment. Setting allowFractions alone therefore leaves
  // weighedBaseUnit and the others as they were.
  const decide = (decisions: typeof wizard.decisions) =>
    workbench.setWizard((now) => ({ ...now, decisions: { ...now.decisions, ...decisions } }));
  // Rows that still lack a selling unit are asked about in the list of units, and would have
  // nothing to show in a group. A row with no packaging at all passes this filter.
  const named = rows.filter(({ packaging }) => !packaging?.needsSellingUnit);
  // A group with a single unit leaves nothing to choose at the till, so it is dropped, except for
  // a weighed profile, where even one unit gets its card.
  const groups = groupRowsForUnitReview(named).filter(({ unitNames }) => unitNames.length > 1 || profile === 'weighed');
  // With 30 groups, 12 are drawn and the button offers 18 more; one press sets this to 30. If the
  // groups later grow to 33, the button comes back for the 3 that are new.
  const [shownGroups, setShownGroups] = useState(GROUPS_AT_ONCE);
  const options = useReviewOptions();
  // The narrowed review feeds the bars, the lists and the closing "Nothing to settle here", so all
  // of them work from the same buckets.
  const review = reviewForUnits(model.review, options);
  // What both row lists have in common; each adds its own code and its own controls.
  const list = { review, onEditRow, onOpenBucketInSheet };

  return (
    <StagePage title="How is each product packed and sold?" hint="Settle what many products share first.">
      {profile === 'weighed' ? (
        <Card style={{ gap: 8 }}>
          <Label>What do you weigh or measure most in?</Label>
          <Hint>Products whose list names no unit are sold by it.</Hint>
          <Units chosen={weighedBaseUnit} onChoose={workbench.weighIn} />
        </Card>
      ) : null}
      {profile === 'weighed' || profile === 'mix' ? (
        <Card>
          <SwitchRow
            label="Weighed and measured products can be sold in parts, like 1.5 kg"
            value={allowFractions !== false}
            onChange={(next) => decide({ allowFractions: next })}
          />
        </Card>
      ) : null}
      {/* Who sells single items has settled these packs with the answer, and may still change it. */}
      {review.buckets.pack || profile === 'single' ? (
        <OpenUnits rows={rows.filter(({ packaging }) => packaging?.uncounted)} units={PRICE_UNIT} />
      ) : null}
      {review.buckets.pack ? (
        <>
          <Label>Check pack sizes</Label>
          <BucketBar filter="pack" draft={draft} review={review} />
          <BucketRowList
            {...list}
            code="pack"
            renderExtra={(row) => (
              <>
                <ReadingChips row={row} busy={busy} styles={styles} onApply={workbench.applyReading} />
                <PackSize row={row} />
              </>
            )}
          />
        </>
      ) : null}
      {review.buckets.units ? (
        <>
          <Label>Units to confirm</Label>
          <BucketBar filter="units" draft={draft} review={review} />
          <BucketRowList
            {...list}
            code="units"
            renderExtra={(row) =>
              row.packaging?.needsSellingUnit ? <SellingUnit row={row} /> : <Levels row={row} wizard={wizard} />
            }
            renderFix={(row) =>
              canApplyUnits(row, options) || canConfirmUnits(row) ? (
                <WorkbenchButton
                  variant="outline"
                  title="Apply units"
                  accessibilityLabel={`Apply the units of ${row.name.trim() || 'this product'}`}
                  disabled={busy}
                  onPress={() =>
                    canApplyUnits(row, options) ? workbench.applyUnits([row.id]) : workbench.confirmUnits(row)
                  }
                />
              ) : null
            }
          />
        </>
      ) : null}
      {groups.length ? <Label>What the till sells</Label> : null}
      {groups.slice(0, shownGroups).map((group) => (
        <UnitReviewCard
          key={`${group.key} ${group.label}`}
          group={group}
          state={wizard.unitReview}
          typeOf={typeOf}
          allowFractions={allowFractions}
          onChange={(change) => workbench.setWizard((now) => ({ ...now, unitReview: change(now.unitReview) }))}
        />
      ))}
      {groups.length > shownGroups ? (
        <WorkbenchButton
          variant="ghost"
          title={`Show ${formatCount(groups.length - shownGroups)} more kinds of packs`}
          onPress={() => setShownGroups(groups.length)}
        />
      ) : null}
      {!review.buckets.pack && !review.buckets.units && !groups.length ? (
        <Hint role="status">Nothing to settle here.</Hint>
      ) : null}
    </StagePage>
  );
}

/** How the product will be sold: "Carton ₵240.00 · Bottle ₵20.00". */
function Levels({ row, wizard }: { row: BulkProductRow; wizard: WizardState }) {
  const styles = useWorkbenchStyles();
  // The till summary, which takes the answers in unitReview into account, goes first. The plain
  // description of the packaging stands in where the summary is null or undefined, and a row with
  // neither draws nothing.
  const told = tillSummary(row, wizard.unitReview) ?? (row.packaging && describePackaging(row.packaging));
  return told ? <Text style={styles.body}>{told}</Text> : null;
}

/** Taken as a whole: a row that has its answer leaves the list, and with it would go the rest of what is typed. */
function PackSize({ row }: { row: BulkProductRow }) {
  const styles = useWorkbenchStyles();
  const { setPackagingText } = useWorkbench();
  const [text, setText] = useState('');
  // Blank text is stopped here as well as by the disabled button, because submitting from the
  // keyboard doesn't pass through the button. The text is handed over as typed, untrimmed.
  const take = () => {
    if (text.trim()) setPackagingText(row, text);
  };
  return (
    <View style={styles.wrap}>
      <View style={{ width: 150 }}>
        <WorkbenchField
          compact
          label={`Pack size · ${row.name}`}
          placeholder="24, or 12 x 1L"
          value={text}
          onChange={setText}
          onSubmit={take}
        />
      </View>
      <WorkbenchButton variant="outline" title="Set" disabled={!text.trim()} onPress={take} />
    </View>
  );
}

/** The answer says what the price and the stock are for, too: "₵90.00 for one · 14 in stock". */
function SellingUnit({ row }: { row: BulkProductRow }) {
  const styles = useWorkbenchStyles();
  const { setSellingUnit } = useWorkbench();
  const { stockQty, currency, packaging } = row;
  // For uncounted packaging the price of one comes from its each value, and row.price is not used
  // even when each is missing: "for one" would be wrong beside a price that may belong to a whole
  // pack.
  const price = packaging?.uncounted ? (packaging.uncounted.each ?? '') : row.price;
  // Each part appears only where its number reads as something other than zero. A price of 90 with
  // a stock of 0 gives just the price, and unreadable text in either gives no part.
  const told = [
    ...(readMoney(price) ? [`${moneyWithSign(getCurrencySymbol(currency), readMoney(price) ?? 0)} for one`] : []),
    ...(readMoney(stockQty) ? [`${stockQty} in stock`] : []),
  ];
  return (
    <>
      {told.length ? <Text style={styles.body}>{told.join(' · ')}</Text> : null}
      <Units of={row.name} units={['Piece', ...MEASURES]} onChoose={(unit) => setSellingUnit([row.id], unit)} />
    </>
  );
}

/**
 * Without units the common measures are offered. The product's name in of is just for the
 * accessibility label.
 */
interface UnitsProps {
  units?: readonly string[];
  chosen?: string;
  of?: string;
  onChoose: (unit: string) => void;
}

/**
 * Many rows can show the same chips at once, so with a name given the label tells them apart: for
 * Rice the Kilogram chip is announced as "Sell Rice by kilogram". Without chosen no chip is
 * marked.
 */
function Units({ units = MEASURES, chosen, of, onChoose }: UnitsProps) {
  const styles = useWorkbenchStyles();
  return (
    <View style={styles.wrap}>
      {units.map((unit) => (
        <FilterChip
          key={unit}
          label={unit}
          accessibilityLabel={of ? `Sell ${of} by ${unit.toLowerCase()}` : unit}
          selected={unit === chosen}
          onPress={() => onChoose(unit)}
        />
      ))}
    </View>
  );
}
