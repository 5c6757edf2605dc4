/*
 * Lets a person choose the part of a photo that a fixed frame shows, and passes on a new JPEG of
 * that part. The photo's size is read first; until then nothing can be moved or cropped. Drags,
 * pinches, the wheel, the arrow keys and the buttons all go through one function that changes the
 * shared place, a scale with an offset, and holds it in the frame. Drawing and cropping both start
 * from that held place, so the file matches what was on screen.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import {
  ActivityIndicator,
  type GestureResponderEvent,
  Image,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { ARROW_MOVES, type Grip, gripOf } from '@/components/base/moving-grip';
import { Banner, Button, KIT_RADIUS, Sheet } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint } from '@/components/kit/Words';
import { type CropPlace, cropRectangle, heldInFrame, shownSize, WHOLE } from '@/lib/catalog/crop';
import { photoFiles, type Size } from '@/platform/files/photo-files';
import { followZoom } from '@/platform/screen/zoom-gestures';
import { useThemeColor } from '@/theme/theme-store';

interface ImageCropModalProps {
  /** Of a photo on this device. */
  uri: string;
  /** The frame's width and height. */
  aspect?: readonly [number, number];
  title?: string;
  /** Gets the new file. */
  onCrop(uri: string): void;
  onClose(): void;
}

const WIDEST = 400;
/** A low window still shows the buttons. */
const HEIGHT_SHARE = 0.45;
/**
 * Zooming out multiplies by 1 / step, so one press each way returns to the same scale unless the
 * frame's limit cut one of them short.
 */
const ZOOM_STEP = 1.25;
const WHEEL_STEP = 1.1;

/**
 * The smallest of three widths wins; the third is the width at which the height reaches its share
 * of the window. A square frame in a window of 390 by 800 gets min(400, 350, 360) = 350, and in
 * one of 800 by 390 it gets min(400, 760, 175.5) = 175.5.
 */
function frameFor(window: Size, [across, down]: readonly [number, number]): Size {
  const width = Math.min(WIDEST, window.width - 40, (window.height * HEIGHT_SHARE * across) / down);
  return { width, height: (width * down) / across };
}

