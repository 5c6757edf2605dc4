/*
 * Opens the import draft of one person for one catalog and shows it as a guide or as a table.
 * BulkProductAddScreen finds the catalog, its currency and the kept draft; until these are there
 * it shows the picker or a loading state. OpenDraft then settles which outlet gets the stock,
 * builds the workbench with it and shares that by context with both faces. The `view` parameter in
 * the address picks the face.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useStore } from 'zustand';
import { useDraftView, useIntakeDraft } from '@/components/intake/use-intake-draft';
import { Banner, Button } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useLeaveQuestion } from '@/components/navigation/use-leave-question';
import { MerchantOutletPickerChips } from '@/components/organisation/merchant-chrome';
import type { usePriceBookOutletId } from '@/components/organisation/use-partners-scope';
import { PlaceOf, useOutletPlace, usePlace } from '@/components/place';
import { ReportScreenLayout } from '@/components/report';
import { noStockText } from '@/lib/intake/opening-stock';
import { REOPENED_MESSAGE } from '@/services/catalog/intake/draft';
import type { KeptDraft } from '@/services/catalog/intake/kept-draft';
import { CatalogPicker } from './catalog/CatalogPicker';
import { type TargetCatalog, useTargetCatalog } from './catalog/use-target-catalog';
import { IntakeTable } from './table/IntakeTable';
import { IntakeWizard } from './wizard/IntakeWizard';
import { type IntakeRights, useIntakeWorkbench, WorkbenchContext } from './workbench';

const TITLE = 'Bulk upload';
/** The address says which face of the draft is shown: the guided way, or with this the table. */
const TABLE = 'table';

interface BulkProductAddScreenProps {
  merchantId: string;
  userId: string;
  outlet: Pick<ReturnType<typeof usePriceBookOutletId>, 'storeId' | 'storeName' | 'choices' | 'chooseOutlet'>;
  rights: IntakeRights;
}

/** A draft belongs to one person, for one catalog. */
export function BulkProductAddScreen({ merchantId, userId, ...place }: BulkProductAddScreenProps) {
  const onBack = useSafeBackHandler();
  const target = useTargetCatalog(merchantId, userId);
  const { selectedId } = target;
  const sellerPlace = useOutletPlace(selectedId && target.sellers[selectedId]?.[0]);
  const here = usePlace();
  // The outlets that sell from it are known later, when somebody may be typing already.
  const currency = target.catalogs.find(({ id }) => id === selectedId)?.currency_code ?? here.currencyCode;
  // The scope names person, merchant and catalog, so a change in one of them asks for another
  // draft. Without a selected catalog there is no scope.
  const draft = useIntakeDraft(selectedId && `${userId}:${merchantId}:${selectedId}`, currency);
  // The key carries scope and currency: when either changes, OpenDraft is mounted anew and its
  // state from the former draft is not carried over.
  if (selectedId && draft)
    return (
      <PlaceOf place={sellerPlace}>
        <OpenDraft
          key={`${draft.scope} ${draft.currency}`}
          draft={draft}
          merchantId={merchantId}
          catalogId={selectedId}
          target={target}
          {...place}
        />
      </PlaceOf>
    );
  // A selected catalog whose draft is not there yet counts as loading; the picker waits until the
  // catalogs are fetched.
  return (
    <ReportScreenLayout
      title={TITLE}
      onBack={onBack}
      loading={Boolean(selectedId) || target.fetching}
      headerExtension={target.fetching ? null : <CatalogPicker target={target} />}
    />
  );
}

interface OpenDraftProps extends Omit<BulkProductAddScreenProps, 'userId'> {
  draft: KeptDraft;
  catalogId: string;
  target: TargetCatalog;
}

