import { useEffect, useRef, useState } from 'react';
import { Banner, KIT_RADIUS, Sheet } from '@/components/kit';
import { SheetActions } from '@/components/kit/SheetActions';
import { cancelWebCameraCapture, completeWebCameraCapture, type WebCameraOptions } from '@/platform/camera/web-camera';

const PICTURE = { width: '100%', aspectRatio: '4 / 3', objectFit: 'contain', borderRadius: KIT_RADIUS.card } as const;

function switchOff(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

function takePhoto(video: HTMLVideoElement, quality?: number): void {
  const canvas = Object.assign(document.createElement('canvas'), {
    width: video.videoWidth,
    height: video.videoHeight,
  });
  canvas.getContext('2d')?.drawImage(video, 0, 0);
  completeWebCameraCapture({ uri: canvas.toDataURL('image/jpeg', quality) });
}

export function WebCameraSheet({ quality }: WebCameraOptions) {
  const video = useRef<HTMLVideoElement>(null);
  const [stream, setStream] = useState<MediaStream | null>(null);
  const [state, setState] = useState<'starting' | 'ready' | 'failed'>('starting');
  useEffect(() => {
    const opening = navigator.mediaDevices.getUserMedia({ video: { width: { ideal: 1600 } } });
    opening.then(setStream, () => setState('failed'));
    return () => void opening.then(switchOff, () => {});
  }, []);
  useEffect(() => {
    if (video.current) video.current.srcObject = stream;
  }, [stream]);
  return (
    <Sheet visible title="Take a photo" onClose={cancelWebCameraCapture}>
      {state === 'failed' ? (
        <Banner tone="warning" title="The camera can’t be used">
          Allow this page to use the camera, or cancel and choose a picture from your files.
        </Banner>
      ) : (
        <video ref={video} autoPlay muted playsInline onLoadedData={() => setState('ready')} style={PICTURE} />
      )}
      <SheetActions
        title="Take photo"
        disabled={state !== 'ready'}
        onPress={() => video.current && takePhoto(video.current, quality)}
        onCancel={cancelWebCameraCapture}
      />
    </Sheet>
  );
}
