/*
 * Works out where somebody stands in the guided import: which stages a draft needs, how many rows
 * each concerns and what keeps a stage from being left. The functions take the wizard state, the
 * rows and the context and give back new values without changing what they were given. Counts and
 * checks rest on one review of the draft, built with options taken from the same state. The list
 * from `stagesFor` also steers moving on and back, which passes over skipped stages. When a list
 * ends or a draft is opened, the state is rebuilt from what still applies.
 */
import type { RunSummary } from './import-results';
import { needsStockUnitDecision } from './opening-stock';
import { pricesStageWarningMessages } from './price-basis';
import { needsUnitsStage, type ProfileChoice, resolveEffectiveProfile } from './profile';
import { type BulkReview, type ReviewOptions, reviewIntakeDraft } from './review';
import { type BulkProductRow, isBulkRowBlank, type RowSource, type StockChoice } from './row';
import { rowPackaging } from './row-packaging';
import type { IntakeProfile } from './row-problems';
import { withoutStock } from './said';
import { keepUnitChoices, type UnitReviewState } from './unit-review';

// The guided way through a draft, stage by stage.

export const WIZARD_STAGE_LABELS = {
  profile: 'Products',
  source: 'Start',
  add: 'Add',
  columns: 'Columns',
  units: 'Units',
  prices: 'Prices',
  stock: 'Stock',
  names: 'Names',
  check: 'Check',
  import: 'Import',
} as const;

export type WizardStage = keyof typeof WIZARD_STAGE_LABELS;
/**
 * The order of the labels is the order of the stages, since object keys keep the order in which
 * they are written. Moving a label moves its stage.
 */
const WIZARD_STAGES = Object.keys(WIZARD_STAGE_LABELS) as WizardStage[];

/**
 * The stock choice lies beside the other decisions. A key of any name counts as something decided
 * when `beginNextList` looks whether there is anything to clear.
 */
export interface WizardDecisions extends StockChoice {
  allowFractions?: boolean;
  weighedBaseUnit?: string;
  [further: string]: unknown;
}

/** The import as the wizard shows it; the run that publishes the rows writes it. */
export interface ImportSession {
  /**
   * Without a session, the import stage behaves as in "confirm".
   */
  phase: 'confirm' | 'running' | 'done';
  confirmedCount?: number;
  confirmedIds?: string[];
  /** Of the confirmed rows, those that the catalog holds back. */
  heldAtConfirm?: number;
  /** Sent, or meant to be. */
  batchTotal?: number;
  summary?: RunSummary;
}

export interface WizardState {
  stage: WizardStage;
  /**
   * Stages in the order of their first visit, each once as long as `visitStage` adds them.
   */
  visited: WizardStage[];
  decisions: WizardDecisions;
  profile?: IntakeProfile;
  unitReview?: UnitReviewState;
  importSession?: ImportSession;
  /** An import ended this list: the next rows begin another one. */
  isListDone?: true;
  /** Made for a draft that had rows but no state of its own. */
  legacyResume?: boolean;
}

export interface StageEntry {
  stage: WizardStage;
  label: string;
  /**
   * "blocked" is for stock without the right to adjust it. Unlike "skipped", such a stage is still
   * stopped at when moving on or back.
   */
  status: 'todo' | 'done' | 'skipped' | 'blocked';
  /** Rows that still need this stage. */
  count: number;
}

export interface StageContext {
  rows: readonly BulkProductRow[];
  cleared?: readonly BulkProductRow[];
  canAdjustStock: boolean;
  openingStockOff?: boolean;
  /** The outlet sells from the catalog. */
  keepsStock?: boolean;
  businessProfile?: ProfileChoice;
  /** A list waits in the column matcher. */
  pendingCsvSelection?: boolean;
  mappingIssues?: readonly string[];
  multiColumnImport?: boolean;
  source?: RowSource | 'mixed';
  catalogId?: string | null;
  /** The outlet that gets the stock. */
  storeId?: string | null;
  isImporting?: boolean;
}

/**
 * Made anew on each call, so that two drafts don't share the same list and decisions.
 */
export const defaultWizardState = (): WizardState => ({ stage: 'profile', visited: [], decisions: {} });