/** The stock of an import goes to one outlet, which has to sell from the catalog. */
function useStockOutlet(
  { storeId, storeName, choices, chooseOutlet }: OpenDraftProps['outlet'],
  sellers?: readonly string[],
) {
  // While the sellers are unknown, every choice is offered.
  const offered = choices.filter(({ id }) => !sellers || sellers.includes(id));
  // The open outlet is kept if it is on offer, else the first on offer takes its place: with
  // choices A, B and C, B open and sellers A and C, the stock goes to A.
  const chosen = offered.find(({ id }) => id === storeId) ?? offered[0];
  // False when the sellers are known, the open outlet is not among them and no choice is either.
  // An open outlet that sells but is missing from the choices still counts.
  const keepsStock = !sellers || !storeId || sellers.includes(storeId) || chosen !== undefined;
  // Without a chosen outlet the open one is passed on all the same, so keepsStock has to be read
  // along with storeId.
  return {
    keepsStock,
    storeId: chosen?.id ?? storeId,
    storeName: chosen?.name ?? storeName,
    picker: (
      <>
        <MerchantOutletPickerChips
          label="Stock goes to"
          outlets={offered}
          selectedId={chosen?.id ?? null}
          onSelect={chooseOutlet}
        />
        {keepsStock ? null : (
          <Banner tone="warning">
            {`${noStockText(storeName)} Import without stock, or open an outlet that does.`}
          </Banner>
        )}
      </>
    ),
  };
}

function OpenDraft({ draft, target, outlet, ...place }: OpenDraftProps) {
  const onBack = useSafeBackHandler();
  const { loaded, saveError, isElsewhere } = useDraftView(draft);
  const { view } = useLocalSearchParams<{ view?: string }>();
  const { picker: outletPicker, ...stockOutlet } = useStockOutlet(outlet, target.sellers[place.catalogId]);
  const catalog = target.catalogs.find(({ id }) => id === place.catalogId);
  // The outlet that gets the stock is not counted among the choosing ones.
  const choosingOutlets = (catalog?.choosing_stores ?? []).filter(({ id }) => id !== stockOutlet.storeId).length;
  // The workbench is made above both faces, so switching between guide and table keeps it.
  const workbench = useIntakeWorkbench(draft, {
    ...place,
    ...stockOutlet,
    choosingOutlets,
    wizardMode: view !== TABLE,
  });
  useLeaveQuestion({
    isAsked: useStore(workbench.store, ({ busy }) => busy),
    message: 'The import is still running, and would stop here.',
  });
  const picker = (
    <>
      <CatalogPicker target={target} />
      {outletPicker}
    </>
  );
  const catalogName = catalog?.name ?? 'your catalog';
  const name = stockOutlet.storeName ? `${catalogName} · stock at ${stockOutlet.storeName}` : catalogName;
  // As long as `loaded` holds, the draft stays on screen, even with saveError or isElsewhere set.
  if (loaded)
    return (
      <WorkbenchContext value={workbench}>
        {view === TABLE ? (
          <IntakeTable catalogName={name} picker={picker} onOpenGuide={() => router.setParams({ view: undefined })} />
        ) : (
          <IntakeWizard catalogName={name} picker={picker} onOpenTable={() => router.setParams({ view: TABLE })} />
        )}
      </WorkbenchContext>
    );
  // Nothing loaded and nothing wrong means the draft is still on its way.
  if (!saveError && !isElsewhere) return <ReportScreenLayout title={TITLE} onBack={onBack} loading />;
  // What is left is a draft that could not be opened. One held in another tab gets no button, as
  // it opens by itself; after an error, reclaim is offered under a title that depends on the
  // message.
  return (
    <ReportScreenLayout title={TITLE} onBack={onBack} headerExtension={picker}>
      {isElsewhere ? (
        <Banner tone="warning" title="This draft is open in another tab">
          Go on there, or close it: the draft then opens here by itself, with everything in it.
        </Banner>
      ) : (
        <>
          <Banner tone="danger">{saveError}</Banner>
          <Button
            variant="outline"
            title={saveError === REOPENED_MESSAGE ? 'Go on here' : 'Try again'}
            onPress={draft.reclaim}
          />
        </>
      )}
    </ReportScreenLayout>
  );
}
