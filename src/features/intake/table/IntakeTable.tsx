/*
 * Puts the whole bulk upload screen together: sources, filters, the sheet, the row editor, the
 * footer and the dialogs. Nearly everything shown follows from the workbench store and the
 * reviewed draft; children change the store or call the workbench, and the screen draws itself
 * again from the result. An empty draft shows the start panel in place of the sheet. Window size
 * decides where the tools stand and whether the editor opens beside the table or in a dialog.
 */
import { type ReactNode, useDeferredValue, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useCaptureStatus } from '@/components/intake/use-intake-draft';
import { Banner, Card } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report';
import { isRetryableFailure, retryButtonText } from '@/lib/intake/buckets';
import { isBulkRowBlank } from '@/lib/intake/row';
import { reviewIndex, rowsInView } from '@/lib/intake/sheet';
import { RowEditor } from '../editor/RowEditor';
import { IntakeDialog, useWorkbenchStyles } from '../kit';
import { resolveIntakeLayout } from '../layout';
import { ColumnMapper } from '../mapper/ColumnMapper';
import { OpenUnits } from '../questions/UnitQuestions';
import { useOpenDraft, useReviewedDraft, useWorkbench, useWorkbenchState } from '../workbench';
import { BucketBar } from './BucketBar';
import { FilterChips } from './FilterChips';
import { ImportConfirm } from './ImportConfirm';
import { IntakeSheet } from './IntakeSheet';
import { IntakeWorkbenchFooter } from './IntakeWorkbenchFooter';
import { SourceDialogs } from './SourceDialogs';
import { StartPanel } from './StartPanel';
import { sourcesOf } from './sources';
import { ToolsMenu } from './ToolsMenu';

// What was paid tells what some prices are for.
const ALL_UNITS = ['costUnit', 'priceUnit', 'stockUnit'] as const;
/**
 * At the narrowest split of 1280 the editor and the gap of 12 leave at most 888 for the table.
 */
const EDITOR_WIDTH = 380;
/** Room for the table beside the open editor. */
const SPLIT_FROM = 1280;

interface IntakeTableProps {
  catalogName: string;
  /** Where the catalog is chosen. */
  picker?: ReactNode;
  /** Back to the guided way. */
  onOpenGuide: () => void;
}

