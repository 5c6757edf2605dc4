/*
 * Leads a price session through its steps, drawing the page that `step` in the session's store
 * calls for. The pages read that store and call the session's methods; they keep no copy of the
 * prices, so a step can be left and drawn again without loss. The currency is settled above them
 * and handed both to the components, through `PriceCurrency`, and to the session. Review and save
 * share the session's `busy`, which decides what may be pressed.
 */
import { useEffect } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { useServerData } from '@/components/data';
import { Banner, Button } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { Hint } from '@/components/kit/Words';
import { PageWithin } from '@/components/navigation/PageWithin';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { ReportScreenLayout } from '@/components/report';
import { failureReasons } from '@/lib/pricing/session/batches';
import { opMessage, opNumber, writeOpNumber } from '@/lib/pricing/session/op-value';
import { countReview } from '@/lib/pricing/session/review';
import { narrowUnits, type UnitScope } from '@/lib/pricing/session/rows';
import type { PriceRow } from '@/lib/pricing/session/saving';
import { formatCount } from '@/lib/text/count';
import { listMerchantCatalogs, type MerchantCatalog } from '@/services/catalog/business-api-service';
import { useThemeColor } from '@/theme/theme-store';
import { AdjustPricesForm } from './AdjustPricesForm';
import { BookCells } from './BookCells';
import { BuyCostBanner, BuyCostCard } from './BuyCosts';
import { KeptList } from './KeptList';
import { Foot, PriceCurrency } from './parts';
import { costsOf, type PriceSession, reviewOf } from './price-session';
import { ReviewList } from './ReviewList';
import { SaveProgress } from './SaveProgress';
import { SelectProductsStep } from './SelectProductsStep';
import { SingleUnits } from './SingleUnits';

interface PriceSessionPagesProps {
  session: PriceSession;
  title: string;
  /** Whose prices these are. */
  about?: string;
  merchantId: string;
  /** A price book has its one; else any may be chosen. */
  catalogId?: string;
  onLeave(): void;
}

/** From the pick of the products to what became of their new prices, in the money of the catalog. */
export function PriceSessionPages(props: PriceSessionPagesProps) {
  const { session, merchantId, catalogId } = props;
  const { data } = useServerData(`merchant-catalogs:${merchantId}`, () => listMerchantCatalogs(merchantId));
  // The given catalog, or the default one if none is given. Where neither is found the first in
  // the list stands in, and while the list is loading there is none.
  const catalog = data?.find(({ id, is_default }) => (catalogId ? id === catalogId : is_default)) ?? data?.[0];
  const priced = useStore(session.state, ({ rows }) => rows[0]?.currency_code);
  // The currency of the loaded rows goes before that of the catalog, since those are the prices
  // being changed. Until either is known it is null.
  const currency = priced ?? catalog?.currency_code ?? null;
  // The session lives outside React and can't read the context, so it is told separately, after
  // drawing and again whenever the currency changes.
  useEffect(() => session.setCurrency(currency), [session, currency]);
  return (
    <PriceCurrency value={currency}>
      <Pages {...props} catalogs={catalogId === undefined ? data : undefined} />
    </PriceCurrency>
  );
}

interface PagesProps extends PriceSessionPagesProps {
  catalogs?: readonly MerchantCatalog[];
}

/**
 * `pick` gathers the merchant, the catalog and the choice of catalogs. The first step takes them
 * all; the save step needs just the merchant.
 */
