// A phone's folder of pictures, in memory: vi.mock('@/platform/files/image-folder', () => import('…/test/image-folder'))

import type { ImageFile, ImageFolder } from '@/platform/files/image-folder';

export const imageFiles = new Map<string, ImageFile>();

export const imageFolder: ImageFolder = {
  find: async (name) => imageFiles.get(name)?.path ?? null,
  async write(name, content) {
    const path = `file:///product-images/${name}`;
    imageFiles.set(name, { name, path, size: content.length, modifiedAtMs: Date.now() });
    return path;
  },
  list: async () => [...imageFiles.values()],
  remove: async (name) => void imageFiles.delete(name),
};