/** The draft as a table: all rows at once, for whoever knows their way. */
export function IntakeTable({ catalogName, picker, onOpenGuide }: IntakeTableProps) {
  const onBack = useSafeBackHandler();
  const styles = useWorkbenchStyles();
  const window = useWindowDimensions();
  const workbench = useWorkbench();
  const { store } = workbench;
  // Kept here and not in the store, since no other part opens or closes this dialog.
  const [isChoosing, setIsChoosing] = useState(false);
  const layout = resolveIntakeLayout({ wizardMode: false, ...window });

  // Takes the whole state, as most of its fields are used below. A change to a field not used here
  // can therefore redraw the screen too.
  const screen = useWorkbenchState((state) => state);
  const { saved, saveError } = useOpenDraft();
  const { queueError } = useCaptureStatus(workbench.capture);
  const { draft, review } = useReviewedDraft();
  const { rows } = draft;
  const { filter, query, busy } = screen;
  // A page of rows takes a moment to draw, in which typing and taps go on.
  const view = {
    filter: useDeferredValue(filter),
    query: useDeferredValue(query),
    held: useDeferredValue(screen.held),
  };
  const { canReadMedia, canUploadMedia } = screen.rights;
  // Capturing needs both rights. Reading alone is still passed on, for sources that need no more.
  const canCapture = canReadMedia && canUploadMedia;
  const sources = sourcesOf(workbench, { canCapture, canReadMedia, isTable: layout.wideTable });
  // Also true for a draft with no rows, as `every` holds on an empty list. The isTyping flag keeps
  // the table up while its rows are still blank; otherwise the start panel would take its place.
  const isEmpty = !screen.isTyping && rows.every(isBulkRowBlank);

  // Looked up by id on each draw, so the editor goes away by itself if its row is no longer in the
  // draft. The search runs over the whole draft, so a row that leaves the current filter while
  // being edited stays open.
  const selected = screen.isEditorOpen ? rows.find(({ id }) => id === screen.selectedId) : undefined;
  const isSplit = window.width >= SPLIT_FROM;
  const closeEditor = () => store.setState({ isEditorOpen: false });
  // The key mounts a new editor for another row, so nothing half typed carries over. It gets its
  // own way to close only beside the table; in a dialog, the dialog closes it.
  const editor = selected && (
    <RowEditor
      key={selected.id}
      row={selected}
      reason={reviewIndex(review).reasons.get(selected.id)}
      onClose={isSplit ? closeEditor : undefined}
    />
  );
  // Failed rows that may be tried again. The button text gets this together with the number of all
  // failed ones, as the two can differ.
  const retryable = rows.filter(isRetryableFailure).length;
  const notes = [screen.photoStatus, screen.progress].filter(Boolean);

  // On a phone they would leave the rows a slit.
  const scrollsHead = layout.phone || layout.scrollHeaderWithSheet;
  // Made once and placed in one of two spots: beside the tools menu on a phone, where the chips
  // have a line to themselves, or under the chips elsewhere.
  const bucket = <BucketBar filter={filter} draft={draft} review={review} />;
  // With an empty draft this is just the catalog picker and the banners. Inside the list it needs
  // its own padding, hence `scrolled`. Of the three errors only the last, index 2, can be
  // dismissed: it lives in the store and is cleared there, while the other two come from saving
  // and the capture queue.
  const tools = (
    <View style={[own.tools, scrollsHead && !isEmpty && own.scrolled]}>
      {isEmpty ? picker : null}
      {isEmpty ? null : (
        <>
          {layout.phone ? <FilterChips filter={filter} rows={rows} review={review} /> : null}
          <View style={styles.between}>
            <View style={styles.flex}>
              {layout.phone ? bucket : <FilterChips filter={filter} rows={rows} review={review} />}
            </View>
            <ToolsMenu
              draft={draft}
              sources={sources.filter(({ isRare }) => isRare)}
              disabled={busy || screen.uploading}
              onChangeCatalog={() => setIsChoosing(true)}
            />
          </View>
          {layout.phone ? null : bucket}
          <OpenUnits isCompact rows={rows} units={ALL_UNITS} />
        </>
      )}
      {[saveError, queueError, screen.error].map((text, at) =>
        text ? (
          <Banner key={text} tone="danger" onDismiss={at === 2 ? () => store.setState({ error: '' }) : undefined}>
            {text}
          </Banner>
        ) : null,
      )}
      {screen.notice ? <Banner onDismiss={() => store.setState({ notice: '' })}>{screen.notice}</Banner> : null}
      {screen.aiStatus ? <Banner onDismiss={() => store.setState({ aiStatus: '' })}>{screen.aiStatus}</Banner> : null}
      {notes.length ? <Banner>{notes.join(' ')}</Banner> : null}
    </View>
  );
  // The tools appear in exactly one place: in the list's header when they scroll and there are
  // rows, otherwise in the screen's header. The screen itself scrolls only when empty, because the
  // list does its own scrolling. Everyday sources become header actions and rare ones go to the
  // tools menu, but the start panel gets both. A new search returns to page 0, as the old page may
  // not exist in the result. An import is being confirmed while `confirming` isn't null; null
  // retry ids inside it mean a first import.
  return (
    <ReportScreenLayout
      title="Bulk upload"
      subtitle={`Many products at once, into ${catalogName}`}
      onBack={onBack}
      compactChrome={layout.compactHeight || layout.phone}
      actions={[
        ...(isEmpty ? [] : sources.filter(({ isRare }) => !isRare)).map(({ key, short, icon, start }) => ({
          key,
          label: short,
          icon,
          disabled: busy || screen.uploading,
          onPress: start,
        })),
        { key: 'guide', label: 'Step by step', icon: 'footsteps-outline', onPress: onOpenGuide },
      ]}
      searchQuery={query}
      onSearchChange={isEmpty ? undefined : (text) => store.setState({ query: text, page: 0 })}
      searchPlaceholder="Search name, SKU or barcode"
      scrollable={isEmpty}
      bodyStyle={own.body}
      headerExtension={scrollsHead && !isEmpty ? undefined : tools}
    >
      {isEmpty ? (
        <StartPanel sources={sources} />
      ) : (
        <View style={styles.flex}>
          <View style={own.panes}>
            <IntakeSheet
              wizard={draft.wizard}
              rows={rowsInView(rows, review, view)}
              review={review}
              isTable={layout.wideTable}
              isNarrow={Boolean(editor) && isSplit}
              header={scrollsHead ? tools : undefined}
            />
            {editor && isSplit ? (
              <Card padded={false} style={own.editor}>
                {editor}
              </Card>
            ) : null}
          </View>
          <IntakeWorkbenchFooter
            styles={styles}
            phone={layout.phone}
            saved={saved}
            review={review}
            run={screen.run}
            stopping={screen.stopping}
            requestStop={workbench.requestStop}
            busy={busy}
            uploading={screen.uploading}
            saveError={saveError}
            retryCount={retryable}
            retryText={retryButtonText(retryable, review.buckets.failed)}
            filter={filter}
            rows={rows}
            askRetry={workbench.askRetry}
            onImport={workbench.askImport}
          />
        </View>
      )}

      {editor && !isSplit ? (
        <IntakeDialog fill title={selected?.name.trim() || 'New product'} onClose={closeEditor}>
          {editor}
        </IntakeDialog>
      ) : null}
      {isChoosing ? (
        <IntakeDialog title="Another catalog or outlet" onClose={() => setIsChoosing(false)}>
          <Hint>Each catalog has a draft of its own. This one stays as it is until you come back.</Hint>
          {picker}
        </IntakeDialog>
      ) : null}
      {screen.pending ? (
        <IntakeDialog
          fill
          title="Match the columns"
          holds="The list isn’t added yet."
          onClose={() => workbench.setPending(null)}
        >
          <ColumnMapper selection={screen.pending} />
        </IntakeDialog>
      ) : null}
      <SourceDialogs />
      <ImportConfirm
        open={screen.confirming !== null}
        retryIds={screen.confirming?.retryIds ?? null}
        onClose={() => store.setState({ confirming: null })}
        onConfirm={(ids) => void workbench.publish(ids)}
        styles={styles}
        review={review}
        catalogCheck={screen.catalogCheck}
      />
    </ReportScreenLayout>
  );
}

/**
 * minHeight 0 lets body and panes shrink below their content, so the list scrolls within them and
 * the footer stays in view.
 */
const own = StyleSheet.create({
  tools: { gap: 8 },
  scrolled: { padding: 12 },
  body: { minHeight: 0 },
  panes: { flex: 1, minHeight: 0, flexDirection: 'row', gap: 12 },
  editor: { width: EDITOR_WIDTH, overflow: 'hidden' },
});
