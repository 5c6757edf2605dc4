/*
 * Mounts the dialogs in which products are pasted, photographed or picked. Each hangs on a field
 * of the workbench store, which the start functions of sourcesOf set and the dialogs' closing
 * resets. A page that offers those sources has to render this too, or they would open nothing.
 */
import { ProductMediaPickerModal } from '@/components/catalog/media-library/ProductMediaPickerModal';
import { CameraDialog } from '../camera/CameraDialog';
import { IntakeLibraryBrowser } from '../library';
import { useWorkbench, useWorkbenchState } from '../workbench';
import { PasteDialog } from './PasteDialog';

/** What the ways to bring products in open over the page. */
export function SourceDialogs() {
  const { store, merchantId, readAssets } = useWorkbench();
  const storeId = useWorkbenchState((state) => state.storeId);
  // Null means closed. An empty string is an open dialog with nothing typed yet, so a truthiness
  // test would never open it.
  const pasteText = useWorkbenchState((state) => state.pasteText);
  const isLibraryOpen = useWorkbenchState((state) => state.isLibraryOpen);
  const isGalleryOpen = useWorkbenchState((state) => state.isGalleryOpen);
  const isCameraOpen = useWorkbenchState((state) => state.isCameraOpen);
  return (
    <>
      {pasteText === null ? null : <PasteDialog text={pasteText} />}
      {isLibraryOpen ? <IntakeLibraryBrowser onClose={() => store.setState({ isLibraryOpen: false })} /> : null}
      {isCameraOpen ? <CameraDialog /> : null}
      <ProductMediaPickerModal
        visible={isGalleryOpen}
        storeId={storeId}
        merchantId={merchantId}
        onClose={() => store.setState({ isGalleryOpen: false })}
        onSelectSeveral={readAssets}
      />
    </>
  );
}
