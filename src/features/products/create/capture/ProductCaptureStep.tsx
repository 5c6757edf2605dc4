/*
 * Lets a person photograph a new product before filling in the form, and offers the texts read
 * from those photos afterwards. The photos live in an intake draft, in its first row that has
 * some, and this component derives what it shows from that row's current state. Adding, removing,
 * reading and continuing all run through one finish action, which shares a busy flag and an error
 * text between them. Continuing hands the first photo to the wizard and either applies a finished
 * reading or requests one. `CapturedTexts` then serves the following step, for a reading that
 * completes later.
 */
import { StyleSheet, View } from 'react-native';
import { IntakePhoto } from '@/components/intake/IntakePhoto';
import { useCaptureStatus, useDraftView } from '@/components/intake/use-intake-draft';
import { Banner, Button, Card, KIT_RADIUS } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { capturePhotos, captureSummary } from '@/lib/intake/capture-photos';
import { isPhotoReading } from '@/lib/intake/editing';
import type { BulkProductRow, CapturePhoto } from '@/lib/intake/row';
import { messageOr } from '@/lib/values/error-message';
import { intakeCaptureStorage } from '@/platform/files/capture-storage';
import { pickImageFromCamera, pickMultipleProductImages } from '@/services/documents/image-picking';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, layout, Strong } from '../../parts';
import type { CreateWizard } from '../use-create-wizard';
import type { PickedPhoto } from '../use-product-photo';
import { useCaptureFinishAction } from './use-capture-finish-action';
import type { ProductCapture } from './use-product-capture';

/**
 * Both the captions of the empty places and the limit on photos. Photos fill the places by
 * position, so removing the first one moves the others up, and a caption says nothing certain
 * about what a photo shows.
 */
const SLOTS = ['Front label', 'Contents', 'Barcode'];
const CAMERA = { quality: 0.95, allowsEditing: false };

interface CaptureProps {
  capture: ProductCapture;
  wizard: CreateWizard;
}

/**
 * Finds the first row with at least one photo. A row whose photo list is empty is passed over, so
 * the result is undefined until something has been captured.
 */
const capturedRow = ({ rows }: { rows: readonly BulkProductRow[] }) => rows.find((row) => row.capture?.photos.length);

/** A new product from its photos: taken first, read while the person goes on. */
export function ProductCaptureStep({ wizard }: { wizard: CreateWizard }) {
  // Keyed by the draft's scope, so a change of draft mounts a new card and an error or busy state
  // from the old one doesn't carry over.
  return wizard.capture ? (
    <PhotoCard key={wizard.capture.draft.scope} capture={wizard.capture} wizard={wizard} />
  ) : null;
}

function PhotoCard({ capture: { draft, photos: capture, problem }, wizard }: CaptureProps) {
  const { state, loaded, saveError, isElsewhere } = useDraftView(draft);
  const { queueError } = useCaptureStatus(capture);
  const finish = useCaptureFinishAction();
  const row = capturedRow(state);
  const photos = row ? capturePhotos(row) : [];
  // True for photos that are staged but not yet sent for reading. It governs the "Read the photos"
  // button and whether continuing has to request the reading itself.
  const isUnread = row?.extraction?.state === 'staged' && !row.capture?.processRequested;
  const isFull = photos.length === SLOTS.length;

  // Takes one photo from the camera or several from the library, and saves them to the draft.
  async function add(fromCamera: boolean): Promise<void> {
    // The camera gives null when no picture results, and the filter turns that into an empty list,
    // so nothing is saved. The library is told how many places remain: with one photo present it
    // may return 2.
    const taken = fromCamera
      ? [await pickImageFromCamera(CAMERA)].filter((uri) => uri !== null)
      : await pickMultipleProductImages(SLOTS.length - photos.length);
    // The photos must share one row. When none exists yet, the first save runs without an id and
    // returns the one that the next saves reuse, which is why they are awaited in turn and not
    // started together.
    let rowId = row?.id;
    for (const uri of taken) rowId = await capture.savePhoto(uri, rowId);
  }

  // Hands the capture over to the form. If a step throws, `endCapture` isn't reached: the person
  // stays on this card and sees the error. With no photos, ending the capture is all that happens.
  async function goOn(): Promise<void> {
    const [first] = photos;
    if (first) wizard.photo.choose(await pictureOf(first, draft.scope));
    // A finished reading is applied at once. One that was never requested is requested now. One
    // already under way is left to run, and its texts are offered on the next step.
    if (row?.extraction?.state === 'completed') wizard.applyCapture(row);
    else if (row && isUnread) await capture.requestProcessing([row.id]);
    wizard.endCapture();
  }

  // One banner serves four sources, and the first non-empty one wins. The outcome of the person's
  // own last action comes before problems of the draft, the queue or the reading.
  const told = finish.error || saveError || queueError || problem;
  return (
    <Card style={layout.stack}>
      <View style={layout.tight}>
        <Strong>Photograph the product</Strong>
        <Hint>What its label says fills in the next step. You can go on while it is read.</Hint>
      </View>
      <View style={styles.strip}>
        {SLOTS.map((name, at) => {
          // Undefined beyond the last photo, which makes that place an empty slot.
          const photo = photos[at];
          return photo && row ? (
            <View key={photo.id} style={styles.slot}>
              <IntakePhoto photo={photo} scope={draft.scope} label={`Captured photo ${at + 1}`} style={styles.photo} />
              <IconButton
                icon="trash-outline"
                label={`Remove captured photo ${at + 1}`}
                disabled={finish.busy || capture.hasPendingSave()}
                onPress={() => void finish.action(() => capture.removePhoto(row.id, photo.id))}
              />
            </View>
          ) : (
            <EmptySlot key={name} name={name} />
          );
        })}
      </View>
      {row ? <Hint role="status">{progressOf(row)}</Hint> : null}
      {told ? <Banner tone="warning">{told}</Banner> : null}
      {isElsewhere ? <Hint>These photos are open in another tab.</Hint> : null}
      <View style={layout.wrap}>
        <Button
          variant={photos.length ? 'secondary' : 'primary'}
          title="Take photo"
          disabled={!loaded || finish.busy || isFull}
          onPress={() => void finish.action(() => add(true))}
        />
        <Button
          variant="secondary"
          title="Choose photos"
          disabled={!loaded || finish.busy || isFull}
          onPress={() => void finish.action(() => add(false))}
        />
        {row && isUnread ? (
          <Button
            variant="outline"
            title="Read the photos"
            disabled={finish.busy}
            onPress={() => void finish.action(() => capture.requestProcessing([row.id]))}
          />
        ) : null}
      </View>
      <Button
        variant={photos.length ? 'primary' : 'secondary'}
        size="lg"
        title={photos.length ? 'Continue to About' : 'Skip to About'}
        loading={finish.busy}
        onPress={() => void finish.action(goOn)}
      />
    </Card>
  );
}