function Pages({ session, title, about, onLeave, ...pick }: PagesProps) {
  const { step, rows, picked } = useStore(session.state);
  // Asked of the session while drawing, it would be remembered: the session itself stays the same.
  const hasEdits = useStore(session.state, () => session.hasEdits());
  useLeaveQuestion({ isAsked: hasEdits, message: 'Some new prices aren’t saved yet.' });
  // In these steps going back means one step back in the session. In `pick` and `save` there is no
  // step to close, so back leaves the screen.
  const isBetween = step === 'adjust' || step === 'single' || step === 'review';
  const closeStep = isBetween ? session.back : undefined;
  const head = { title, subtitle: about, onBack: closeStep ?? onLeave };
  // This return must stay below the hooks above, or their number would change between the first
  // step and the next.
  if (step === 'pick') return <SelectProductsStep session={session} head={head} {...pick} />;

  // Counts what was picked as products and what was loaded as units: two products with five rows
  // give "2 products · 5 units".
  const size = `${formatCount(picked.length)} ${picked.length === 1 ? 'product' : 'products'} · ${formatCount(rows.length)} ${rows.length === 1 ? 'unit' : 'units'}`;
  return (
    <PageWithin onClose={closeStep}>
      <ReportScreenLayout {...head} subtitle={[about, size].filter(Boolean).join(' · ')} scrollable={false}>
        {step === 'adjust' ? <AdjustStep session={session} /> : null}
        {step === 'single' ? (
          session.editor.kind === 'book' ? (
            <BookCells session={session} />
          ) : (
            <SingleUnits session={session} />
          )
        ) : null}
        {step === 'review' ? <ReviewStep session={session} /> : null}
        {step === 'save' ? <SaveStep session={session} merchantId={pick.merchantId} onDone={onLeave} /> : null}
      </ReportScreenLayout>
    </PageWithin>
  );
}

function AdjustStep({ session }: { session: PriceSession }) {
  const { op, rows, scope, startValue, busy, currency } = useStore(session.state);
  const { tone } = opMessage(op, writeOpNumber(op), currency);
  // Both tests are needed: the first turns away a number that is NaN or infinite, the second one
  // that is finite but for which the message is an error.
  const canPreview = Number.isFinite(opNumber(op)) && tone !== 'error';
  // The units left after the scope is applied, not all that were loaded: of ten rows a scope that
  // fits four gives "For 4 units".
  const units = narrowUnits(rows, scope).length;
  return (
    <>
      <ScrollView style={styles.fill} keyboardShouldPersistTaps="handled">
        <AdjustPricesForm
          op={op}
          onChangeOp={session.setOp}
          startValue={startValue}
          onChangeStartValue={session.editor.kind === 'book' ? session.setStartValue : undefined}
          loading={busy !== null}
          canPreview={canPreview}
          onSubmit={session.review}
        >
          <ScopeSelect rows={rows} scope={scope} onChange={session.setScope} />
        </AdjustPricesForm>
      </ScrollView>
      <Foot
        title={`For ${formatCount(units)} ${units === 1 ? 'unit' : 'units'}`}
        hint="Nothing is saved before you have seen it."
        back={{ title: 'Back', onPress: session.back }}
        next={{ title: 'Preview', disabled: !canPreview, onPress: session.review }}
      />
    </>
  );
}

interface ScopeSelectProps {
  rows: readonly PriceRow[];
  scope: UnitScope;
  onChange(scope: UnitScope): void;
}

function ScopeSelect({ rows, scope, onChange }: ScopeSelectProps) {
  // One entry for each unit id, in the order in which the rows first bring it; if labels differ
  // for one id, the last is shown.
  const names = new Map(rows.map(({ uom_id, unit_label }) => [uom_id, unit_label]));
  // With a single unit in all the rows each scope would come to much the same, so there is no
  // choice to offer.
  if (names.size < 2) return null;
  const scopes: { label: string; scope: UnitScope }[] = [
    { label: 'All units', scope: { kind: 'all_units' } },
    { label: 'Each product’s default unit', scope: { kind: 'default_unit' } },
    ...[...names].map(([uom_id, name]) => ({ label: `Only ${name}`, scope: { kind: 'unit', uom_id } as const })),
  ];
  // A scope is an object, and two equal ones aren't the same to `===`, so the select works with
  // their JSON text. That text depends on the order of the keys: a unit scope made elsewhere must
  // put `kind` before `uom_id` to be shown as selected. A value that fits no option leaves the
  // scope as it is.
  return (
    <FilterSelect
      fill
      label="Units"
      value={JSON.stringify(scope)}
      options={scopes.map((one) => ({ value: JSON.stringify(one.scope), label: one.label }))}
      onChange={(value) => onChange(scopes.find((one) => JSON.stringify(one.scope) === value)?.scope ?? scope)}
    />
  );
}

