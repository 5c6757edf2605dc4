/*
 * Takes one picture from the file chooser through cropping into the gallery and from there onto a
 * product. The stored picture is measured in the browser, and the product's link to it is read
 * from the server. The second half depends on the name given in the first, as the picture is
 * chosen by it.
 */
import { TINY } from '../server/testing';
import { expect, openAddress, test } from './fixtures';
import { button } from './selling';

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' } });

test('a photo is cropped, kept in the gallery and put on a product', async ({ till, server }) => {
  await openAddress(till, '/merchant/gallery');
  await button(till, 'Add image').first().click();
  // The wait has to start before the button is pressed, because the chooser opens during the
  // click.
  const chooser = till.waitForEvent('filechooser');
  await button(till, 'Choose from Device').click();
  const field = await chooser;
  // Elsewhere a garbage collection could take it before the camera is closed.
  expect(await field.element().evaluate((element) => element.isConnected)).toBe(true);
  await field.setFiles('docs/register.png');
  await button(till, 'Crop').click();
  await button(till, 'Larger').click();
  await button(till, 'Use photo').click();
  await till.getByRole('textbox', { name: 'Name', exact: true }).fill('Cocoa tin');
  await button(till, 'Add to gallery').click();
  await button(till, 'OK').click();

  const [picture] = server.store.all('merchant_media_assets');
  // Runs in the page, where the stored picture is fetched and decoded, so the size is that of its
  // real pixels.
  const size = await till.evaluate(async (address) => {
    const { width, height } = await createImageBitmap(await (await fetch(address)).blob());
    return { width, height };
  }, String(picture?.image_url));
  // The source is cropped to a square, whatever its own shape.
  expect(size.width).toBe(size.height);

  const [cocoa] = TINY.products;
  await openAddress(till, `/product/${cocoa.id}`);
  await till.getByRole('tab', { name: 'Images' }).click();
  await button(till, 'Add photo').click();
  await button(till, 'From Image Gallery').click();
  await button(till, 'Cocoa tin').click();
  await expect(button(till, 'Delete').first()).toBeVisible();
  // The product refers to the gallery's picture by id, and exactly one such row may exist.
  expect(server.store.ofProduct('product_images', cocoa.id)).toMatchObject([{ media_asset_id: picture?.id }]);
});