/** On the next step, for photos that were read meanwhile. */
export function CapturedTexts({ wizard }: { wizard: CreateWizard }) {
  // Shows nothing when the wizard has no capture.
  return wizard.capture ? <ReadTexts capture={wizard.capture} wizard={wizard} /> : null;
}

function ReadTexts({ capture: { draft }, wizard }: CaptureProps) {
  const row = capturedRow(useDraftView(draft).state);
  const { extraction } = row ?? {};
  // Remembering the applied request by its id hides the card once those texts are filled in, while
  // a later reading with another id brings it back.
  if (!row || extraction?.state !== 'completed' || wizard.appliedCapture === extraction.requestId) return null;
  return (
    <Card style={layout.row}>
      <View role="status" style={layout.fill}>
        <Strong>The photos are read</Strong>
        <Hint>{toldBy(row)}</Hint>
      </View>
      <Button variant="outline" title="Fill in" onPress={() => wizard.applyCapture(row)} />
    </Card>
  );
}

function EmptySlot({ name }: { name: string }) {
  const colors = useThemeColor();
  return (
    <View style={styles.slot}>
      <View style={[styles.photo, styles.empty, { borderColor: colors.surfaceBorderStrong }]}>
        <Hint>{name}</Hint>
      </View>
    </View>
  );
}

/** As the server has it, else the device's copy, which the product then brings along by itself. */
async function pictureOf({ id, asset }: CapturePhoto, scope: string): Promise<PickedPhoto> {
  // The media id goes along with the server's thumbnail, so the product can refer to the existing
  // asset. A local copy has no such id.
  if (asset?.thumbnailUrl) return { uri: asset.thumbnailUrl, mediaAssetId: asset.id };
  return { uri: (await (await intakeCaptureStorage()).photoUri(scope, id)).uri };
}

/**
 * Blank parts are dropped before joining, so a missing barcode leaves no stray separator: "Orange
 * juice" and "12 bottles" give "Orange juice · 12 bottles".
 */
const toldBy = ({ name, barcode, packaging }: BulkProductRow): string =>
  [name, barcode, packaging?.text].filter((text) => text?.trim()).join(' · ') || 'No text was found on them.';

/**
 * The finished states are tested before the running one, so a row with a result or an error
 * doesn't report that it is still being read. The capture summary covers what remains, such as
 * photos not yet sent.
 */
function progressOf(row: BulkProductRow): string {
  const { extraction } = row;
  if (extraction?.state === 'completed') return `Read: ${toldBy(row)}`;
  if (extraction?.state === 'failed') return messageOr(extraction.error, 'The photos could not be read.');
  if (isPhotoReading(row)) return 'Reading the photos…';
  return captureSummary(row) ?? '';
}

/**
 * Each slot takes an equal share of the strip up to its maximum width, and the empty frame reuses
 * the photo's size, so the row keeps its shape as photos arrive.
 */
const styles = StyleSheet.create({
  strip: { flexDirection: 'row', gap: 8 },
  slot: { flex: 1, maxWidth: 120, alignItems: 'center', gap: 4 },
  photo: { width: '100%', height: 70, borderRadius: KIT_RADIUS.control },
  empty: { alignItems: 'center', justifyContent: 'center', borderWidth: 1, borderStyle: 'dashed' },
});
