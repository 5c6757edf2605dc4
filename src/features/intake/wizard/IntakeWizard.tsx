/*
 * Leads through the draft stage by stage. The current stage is kept in the draft's wizard state,
 * while the pending list, errors and open dialogs live in the workbench store. IntakeWizard
 * chooses between the column mapper, the running import and the page of the current stage.
 * useStageFlow moves the stage on when a list, new rows or a business profile arrives, and the
 * footer's buttons move it by hand.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useIsInFront } from '@/components/data/in-front';
import { useCaptureStatus } from '@/components/intake/use-intake-draft';
import { Banner } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { subscribeWizardHardwareBack } from '@/components/navigation/hardware-back';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report';
import type { SheetFilter } from '@/lib/intake/sheet';
import { reviewIndex } from '@/lib/intake/sheet';
import type { WizardStage } from '@/lib/intake/wizard';
import { countOf } from '@/lib/text/count';
import { RowEditor } from '../editor/RowEditor';
import { IntakeDialog, useWorkbenchStyles, WorkbenchButton } from '../kit';
import { resolveIntakeLayout } from '../layout';
import { ColumnMapper } from '../mapper/ColumnMapper';
import { SourceDialogs } from '../table/SourceDialogs';
import { sourcesOf } from '../table/sources';
import { useOpenDraft, useWorkbench, useWorkbenchState } from '../workbench';
import { StagePage } from './StagePage';
import { StageStrip } from './StageStrip';
import { WizardAddStage } from './stages/AddStage';
import { WizardCheckStage } from './stages/CheckStage';
import { WizardImportRunning, WizardImportStage } from './stages/ImportStage';
import { WizardNamesStage } from './stages/NamesStage';
import { WizardPricesStage } from './stages/PricesStage';
import { WizardProfileStage } from './stages/ProfileStage';
import { WizardSourceStage } from './stages/SourceStage';
import { WizardStockStage } from './stages/StockStage';
import { WizardUnitsStage } from './stages/UnitsStage';
import { type IntakeWizardModel, openStage, takeProfile, useIntakeWizard } from './use-intake-wizard';

interface IntakeWizardProps {
  catalogName: string;
  /** Where the catalog is chosen. */
  picker: ReactNode;
  onOpenTable: () => void;
}