export function buildIntakeReviewOpts(options: {
  unitReview?: UnitReviewState;
  openingStockOff?: boolean;
  profile?: ProfileChoice;
  allowFractions?: boolean;
}): ReviewOptions | undefined {
  const { unitReview, openingStockOff, profile, allowFractions } = options;
  // `allowFractions` by itself gives no options, because it has a meaning only together with a
  // profile.
  if (!unitReview && !openingStockOff && !profile) return undefined;
  return {
    ...(unitReview && { unitReview }),
    ...(openingStockOff && { openingStockOff }),
    ...(profile && { intakeFractional: { profile, allowFractions } }),
  };
}

/** The options by which a draft is reviewed, shown and imported alike. */
export const draftReviewOptions = (wizard: WizardState, openingStockOff?: boolean): ReviewOptions | undefined =>
  buildIntakeReviewOpts({
    unitReview: wizard.unitReview,
    openingStockOff,
    profile: wizard.profile,
    allowFractions: wizard.decisions.allowFractions,
  });

/**
 * One confirmed pack with more than one level, not yet published, is enough for "packs", however
 * many single items surround it. Weighed and mixed selling can't be told from this and come out as
 * one of the two.
 */
export const inferProfile = (rows: readonly BulkProductRow[]): IntakeProfile =>
  rows.some((row) => !row.publishedProductId && row.packaging?.confirmed && rowPackaging(row).levels.length > 1)
    ? 'packs'
    : 'single';

/**
 * Rows typed by hand don't make a draft mixed: photo and manual rows give "photo", photo and
 * library rows give "mixed". "manual" is left for drafts with no other source and at least one
 * name, and an empty draft has no source.
 */
export function primarySource(rows: readonly BulkProductRow[]): RowSource | 'mixed' | undefined {
  const sources = new Set(rows.flatMap(({ source }) => (source && source !== 'manual' ? [source] : [])));
  if (sources.size > 1) return 'mixed';
  return [...sources][0] ?? (rows.some(({ name }) => name.trim()) ? 'manual' : undefined);
}

const reviewOf = (context: StageContext, wizard: WizardState): BulkReview =>
  reviewIntakeDraft(
    context.rows,
    context.canAdjustStock,
    context.cleared,
    draftReviewOptions(wizard, context.openingStockOff),
  );

function isSkipped(
  stage: WizardStage,
  profile: IntakeProfile | null,
  context: StageContext,
  wizard: WizardState,
): boolean {
  // As long as no profile is known, the way ends after the first two stages.
  if (!profile) return stage !== 'profile' && stage !== 'source';
  if (stage === 'units') return !needsUnitsStage(profile, context.rows);
  if (stage === 'stock') return wizard.decisions.stockMode === 'none';
  if (stage !== 'columns') return false;
  // Rows from these sources have no columns to match. A list that waits in the matcher opens the
  // stage even so.
  const byHand = ['library', 'photo', 'manual'].includes(context.source ?? '');
  return !context.pendingCsvSelection && !(context.multiColumnImport && !byHand);
}

const COUNTED = { units: 'units', prices: 'price', names: 'other' } as const;

/**
 * The check stage counts every problem and the import stage the rows that are ready, so neither
 * number means work left in that stage. Stages without a bucket, such as stock, count 0.
 */
function countOf(stage: WizardStage, { reasons, ready, buckets }: BulkReview): number {
  if (stage === 'check') return reasons.length;
  if (stage === 'import') return ready.length;
  return stage in COUNTED ? buckets[COUNTED[stage as keyof typeof COUNTED]] : 0;
}

function statusOf(stage: WizardStage, count: number, skipped: boolean, wizard: WizardState): StageEntry['status'] {
  if (skipped) return 'skipped';
  const isOpen = count > 0 && stage !== 'check' && stage !== 'import';
  return stage !== wizard.stage && wizard.visited.includes(stage) && !isOpen ? 'done' : 'todo';
}

/**
 * Pass the review if there is one already; otherwise the whole draft is reviewed for this call.
 */
