// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { getLocalDb } from '@/db';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../../server/testing';
import { openUpload } from '../../testing';
import { WorkbenchContext } from '../../workbench';
import { intakeCsvSelectionFromFile } from '../../workbench/adding';
import type { IntakeWorkbench } from '../../workbench/workbench';
import { type IntakeWizardModel, useIntakeWizard } from '../use-intake-wizard';
import { WizardImportStage } from './ImportStage';

withOpenTill();
const { products } = TINY;

/**
 * Builds a workbench with the lines imported into its draft. The first line has to be the header.
 */
async function listed(...lines: string[]): Promise<IntakeWorkbench> {
  const list = lines.join('\n');
  const { workbench } = await openUpload(list, { wizardMode: true });
  // Has to come before importCsv, which returns at once when no list is pending. No file is
  // passed, so the import leaves no record among the draft's imports.
  workbench.setPending(intakeCsvSelectionFromFile(list, undefined, false));
  await workbench.importCsv();
  return workbench;
}

/**
 * The model comes from a hook, so it must be made inside a component that sits below the context
 * provider.
 */
const Stage = ({ draw }: { draw: (model: IntakeWizardModel) => ReactNode }) => draw(useIntakeWizard());

const show = (workbench: IntakeWorkbench, draw: (model: IntakeWizardModel) => ReactNode) =>
  renderOnDevice(
    <WorkbenchContext value={workbench}>
      <Stage draw={draw} />
    </WorkbenchContext>,
  );

it('products that the catalog has already are nothing to fix, unlike those that only another catalog has', async () => {
  const db = await getLocalDb();
  // Moves one known product to another catalog before the list is read, so that its line matches
  // something the open catalog doesn't have.
  await db.runAsync("UPDATE products SET catalog_id = 'other' WHERE id = ?", [products[0].id]);
  // Each known product gets a price, so a missing price can't be why one of them is left out.
  const known = products.map(({ name, sku }) => `${name},${sku},9`);
  const workbench = await listed('name,sku,price', ...known, 'Funnel,,9', 'Ladle,,');
  await workbench.checkCatalog();
  await workbench.publish();
  show(workbench, (model) => <WizardImportStage model={model} onFix={() => {}} onAddMore={() => {}} />);
  // Ladle has no price, and the moved product is known only to the other catalog: these are the 2
  // still to fix. Funnel is new and priced, so it belongs to neither line.
  expect(screen.getAllByText(/left out/).map((line) => line.textContent)).toEqual([
    '2 left out, already in your catalog',
    '2 left out, still to fix',
  ]);
});