function ReviewStep({ session }: { session: PriceSession }) {
  const state = useStore(session.state);
  const { kind } = session.editor;
  const rows = reviewOf(kind, state);
  const counts = countReview(rows);
  // Costs can change only along with catalog prices; for a book the list is empty and neither card
  // nor banner appears.
  const costs = kind === 'catalog' ? costsOf(state) : [];
  const saving = state.busy === 'saving';
  const save = () => void session.save();
  // With costs but not a single price row, a review list would be empty, so the costs get a page
  // of their own.
  if (costs.length > 0 && rows.length === 0) {
    return (
      <BuyCostCard
        changes={costs}
        saving={saving}
        onSave={save}
        onToggle={session.toggleExcluded}
        onBack={session.back}
      />
    );
  }
  // No price is changed and none is invalid, so any costs are the only thing to save. They are
  // then left to the banner and not counted in the list's own button, which stays disabled at 0.
  // Otherwise they go along with the prices: three changed prices and two costs, one of them left
  // out, make "Save 4".
  const isAlone = counts.changed === 0 && counts.invalid === 0;
  return (
    <ReviewList
      editor={kind}
      rows={rows}
      counts={counts}
      conflicts={state.conflicts}
      showIssuesOnly={state.issuesOnly}
      onToggleShowIssues={() => session.setIssuesOnly(!state.issuesOnly)}
      onEditProposed={session.editProposed}
      onToggleExclude={session.toggleExcluded}
      onExcludeAll={session.excludeAll}
      onResetAll={session.resetReview}
      onBack={session.back}
      onSave={save}
      saving={saving}
      otherChanges={isAlone ? 0 : costs.filter(({ excluded }) => !excluded).length}
      banner={
        costs.length > 0 ? <BuyCostBanner changes={costs} saving={saving} onSave={save} isAlone={isAlone} /> : null
      }
    />
  );
}

function SaveStep({ session, merchantId, onDone }: { session: PriceSession; merchantId: string; onDone(): void }) {
  const { progress, busy, mode, sent } = useStore(session.state);
  const colors = useThemeColor();
  const isBook = session.editor.kind === 'book';
  const saving = busy === 'saving';
  // The same call serves after conflicts and after plain failures. Failures without conflicts get
  // the extra button below, which waits until the session is no longer busy; with conflicts the
  // way back is the handler given to `SaveProgress`.
  const goBack = () => void session.reviewConflicts();
  // Built here but drawn by `KeptList` as its header, so that the outcome and the old prices that
  // stay scroll as one list.
  const outcome = (
    <View style={styles.save}>
      <SaveProgress
        {...progress}
        saving={saving}
        reasons={failureReasons(sent?.results ?? [])}
        onRetry={() => void session.retry()}
        onReviewConflicts={goBack}
        onDone={onDone}
      />
      {busy === 'reloading' ? (
        <Banner>
          <View style={styles.line}>
            <ActivityIndicator size="small" color={colors.primary} />
            <Hint>Reloading latest prices for conflicted items…</Hint>
          </View>
        </Banner>
      ) : null}
      {!saving && progress.failed > 0 && progress.conflicts === 0 ? (
        <Button
          variant="outline"
          title={isBook && mode === 'single' ? 'Back to edit prices' : 'Back to review'}
          accessibilityLabel="Back to edit unsaved prices"
          disabled={busy !== null}
          onPress={goBack}
          style={styles.centred}
        />
      ) : null}
    </View>
  );
  // Drawn from the start of the save, not just at its end, so the progress stays in place while
  // the list fills in below it.
  return <KeptList session={session} merchantId={merchantId} header={outcome} />;
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  save: { gap: 12, paddingVertical: 12 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  centred: { alignSelf: 'center' },
});