export function stagesFor(
  profile: ProfileChoice,
  context: StageContext,
  wizard: WizardState,
  review: BulkReview = reviewOf(context, wizard),
): StageEntry[] {
  const effective = resolveEffectiveProfile(context.businessProfile, profile);
  return WIZARD_STAGES.map((stage) => {
    const skipped = isSkipped(stage, effective, context, wizard);
    const count = skipped ? 0 : countOf(stage, review);
    // Missing access outweighs a skipped stage, so stock shows as "blocked" even where no stock
    // was wanted.
    const status = stage === 'stock' && !context.canAdjustStock ? 'blocked' : statusOf(stage, count, skipped, wizard);
    return { stage, label: WIZARD_STAGE_LABELS[stage], status, count };
  });
}

/**
 * The review comes as a function so that the draft is reviewed just for the stage whose answer
 * depends on it.
 */
function blockingTexts(
  stage: WizardStage,
  wizard: WizardState,
  context: StageContext,
  review: () => BulkReview,
): string[] {
  const { decisions } = wizard;
  const when = (condition: unknown, text: string) => (condition ? [text] : []);
  switch (stage) {
    case 'profile':
      // The profile of the business doesn't count here, although the stages fall back on it: this
      // list needs a choice of its own.
      return when(!wizard.profile, 'Choose how you sell most of these products.');
    case 'source':
      return when(!context.catalogId, 'Choose or create a catalog.');
    case 'stock':
      // Leaving `keepsStock` unset counts as keeping stock. An explicit false is needed to lift
      // the questions.
      if (!context.canAdjustStock || context.keepsStock === false) return [];
      if (!decisions.stockMode) return ['Choose whether to add opening stock.'];
      if (decisions.stockMode === 'none') return [];
      // A place belongs to the outlet it was chosen for, so switching outlets asks again. A
      // `storeId` of null is compared as undefined, which keeps a missing outlet equal to itself.
      return [
        ...when(
          !decisions.stockPlace || decisions.stockOutlet !== (context.storeId ?? undefined),
          'Choose where stock goes.',
        ),
        ...when(needsStockUnitDecision(context.rows), 'Choose which unit your stock quantities are counted in.'),
      ];
    case 'columns':
      if (!context.pendingCsvSelection) return [];
      return [context.mappingIssues?.length ? 'Fix column matching before continuing.' : 'Add these rows first.'];
    case 'units': {
      // Here the business's profile does count, so a shop that weighs is asked for its base unit.
      const profile = resolveEffectiveProfile(context.businessProfile, wizard.profile);
      return when(profile === 'weighed' && !decisions.weighedBaseUnit, 'Choose a weighed base unit.');
    }
    case 'import': {
      // Once an import runs or has ended, it no longer matters whether any row is ready.
      const confirming = (wizard.importSession?.phase ?? 'confirm') === 'confirm';
      return when(confirming && !review().ready.length, 'At least one product must be ready before import.');
    }
    default:
      return [];
  }
}

/**
 * Warnings inform without holding anybody back: `canLeave` decides by the blocking texts alone.
 */
function warningTexts(stage: WizardStage, context: StageContext, review: () => BulkReview): string[] {
  if (stage === 'stock' && !context.canAdjustStock) return ['Stock access is not available; opening stock stays off.'];
  if (stage === 'units' && context.rows.some(({ packaging }) => packaging?.ai === 'pending'))
    return ['AI is still checking some pack sizes. You can continue.'];
  if (stage === 'prices') return pricesStageWarningMessages(review(), context.rows);
  if (stage === 'import' && context.isImporting)
    return ['Import is still running. You can stop and review the results.'];
  return [];
}

export function canLeave(
  stage: WizardStage,
  wizard: WizardState,
  context: StageContext,
  given?: BulkReview,
): { ok: boolean; blocking: string[]; warnings: string[] } {
  // A given review has to match these rows and this state, since it is used unchecked in place of
  // a new one.
  const review = () => given ?? reviewOf(context, wizard);
  const blocking = blockingTexts(stage, wizard, context, review);
  return { ok: !blocking.length, blocking, warnings: warningTexts(stage, context, review) };
}

/**
 * What was decided about a list ends with it: after an import, or once the draft is empty, the first new rows find
 * nothing decided. Rows that still wait keep what was chosen for them.
 */
