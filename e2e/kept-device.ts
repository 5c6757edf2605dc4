import type { Page } from '@playwright/test';

/** What a browser keeps of the application: its small settings, and its files, packed, by their paths. */
export interface KeptDevice {
  settings: Record<string, string>;
  files: Record<string, string>;
}

// The browser tool's own way to keep files takes ten seconds for a shop with three months of trade.

/** The page stands at the application's origin, outside of the application. */
export const keepDevice = (page: Page): Promise<KeptDevice> =>
  page.evaluate(async () => {
    const files: Record<string, string> = {};
    // The page that has just gone may still be closing its database: half of it would be kept.
    async function whenReleased(file: FileSystemFileHandle): Promise<void> {
      try {
        await (await file.createWritable()).abort();
      } catch (error) {
        if ((error as DOMException).name !== 'NoModificationAllowedError') throw error;
        await new Promise((next) => setTimeout(next, 20));
        await whenReleased(file);
      }
    }
    async function keep(folder: FileSystemDirectoryHandle, path: string): Promise<void> {
      for await (const [name, entry] of folder.entries()) {
        if (entry.kind === 'directory') {
          await keep(entry as FileSystemDirectoryHandle, `${path}${name}/`);
          continue;
        }
        const file = entry as FileSystemFileHandle;
        await whenReleased(file);
        const content = await file.getFile();
        const packed = await new Response(content.stream().pipeThrough(new CompressionStream('gzip'))).blob();
        const reader = new FileReader();
        reader.readAsDataURL(packed);
        await new Promise((read) => reader.addEventListener('load', read));
        files[path + name] = String(reader.result).replace(/^.*,/, '');
      }
    }
    await keep(await navigator.storage.getDirectory(), '');
    return { settings: { ...localStorage }, files };
  });

export async function restoreDevice(page: Page, { settings, files }: KeptDevice): Promise<void> {
  const address = '**/kept-files/**';
  await page.route(address, (route) => {
    const [, path = ''] = route.request().url().split('/kept-files/');
    return route.fulfill({ body: Buffer.from(files[path] ?? '', 'base64') });
  });
  await page.evaluate(
    async ({ settings, paths }) => {
      for (const [key, value] of Object.entries(settings)) localStorage.setItem(key, value);
      async function restore(path: string): Promise<void> {
        const names = path.split('/');
        const name = names.pop() ?? '';
        let folder = await navigator.storage.getDirectory();
        for (const one of names) folder = await folder.getDirectoryHandle(one, { create: true });
        const packed = await (await fetch(`/kept-files/${path}`)).blob();
        const file = await folder.getFileHandle(name, { create: true });
        await packed
          .stream()
          .pipeThrough(new DecompressionStream('gzip'))
          .pipeTo(await file.createWritable());
      }
      await Promise.all(paths.map(restore));
    },
    { settings, paths: Object.keys(files) },
  );
  await page.unroute(address);
}
