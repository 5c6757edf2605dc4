/*
 * Plays camera, photo library and image manipulator without touching a pixel. A context carries
 * the picture's URI through any chain of edits to a `Picture`, and saving that writes its
 * unchanged bytes to a new file in the cache.
 */
import { expoCall, SharedObject, SharedRef } from './expo-core';
import { outside } from './outside';

const { files } = outside;
/** All photos are the same one, and cutting or turning leaves it as it is. */
const SIZE = { width: 1200, height: 900 };

class Picture extends SharedRef {
  readonly width = SIZE.width;
  readonly height = SIZE.height;

  constructor(readonly uri: string) {
    super();
  }
  async saveAsync() {
    return { ...SIZE, uri: await expoCall('Image.saveAsync', () => files.keep('saved.jpg', files.bytes(this.uri))) };
  }
}

class PictureContext extends SharedObject {
  constructor(readonly uri: string) {
    super();
  }
  /**
   * The edits return the context itself so that calls can be chained; their arguments have no
   * effect.
   */
  resize = () => this;
  rotate = () => this;
  flip = () => this;
  crop = () => this;
  reset = () => this;
  async renderAsync() {
    return new Picture(this.uri);
  }
}

export const expoImageManipulator = {
  Context: PictureContext,
  Image: Picture,
  manipulate: (picture: string | Picture) => new PictureContext(typeof picture === 'string' ? picture : picture.uri),
};

export async function takePhoto() {
  const uri = await expoCall('takePhoto', files.takePhoto);
  // The size is that of the copy in the cache, so it can be read only after `expoCall` has
  // delivered the URI. Width and height are the fixed ones, whatever the file contains.
  return { ...SIZE, uri, mimeType: 'image/jpeg', fileName: 'photo.jpg', fileSize: files.size(uri), format: 'jpg' };
}

export const pickPhoto = async () => ({ canceled: false, assets: [await takePhoto()] });