export function beginNextList(
  wizard: WizardState,
  rows: readonly BulkProductRow[],
): { wizard: WizardState; rows: BulkProductRow[] } | null {
  // Published and blank rows don't keep a list open.
  const waiting = rows.filter((row) => !row.publishedProductId && !isBulkRowBlank(row));
  const { isListDone, importSession: _, unitReview, decisions, ...kept } = wizard;
  const isOpen = waiting.length > 0 && !isListDone;
  // Null means that the caller has nothing to change: the list is still going on, or it is empty
  // and nothing was decided. A finished import starts afresh even if rows are waiting.
  if (isOpen || (!isListDone && !unitReview && !Object.keys(decisions).length)) return null;
  // The decisions are cleared below, so whether fractions were allowed has to be passed on now,
  // along with the unit choices of the waiting rows.
  const choices = keepUnitChoices(unitReview, waiting, decisions.allowFractions);
  // If nobody chose a mode, the waiting rows are treated as "add". The outlet goes along just when
  // there is a place, as it says nothing by itself.
  const { stockMode = 'add', stockPlace, stockOutlet } = decisions;
  const stockChoice = { stockMode, ...(stockPlace && { stockPlace, stockOutlet }) };
  // A row that carries a choice from an earlier list keeps it. The set holds the row objects
  // themselves, so it has to be built from the same `rows` that are mapped below.
  const left = new Set(waiting.filter((row) => !row.stockChoice));
  // "none" is carried out at once by removing the stock; any other mode is written on the row,
  // because the wizard forgets it.
  const leftBehind = (row: BulkProductRow) => (stockMode === 'none' ? withoutStock(row) : { ...row, stockChoice });
  // The stage and the profile stay. Stock leaves the visited stages, or it would show as done
  // although its question is open again.
  return {
    wizard: {
      ...kept,
      visited: kept.visited.filter((stage) => stage !== 'stock'),
      decisions: {},
      ...(choices && { unitReview: choices }),
    },
    rows: rows.map((row) => (left.has(row) ? leftBehind(row) : row)),
  };
}

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

/** The state of a draft being opened, also of one from before there was a wizard. */
export function migrateWizardState(document: { wizard?: unknown }, rows: readonly BulkProductRow[]): WizardState {
  const { wizard } = document;
  // A stored state may lack newer fields, so it is laid over the defaults. `visited` must be a
  // list for later lookups, and missing decisions become an empty object.
  if (isRecord(wizard) && 'stage' in wizard) {
    const stored = wizard as Partial<WizardState>;
    return {
      ...defaultWizardState(),
      ...stored,
      visited: Array.isArray(stored.visited) ? stored.visited : [],
      decisions: { ...stored.decisions },
    };
  }
  // Without a name, cost or price in any row there is nothing to resume, and the wizard starts
  // from the beginning.
  if (!rows.some(({ name, cost, price }) => name.trim() || cost || price)) return defaultWizardState();
  // A draft with content opens at the check, where all of its problems are listed, with the stages
  // that led to its rows marked as visited.
  return {
    stage: 'check',
    visited: ['profile', 'source', 'add'],
    decisions: {},
    profile: inferProfile(rows),
    legacyResume: true,
  };
}

function stageBeside(
  step: 1 | -1,
  stage: WizardStage,
  profile: ProfileChoice,
  context: StageContext,
  wizard: WizardState,
) {
  const entries = stagesFor(profile, context, wizard);
  // The entries stand in the order of `WIZARD_STAGES`, so an index fits both. From "add" with
  // columns and units skipped, a step of 1 ends at "prices". Past either end there is no entry,
  // which stops the loop and gives undefined.
  for (let at = WIZARD_STAGES.indexOf(stage) + step; entries[at]; at += step)
    if (entries[at]?.status !== 'skipped') return entries[at]?.stage;
  return undefined;
}

export const nextStage = (stage: WizardStage, profile: ProfileChoice, context: StageContext, wizard: WizardState) =>
  stageBeside(1, stage, profile, context, wizard);

export const previousStage = (stage: WizardStage, profile: ProfileChoice, context: StageContext, wizard: WizardState) =>
  stageBeside(-1, stage, profile, context, wizard);

/**
 * Going back to a stage changes where one is, not the order of the first visits.
 */
export const visitStage = (wizard: WizardState, stage: WizardStage): WizardState => ({
  ...wizard,
  stage,
  visited: wizard.visited.includes(stage) ? wizard.visited : [...wizard.visited, stage],
});