/** The photo behind a frame: drag it, and enlarge it with two fingers, the wheel or the buttons. */
export function ImageCropModal({ uri, aspect = [1, 1], title = 'Crop photo', onCrop, onClose }: ImageCropModalProps) {
  const colors = useThemeColor();
  const frame = frameFor(useWindowDimensions(), aspect);
  const [size, setSize] = useState<Size | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [place, setPlace] = useState(WHOLE);
  const [isCropping, setIsCropping] = useState(false);
  // The fingers and the place at the start of the present hold. It is a ref because a change to it
  // needs no new drawing.
  const hold = useRef<{ grip: Grip; place: CropPlace } | null>(null);
  // Kept in state and not in a ref, so that the zoom effect runs again once the view exists.
  const [view, setView] = useState<View | null>(null);

  // An answer that comes after closing, or for an earlier photo, is dropped through isCurrent.
  useEffect(() => {
    let isCurrent = true;
    photoFiles.dimensions(uri).then(
      (found) => isCurrent && setSize(found),
      (error) => {
        console.error('[ImageCropModal] the photo could not be read', error);
        if (isCurrent) setHasFailed(true);
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [uri]);

  // Holds the place before and after the change. The window may have changed since the place was
  // stored, so the change has to start from what is drawn; the result then has to fit the frame as
  // well.
  const change = (next: (before: CropPlace) => CropPlace) => {
    if (size) setPlace((before) => heldInFrame(size, frame, next(heldInFrame(size, frame, before))));
  };
  const zoom = (by: number) => change((before) => ({ ...before, scale: before.scale * by }));
  // An effect event sees the current size and frame on each call, so the subscription below
  // depends on the view alone and is not renewed at every drawing.
  const onTurn = useEffectEvent((direction: 'in' | 'out') => zoom(direction === 'in' ? WHEEL_STEP : 1 / WHEEL_STEP));
  useEffect(() => followZoom(view, onTurn), [view]);

  const move = (event: GestureResponderEvent) => {
    const grip = gripOf(event);
    // One finger more or less is a new hold: the photo mustn't jump.
    if (hold.current?.grip.fingers !== grip.fingers) hold.current = { grip, place };
    const { grip: first, place: from } = hold.current;
    // Without a spread at the start there is nothing to divide by, and the scale stays. Fingers
    // that go from 100 to 150 apart turn a scale of 1.2 into 1.8.
    const scale = from.scale * (first.spread > 0 ? grip.spread / first.spread : 1);
    // Counts from the start of the hold and not from the last move. A finger that goes past the
    // limit has to come back as far before the photo follows again.
    change(() => ({ scale, x: from.x + grip.x - first.x, y: from.y + grip.y - first.y }));
  };
  const keyboard = {
    onKeyDown: (event: { key: string; preventDefault(): void }) => {
      const by = ARROW_MOVES[event.key];
      // Leaves before preventDefault for other keys, so that Tab can still move the focus on.
      if (!by) return;
      event.preventDefault();
      change((before) => ({ ...before, x: before.x + by[0], y: before.y + by[1] }));
    },
  };

  const apply = async () => {
    // A second press while the file is being written does nothing.
    if (!size || isCropping) return;
    setIsCropping(true);
    try {
      // The stored place may belong to an earlier frame size, so it is held once more before it
      // becomes a rectangle.
      const crop = cropRectangle(size, frame, heldInFrame(size, frame, place));
      onCrop(await photoFiles.saveAsJpeg(uri, { quality: 1, crop }));
    } catch (error) {
      console.error('[ImageCropModal] crop failed', error);
      setHasFailed(true);
    }
    // Reached after success and failure alike, so the button works again if the sheet stays open.
    setIsCropping(false);
  };

  const held = size && heldInFrame(size, frame, place);
  const shown = held && shownSize(size, frame, held.scale);
  const zoomButton = (label: string, icon: IconName, by: number) => (
    <Button
      variant="outline"
      accessibilityLabel={label}
      icon={<Icon name={icon} size={20} color={colors.primary} />}
      disabled={!size}
      onPress={() => zoom(by)}
    />
  );
  return (
    <Sheet visible scroll title={title} onClose={onClose}>
      <View style={styles.body}>
        <View
          {...keyboard}
          ref={setView}
          accessible
          focusable
          tabIndex={0}
          role="img"
          accessibilityLabel="Photo in its frame. Move it with the arrow keys."
          onStartShouldSetResponder={() => true}
          onMoveShouldSetResponder={() => true}
          onResponderTerminationRequest={() => false}
          onResponderGrant={(event) => {
            // Starts from the held place, which is the one drawn. The stored one may differ after
            // the window changed, and the photo would jump at the first move.
            hold.current = { grip: gripOf(event), place: held ?? place };
          }}
          onResponderMove={move}
          style={[styles.frame, frame, { backgroundColor: colors.surfaceMuted }]}
        >
          {held && shown ? (
            <Image
              source={{ uri }}
              accessible={false}
              style={[
                styles.picture,
                shown,
                { left: (frame.width - shown.width) / 2 + held.x, top: (frame.height - shown.height) / 2 + held.y },
              ]}
            />
          ) : hasFailed ? null : (
            <ActivityIndicator accessibilityLabel="Opening the photo" color={colors.primary} />
          )}
          <View style={[styles.edge, { borderColor: colors.primary }]} />
        </View>
        <View style={styles.zoom}>
          {zoomButton('Smaller', 'remove', 1 / ZOOM_STEP)}
          {zoomButton('Larger', 'add', ZOOM_STEP)}
        </View>
        {hasFailed ? (
          <Banner tone="danger">
            {size ? 'The photo could not be cropped. Try again.' : 'This photo can’t be opened. Choose another.'}
          </Banner>
        ) : (
          <Hint style={styles.hint}>Drag the photo until the frame shows what you want to keep.</Hint>
        )}
      </View>
      <SheetActions
        title="Use photo"
        disabled={!size}
        loading={isCropping}
        onPress={() => void apply()}
        onCancel={onClose}
      />
    </Sheet>
  );
}

const styles = StyleSheet.create({
  body: { alignItems: 'center', gap: 12 },
  frame: {
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: KIT_RADIUS.control,
    cursor: 'move' as 'pointer',
  },
  picture: { position: 'absolute' },
  edge: { ...StyleSheet.absoluteFill, borderWidth: 2, borderRadius: KIT_RADIUS.control, pointerEvents: 'none' },
  zoom: { flexDirection: 'row', gap: 12 },
  hint: { textAlign: 'center' },
});