/** The draft one question at a time, for whoever does this now and then. */
export function IntakeWizard({ catalogName, picker, onOpenTable }: IntakeWizardProps) {
  const onBack = useSafeBackHandler();
  const window = useWindowDimensions();
  const { wideShell, phone } = resolveIntakeLayout({ wizardMode: true, ...window });
  const model = useIntakeWizard();
  const { wizard, entries, previous } = model;
  // Empty while the column mapper stands in place of the scroll view, which is why the scroll to
  // the top is an optional call.
  const scroll = useRef<ScrollView>(null);
  useStageFlow(model);

  // An effect event, so the back listener sees the latest previous stage without subscribing again
  // at each change. The result says whether there was a stage to go back to; on the first one it
  // is false.
  const goBack = useEffectEvent(() => {
    if (previous) model.open(previous.stage);
    return previous !== undefined;
  });
  const isInFront = useIsInFront();
  // Subscribed only while this screen is in front, so a screen lying over it keeps the back button
  // to itself. What the subscription returns serves as the effect's cleanup.
  useEffect(() => (isInFront ? subscribeWizardHardwareBack(() => goBack()) : undefined), [isInFront]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each stage is read from its top
  useEffect(() => scroll.current?.scrollTo({ y: 0, animated: false }), [wizard.stage]);

  const pending = useWorkbenchState((state) => state.pending);
  const workbench = useWorkbench();
  // The stage tells what came of the list.
  const onAdded = () => openStage(workbench, 'add');
  const busy = useWorkbenchState((state) => state.busy);
  // All three must hold: the stage alone isn't enough, since the draft can stand at 'columns' with
  // no list pending. The mapper gets a fixed area instead of the scroll view, and the notices and
  // footer give way to it.
  const isMapping = wizard.stage === 'columns' && pending !== null && !busy;
  return (
    <ReportScreenLayout
      title="Bulk upload"
      subtitle={`Many products at once, into ${catalogName}`}
      onBack={onBack}
      compactChrome={phone}
      actions={[{ key: 'table', label: 'Open classic table', icon: 'grid-outline', onPress: onOpenTable }]}
      headerExtension={<StageStrip entries={entries} wizard={wizard} wideShell={wideShell} onOpen={model.open} />}
      scrollable={false}
      bodyStyle={own.body}
    >
      {isMapping ? (
        <View style={[own.column, own.mapper]}>
          <ColumnMapper selection={pending} onAdded={onAdded} />
        </View>
      ) : (
        <ScrollView
          ref={scroll}
          keyboardShouldPersistTaps="handled"
          style={own.scroll}
          contentContainerStyle={own.scrolled}
          tabIndex={-1}
        >
          <View style={own.column}>
            <Notices />
            {busy ? <WizardImportRunning /> : <Stage model={model} picker={picker} onOpenTable={onOpenTable} />}
          </View>
        </ScrollView>
      )}
      {isMapping ? null : <Footer model={model} phone={phone} />}
      <OpenRow model={model} />
      <SourceDialogs />
    </ReportScreenLayout>
  );
}

/** Moves on where the person's own action has answered a stage. */
function useStageFlow({ rows }: IntakeWizardModel): void {
  const workbench = useWorkbench();
  // Subscribes to whether a list is pending, not to the list, so a change within it doesn't render
  // this again.
  const isPending = useWorkbenchState(({ pending }) => pending !== null);
  const businessProfile = useWorkbenchState((state) => state.businessProfile);
  const count = rows.length;
  // Starts at the count found on opening, so rows already in the draft don't count as new.
  const before = useRef(count);
  // A function rather than a value: the effects need the stage as it is when they run, which an
  // earlier one may just have changed.
  const stage = () => workbench.draft.latest().wizard.stage;

  // A pending list opens 'columns'. When none is pending, only a wizard still at 'columns' goes
  // back to 'source', so one that has moved on to 'add' stays there. This also runs on opening and
  // catches a draft left at 'columns' whose list is gone.
  const followList = useEffectEvent((isWaiting: boolean) => {
    if (isWaiting) openStage(workbench, 'columns');
    else if (stage() === 'columns') openStage(workbench, 'source');
  });
  useEffect(() => followList(isPending), [isPending]);

  const followRows = useEffectEvent((now: number) => {
    // Going from 0 to 3 rows at 'source' opens 'add'. Removing one, or adding rows in another
    // stage, moves nothing.
    if (now > before.current && stage() === 'source') openStage(workbench, 'add');
    // Recorded whatever the stage, so that after a drop from 3 to 2 the next added row counts as
    // growth again.
    before.current = now;
  });
  useEffect(() => followRows(count), [count]);

  // The business has said how it sells: a new draft doesn't ask again.
  const followBusiness = useEffectEvent((profile: NonNullable<typeof businessProfile>) => {
    const { wizard } = workbench.draft.latest();
    // An answer already in the draft wins, and a person who has left the question isn't pulled
    // away from where they are.
    if (wizard.profile || wizard.stage !== 'profile') return;
    // The profile goes into the draft before the stage moves, so 'source' doesn't open with the
    // question still unanswered.
    takeProfile(workbench, profile);
    openStage(workbench, 'source');
  });
  useEffect(() => {
    if (businessProfile) followBusiness(businessProfile);
  }, [businessProfile]);
}

interface StageProps {
  model: IntakeWizardModel;
  picker: ReactNode;
  onOpenTable: () => void;
}

function Stage({ model, picker, onOpenTable }: StageProps) {
  const workbench = useWorkbench();
  const { width } = useWindowDimensions();
  const { canReadMedia, canUploadMedia } = useWorkbenchState(({ rights }) => rights);
  const { wizard, rows, open } = model;
  // Sets the stage the wizard is to stand at afterwards, then the filter, and leaves for the table
  // last. Called bare, it shows all rows and leaves the wizard at 'check'. The handlers that pass
  // it on wrap it, so that an argument from a press can't land in filter.
  const openTable = (filter: SheetFilter = 'all', stage: WizardStage = 'check') => {
    openStage(workbench, stage);
    workbench.chooseFilter(filter);
    onOpenTable();
  };
  const list = { model, onEditRow: workbench.openRow, onOpenBucketInSheet: (code: SheetFilter) => openTable(code) };
  switch (wizard.stage) {
    case 'profile':
      return <WizardProfileStage model={model} />;
    case 'source': {
      // Only wideTable is taken from this layout. The height is passed as 0, so that flag must not
      // come to depend on it.
      const { wideTable } = resolveIntakeLayout({ wizardMode: true, width, height: 0 });
      // Taking photos needs both media rights, reading and uploading; the gallery needs reading
      // alone.
      const sources = sourcesOf(workbench, {
        canCapture: canReadMedia && canUploadMedia,
        canReadMedia,
        isTable: wideTable,
      });
      // Typing happens in the table, so the table opens first and the source's start runs after
      // it. The stage is set to 'add', where the new rows are shown on the way back.
      const inTable = (start: () => void) => () => {
        openTable('all', 'add');
        start();
      };
      return (
        <WizardSourceStage
          picker={picker}
          sources={sources.map((source) =>
            source.key === 'manual' ? { ...source, start: inTable(source.start) } : source,
          )}
          resumeNote={rows.length ? `This catalog’s draft has ${countOf(rows.length, 'product')} already.` : undefined}
        />
      );
    }
    case 'add':
      return (
        <WizardAddStage
          model={model}
          onAnotherSource={() => open('source')}
          onOpenSheet={() => openTable()}
          onEditRow={workbench.openRow}
        />
      );
    // Seen only without a pending list, since the mapper takes over otherwise. It bridges the
    // moment until useStageFlow goes back to 'source'.
    case 'columns':
      return <StagePage title="Columns" hint="No list waits to be added. Choose one under Start." />;
    case 'units':
      return <WizardUnitsStage {...list} />;
    case 'prices':
      return <WizardPricesStage {...list} onGoToUnits={() => open('units')} />;
    case 'stock':
      return <WizardStockStage model={model} onOpenSheet={() => openTable()} />;
    case 'names':
      return <WizardNamesStage model={model} onOpenTable={() => openTable()} />;
    case 'check':
      return (
        <WizardCheckStage
          model={model}
          onGoToStage={open}
          onOpenTable={(code) => openTable(code)}
          onEditRow={workbench.openRow}
        />
      );
    case 'import':
      return (
        <WizardImportStage
          model={model}
          onFix={() => open('check')}
          onAddMore={() => {
            // Puts the import back to its confirming phase with zero counts before 'add' opens, so
            // the next import doesn't begin with the results of the last. The spread keeps the
            // rest of the wizard's answers.
            const importSession = { phase: 'confirm' as const, confirmedCount: 0, heldAtConfirm: 0 };
            workbench.setWizard((now) => ({ ...now, importSession }));
            open('add');
          }}
        />
      );
  }
}

/** What went wrong, and what the last step has changed. */
function Notices() {
  const { store, capture } = useWorkbench();
  const { saveError } = useOpenDraft();
  const { queueError } = useCaptureStatus(capture);
  const error = useWorkbenchState((state) => state.error);
  const notice = useWorkbenchState((state) => state.notice);
  const photoStatus = useWorkbenchState((state) => state.photoStatus);
  const aiStatus = useWorkbenchState((state) => state.aiStatus);
  const progress = useWorkbenchState((state) => state.progress);
  // The AI status concerns pack sizes, so it shows only in the stages that deal with them;
  // elsewhere it stays in the store unseen.
  const asksPacks = ['add', 'units'].includes(useOpenDraft().state.wizard.stage);
  // Joins what is under way into one banner. An empty part is filtered out first, so a single text
  // carries no stray space. This banner can't be dismissed.
  const working = [photoStatus, progress].filter(Boolean).join(' ');
  return (
    <>
      {[saveError, queueError].filter(Boolean).map((text) => (
        <Banner key={text} tone="danger">
          {text}
        </Banner>
      ))}
      {error ? (
        <Banner tone="danger" onDismiss={() => store.setState({ error: '' })}>
          {error}
        </Banner>
      ) : null}
      {notice ? <Banner onDismiss={() => store.setState({ notice: '' })}>{notice}</Banner> : null}
      {asksPacks && aiStatus ? <Banner onDismiss={() => store.setState({ aiStatus: '' })}>{aiStatus}</Banner> : null}
      {working ? <Banner>{working}</Banner> : null}
    </>
  );
}

function Footer({ model, phone }: { model: IntakeWizardModel; phone: boolean }) {
  const styles = useWorkbenchStyles();
  const { saved } = useOpenDraft();
  const busy = useWorkbenchState((state) => state.busy);
  const { next, previous, leave, open, wizard } = model;
  // What holds the person back comes before what merely warns, and either takes the place of the
  // draft's saving state. The texts only explain: whether Next can be pressed hangs on leave.ok
  // and busy.
  const told = [...leave.blocking, ...leave.warnings];
  const draftState = saved ? 'Draft saved on this device' : 'Saving draft…';
  return (
    <View style={[styles.footer, phone && styles.footerPhone]}>
      <View role="status" style={phone ? null : styles.flex}>
        {(told.length ? told : [draftState]).map((text) => (
          <Hint key={text}>{text}</Hint>
        ))}
      </View>
      <View style={[styles.wrap, phone && own.ends]}>
        {previous ? (
          <WorkbenchButton variant="secondary" title="Back" disabled={busy} onPress={() => open(previous.stage)} />
        ) : null}
        {next && wizard.stage !== 'import' ? (
          <WorkbenchButton
            title={`Next: ${next.label}`}
            disabled={!leave.ok || busy}
            onPress={() => open(next.stage)}
          />
        ) : null}
      </View>
    </View>
  );
}

/** One product in the editor, over the stage, which stays as it is. */
function OpenRow({ model: { rows, review } }: { model: IntakeWizardModel }) {
  const { store } = useWorkbench();
  // Null while the editor is closed, even if a row is still selected, so a selection alone opens
  // nothing.
  const selectedId = useWorkbenchState((state) => (state.isEditorOpen ? state.selectedId : null));
  // Found by id in the current rows at each render, so the editor gets the edited row, and the
  // dialog goes away if the row is removed.
  const row = rows.find(({ id }) => id === selectedId);
  if (!row) return null;
  // The key gives each row an editor of its own; without it, local state typed for one product
  // could carry over to the next.
  return (
    <IntakeDialog fill title={row.name.trim() || 'New product'} onClose={() => store.setState({ isEditorOpen: false })}>
      <RowEditor key={row.id} row={row} reason={reviewIndex(review).reasons.get(row.id)} />
    </IntakeDialog>
  );
}

/**
 * The column is centred and stops at 880. In a scroll view 1200 wide, the padding leaves 1168, so
 * 144 stays free on either side. On the web, minHeight 0 lets the body and the mapper shrink below
 * their content, so that the scrolling happens inside them.
 */
const own = StyleSheet.create({
  body: { minHeight: 0, paddingHorizontal: 0 },
  scroll: { flex: 1 },
  scrolled: { paddingHorizontal: 16, paddingBottom: 24 },
  column: { width: '100%', maxWidth: 880, alignSelf: 'center', gap: 12 },
  mapper: { flex: 1, minHeight: 0, paddingHorizontal: 16, paddingBottom: 12 },
  ends: { justifyContent: 'space-between' },
});
