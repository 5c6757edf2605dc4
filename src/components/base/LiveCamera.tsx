import { type Ref, useEffect, useEffectEvent, useImperativeHandle, useRef, useState } from 'react';

export interface LiveCameraHandle {
  /** Gives the photo's address. */
  take(quality?: number): Promise<string>;
}

export interface LiveCameraProps {
  handle: Ref<LiveCameraHandle>;
  onReady(): void;
  /** There is no camera, or it may not be used. */
  onFailed(): void;
}

const PICTURE = { width: '100%', aspectRatio: '4 / 3', objectFit: 'contain' } as const;
/** The side with the better lens, sharp enough to read a label. */
const WANTED = { video: { facingMode: { ideal: 'environment' }, width: { ideal: 1600 } } };

function switchOff(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

function photoOf(video: HTMLVideoElement, quality?: number): string {
  const canvas = Object.assign(document.createElement('canvas'), {
    width: video.videoWidth,
    height: video.videoHeight,
  });
  canvas.getContext('2d')?.drawImage(video, 0, 0);
  return canvas.toDataURL('image/jpeg', quality);
}

/** What the camera sees, to take one photo after the other. */
export function LiveCamera({ handle, onReady, onFailed }: LiveCameraProps) {
  const video = useRef<HTMLVideoElement>(null);
  const [stream, setStream] = useState<MediaStream | null>(null);
  const fail = useEffectEvent(onFailed);
  useEffect(() => {
    // Pages without a secure address have no such thing.
    const opening = navigator.mediaDevices?.getUserMedia(WANTED) ?? Promise.reject(new Error('No camera'));
    opening.then(setStream, () => fail());
    return () => void opening.then(switchOff, () => {});
  }, []);
  useEffect(() => {
    if (video.current) video.current.srcObject = stream;
  }, [stream]);
  useImperativeHandle(handle, () => ({
    async take(quality) {
      if (!video.current?.videoWidth) throw new Error('The camera isn’t ready yet.');
      return photoOf(video.current, quality);
    },
  }));
  return <video ref={video} autoPlay muted playsInline onLoadedData={onReady} style={PICTURE} />;
}
