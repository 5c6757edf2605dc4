/*
 * Shows a product's photos and offers the steps that fit their present state, from adding and
 * uploading to processing, reading and linking. Each button is derived from the row, the user's
 * rights and the workbench state, so nothing but the open gallery dialog is remembered here. Photo
 * changes go through `capture`, whose failures are put into the store's shared error, while
 * picking, processing, reading and linking are handed to the workbench.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { ProductMediaPickerModal } from '@/components/catalog/media-library/ProductMediaPickerModal';
import { IntakePhoto } from '@/components/intake/IntakePhoto';
import { useCaptureStatus } from '@/components/intake/use-intake-draft';
import { Banner } from '@/components/kit';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { canProcessPhotos } from '@/lib/intake/buckets';
import { capturePhotos, captureSummary } from '@/lib/intake/capture-photos';
import { isPhotoReading } from '@/lib/intake/editing';
import type { BulkProductRow } from '@/lib/intake/row';
import { messageOr } from '@/lib/values/error-message';
import { useWorkbenchStyles, WorkbenchButton } from '../kit';
import { useWorkbench, useWorkbenchState } from '../workbench';
import { isLinking } from '../workbench/cleanup';
import { UNSAVED_PHOTO } from '../workbench/photos';

/**
 * Checked before a photo is added: with two the add buttons still show, with three they disappear.
 */
const MOST_PHOTOS = 3;

/** A product's photos, and how far the server is with reading them. */
export function PhotoSection({ row, disabled }: { row: BulkProductRow; disabled: boolean }) {
  const styles = useWorkbenchStyles();
  const workbench = useWorkbench();
  const { capture, draft, store, merchantId } = workbench;
  const { canReadMedia, canUploadMedia } = useWorkbenchState(({ rights }) => rights);
  const storeId = useWorkbenchState((state) => state.storeId);
  const uploading = useWorkbenchState((state) => state.uploading);
  const queueing = useWorkbenchState((state) => state.queueing);
  const { isSaving } = useCaptureStatus(capture);
  const [isChoosing, setIsChoosing] = useState(false);
  const photos = capturePhotos(row);
  // Stands below all hooks, since React needs the same hooks in the same order on each render. An
  // imported product keeps the section only if it has photos to show.
  if (!canReadMedia || (row.publishedProductId && !photos.length)) return null;

  // Uploading and queueing block the buttons here even while the rest of the editor stays usable.
  const isBusy = disabled || uploading || queueing;
  // Photos can't be added or removed once the product is imported or while they are being read.
  // The buttons for processing and reading don't depend on this; they go by the row's own state.
  const isOpen = !row.publishedProductId && !isPhotoReading(row);
  // The handlers don't wait for the work, so a rejection has to be caught here to reach the user
  // through the store's error.
  const run = (work: Promise<void>) =>
    void work.catch((error) => store.setState({ error: messageOr(error, 'Could not save photos.') }));
  const state = row.extraction?.state;
  // A failed photo that isn't `secured` doesn't bring up "Upload again".
  const failed = photos.some((photo) => photo.status === 'failed' && photo.secured);
  // Empty entries are dropped, and the `Set` below merges equal ones: two photos that failed with
  // the same message give one line. That also keeps the lines unique as React keys.
  const told = [captureSummary(row), row.capture?.queueError, ...photos.map(({ error }) => error)].filter(Boolean);
  const button = (title: string, onPress: () => void, variant: 'secondary' | 'outline' = 'secondary') => (
    <WorkbenchButton variant={variant} title={title} disabled={isBusy} onPress={onPress} />
  );
  // Resuming, reading again and pausing all call `retryIntakeImage` with the row; only the title
  // changes with `state`. They need a `jobId`, and as the states they test for differ, no more
  // than one of them shows at a time.
  return (
    <>
      <SectionHeading inCard>Photos</SectionHeading>
      {photos.length ? (
        <View style={styles.wrap}>
          {photos.map((photo, at) => (
            <View key={photo.id} style={own.photo}>
              <IntakePhoto photo={photo} scope={draft.scope} style={own.picture} label={`Photo ${at + 1}`} />
              {isOpen ? (
                <WorkbenchButton
                  variant="ghost"
                  title="Remove"
                  accessibilityLabel={`Remove photo ${at + 1}`}
                  disabled={isBusy}
                  onPress={() => run(capture.removePhoto(row.id, photo.id))}
                />
              ) : null}
            </View>
          ))}
        </View>
      ) : null}
      {[...new Set(told)].map((line) => (
        <Text key={line} style={styles.muted}>
          {line}
        </Text>
      ))}
      {isSaving && !uploading ? (
        <>
          <Banner tone="warning">{UNSAVED_PHOTO}</Banner>
          <View style={styles.wrap}>
            {button('Save again', () => run(capture.savePhoto(null).then(() => {})), 'outline')}
            {button('Discard photo', () => run(capture.discardPending()))}
          </View>
        </>
      ) : null}
      <View style={styles.wrap}>
        {isOpen && photos.length < MOST_PHOTOS ? (
          <>
            {canUploadMedia ? button('Take photo', () => void workbench.uploadPhotos(true, row)) : null}
            {canUploadMedia ? button('Choose photo', () => void workbench.uploadPhotos(false, row)) : null}
            {button('From gallery', () => setIsChoosing(true))}
          </>
        ) : null}
        {canProcessPhotos(row)
          ? button('Process photos', () => void workbench.processPhotos([row.id]), 'outline')
          : null}
        {row.capture?.processRequested && state === 'staged'
          ? button('Don’t process yet', () => run(capture.cancelProcessing(row.id)))
          : null}
        {failed ? button('Upload again', () => run(capture.retryUploads(row.id))) : null}
        {row.extraction?.jobId && state === 'paused'
          ? button('Resume reading', () => void workbench.retryIntakeImage(row))
          : null}
        {row.extraction?.jobId && state === 'failed'
          ? button('Read again', () => void workbench.retryIntakeImage(row))
          : null}
        {row.extraction?.jobId && ['queued', 'processing', 'retry'].includes(state ?? '')
          ? button('Pause reading', () => void workbench.retryIntakeImage(row))
          : null}
        {isLinking(row) ? button('Link photos', () => void workbench.linkPhotos(row), 'outline') : null}
      </View>
      <ProductMediaPickerModal
        visible={isChoosing}
        storeId={storeId}
        merchantId={merchantId}
        onClose={() => setIsChoosing(false)}
        onSelect={async (asset) => {
          // The dialog closes only after the asset is staged; if staging rejects, it stays open.
          await workbench.stageAssets([asset], row.id);
          setIsChoosing(false);
        }}
      />
    </>
  );
}

const own = StyleSheet.create({
  photo: { alignItems: 'center' },
  picture: { width: 96, height: 96 },
});
