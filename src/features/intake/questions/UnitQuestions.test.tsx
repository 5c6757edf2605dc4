// @vitest-environment jsdom
import { fireEvent, screen, within } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderOnDevice, tapAt, untilRead } from '@/components/testing';
import { withOpenTill } from '@/services/sales/testing';
import { openUpload } from '../testing';
import { useOpenDraft, WorkbenchContext } from '../workbench';
import { intakeCsvSelectionFromFile } from '../workbench/adding';
import { OpenUnits } from './UnitQuestions';

withOpenTill();

/**
 * Takes its rows from the open draft, so that what an answer changes there is drawn again.
 */
const Prices = ({ isCompact }: { isCompact?: boolean }) => (
  <OpenUnits rows={useOpenDraft().state.rows} units={['priceUnit']} isCompact={isCompact} />
);

/**
 * Brings the list in through the workbench before anything is drawn. `setPending` has to come
 * first, as `importCsv` is given no list.
 */
async function ask(list: string, isCompact?: boolean) {
  const { draft, workbench } = await openUpload(list);
  workbench.setPending(intakeCsvSelectionFromFile(list, undefined, false));
  await workbench.importCsv();
  renderOnDevice(
    <WorkbenchContext value={workbench}>
      <Prices isCompact={isCompact} />
    </WorkbenchContext>,
  );
  // A function, so that each call reads the draft as it stands after the answers.
  return () => draft.latest().rows.map(({ packaging }) => packaging?.priceUnitKey);
}

it('a slip can still be mended when the answer has brought another question', async () => {
  const priceUnits = await ask('Item,Pack Size,Price\nTonic,24 pcs,20\nWhisky,12 pcs,300');
  // The group is looked up anew for each answer, and by name, since Whisky's question may stand
  // beside it by then.
  for (const answer of [/^One item/, /^A whole pack/])
    fireEvent.click(within(screen.getByRole('radiogroup', { name: /^Tonic/ })).getByRole('radio', { name: answer }));
  // The second answer replaces the first and reaches Whisky too, though only Tonic was answered.
  expect(priceUnits()).toEqual(['level-0', 'level-0']);
});

it('a double tap answers no second question', async () => {
  await ask('Item,Pack Size,Price\nTonic,24 pcs,20\nWhisky,12 pcs,250', true);
  await untilRead();
  const began = performance.now();
  // Both times count from one start, so the taps are 150 ms apart however long the drawing between
  // them takes.
  for (const ms of [0, 150]) tapAt(screen.getByRole('button', { name: /^One item/ }), began + ms);
  // Had the second tap counted, Whisky's question would be answered and gone.
  expect(screen.getByText(/^Whisky: /)).toBeTruthy();
});
