/*
 * Photographs products one by one into the rows of the open draft. A shot comes from the live view
 * or, failing that, from the device's picker, and goes through capture.savePhoto to the product
 * being captured; finishing that product makes room for the next. Work started by the buttons goes
 * through `run`, which takes one task at a time and puts failures into the store's error. Photo
 * counts are read from the draft's rows, not kept here.
 */
import { useEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { LiveCamera, type LiveCameraHandle } from '@/components/base/LiveCamera';
import { Text } from '@/components/base/Text';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { IntakeCaptureMode } from '@/components/intake/IntakeCaptureMode';
import { useCaptureStatus } from '@/components/intake/use-intake-draft';
import { Banner } from '@/components/kit';
import { intakePhotoCount } from '@/lib/intake/row';
import { messageOr } from '@/lib/values/error-message';
import { pickImageFromCamera } from '@/services/documents/image-picking';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { IntakeDialog, useWorkbenchStyles, WorkbenchButton } from '../kit';
import { useOpenDraft, useWorkbench, useWorkbenchState } from '../workbench';

const QUALITY = 0.95;
const MOST_PHOTOS = 3;

/** Products one after the other: up to three photos each, then the next. */
export function CameraDialog() {
  const colors = useThemeColor();
  const styles = useWorkbenchStyles();
  const { capture, store, draft, beginList } = useWorkbench();
  const { state } = useOpenDraft();
  const { isSaving, online } = useCaptureStatus(capture);
  const error = useWorkbenchState((screen) => screen.error);
  const [isBusy, runOne] = useOneAtATime();
  const camera = useRef<LiveCameraHandle>(null);
  // The shutter stays disabled while 'starting'. 'none' means the live view failed, and a shot
  // then goes to pickImageFromCamera.
  const [view, setView] = useState<'starting' | 'live' | 'none'>('starting');
  // No match means that no product is being photographed, so `taken` is 0 and the next shot begins
  // one.
  const row = state.rows.find(({ id }) => id === state.captureRowId);
  const taken = row ? intakePhotoCount(row) : 0;
  const isFull = taken >= MOST_PHOTOS;
  // `own` is the row's capture here and hides the stylesheet of that name. Rows without photos,
  // such as typed ones, are left out.
  const products = state.rows.filter(({ capture: own }) => own?.photos.length).length;

  // An old error is cleared before the work starts. The buttons do not await the promise, so a
  // failure has to be caught here to be seen.
  const run = (work: () => Promise<unknown>) =>
    void runOne(async () => {
      store.setState({ error: '' });
      await work().catch((failure) => store.setState({ error: messageOr(failure, 'Could not save photos.') }));
    });
  const shoot = async () => {
    // Without a view of its own the device's camera is asked, or its files.
    const uri =
      view === 'live'
        ? await camera.current?.take(QUALITY)
        : await pickImageFromCamera({ quality: QUALITY, allowsEditing: false });
    // No picture came back, for example after cancelling: the draft is left as it is.
    if (!uri) return;
    if (!row) beginList();
    await capture.savePhoto(uri, undefined, true);
  };
  // A product left without a photo is typed: the next photos are another one's.
  const leaveTyped = () => {
    // A failure is swallowed, so that it cannot hold up the closing.
    if (row && !taken) capture.finishProduct().catch(() => {});
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: its photos may have been removed in the editor since
  useEffect(leaveTyped, []);
  const close = () => {
    leaveTyped();
    store.setState({ isCameraOpen: false });
  };
  // A photo still saving while no work runs here is one left pending, so the dialog offers to save
  // it again or discard it, and keeps the other buttons disabled meanwhile. With 2 photos taken
  // the shutter reads 'Take photo 3 of 3'; after the third it is gone and 'Next product' becomes
  // the main button.
  return (
    <IntakeDialog title="Take photos" onClose={close}>
      <Text style={styles.body}>
        Photograph the front label, what it says of the contents, and the barcode. Then go on with the next product.
      </Text>
      {view === 'none' ? null : (
        <View style={[own.finder, { backgroundColor: colors.surfaceMuted }]}>
          <LiveCamera handle={camera} onReady={() => setView('live')} onFailed={() => setView('none')} />
        </View>
      )}
      <IntakeCaptureMode
        row={row}
        scope={draft.scope}
        disabled={isBusy || isSaving}
        onRemove={(rowId, photoId) => run(() => capture.removePhoto(rowId, photoId))}
      />
      {error ? <Banner tone="danger">{error}</Banner> : null}
      {isSaving && !isBusy ? (
        <View style={styles.wrap}>
          <WorkbenchButton variant="outline" title="Save again" onPress={() => run(() => capture.savePhoto(null))} />
          <WorkbenchButton variant="ghost" title="Discard photo" onPress={() => run(capture.discardPending)} />
        </View>
      ) : null}
      {isFull ? null : (
        <WorkbenchButton
          size="lg"
          title={taken ? `Take photo ${taken + 1} of ${MOST_PHOTOS}` : 'Take photo'}
          loading={isBusy}
          disabled={isSaving || view === 'starting'}
          onPress={() => run(shoot)}
        />
      )}
      <WorkbenchButton
        size={isFull ? 'lg' : undefined}
        variant={isFull ? 'primary' : 'outline'}
        title="Next product"
        disabled={!taken || isBusy || isSaving}
        onPress={() => run(capture.finishProduct)}
      />
      <View style={own.foot}>
        <Text style={styles.muted}>
          {`${products} ${products === 1 ? 'product' : 'products'} photographed.${online ? '' : ' Offline: photos are kept here and uploaded later.'}`}
        </Text>
        <WorkbenchButton
          variant="ghost"
          title="Done"
          disabled={isBusy || isSaving}
          onPress={() =>
            run(async () => {
              // Finishing comes before closing: if it fails, the dialog stays open with the error.
              if (row) await capture.finishProduct();
              close();
            })
          }
        />
      </View>
    </IntakeDialog>
  );
}

const own = StyleSheet.create({
  finder: { width: '100%', maxWidth: 420, alignSelf: 'center', borderRadius: KIT_RADIUS.card, overflow: 'hidden' },
  foot: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 8 },
});
