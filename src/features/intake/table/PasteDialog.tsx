/*
 * Takes a pasted list as text and hands it to readPaste. The text lives in the workbench store,
 * not here: typing writes pasteText and comes back as the text prop. Setting pasteText to null
 * closes the dialog, while an empty string keeps it open.
 */
import { Text } from '@/components/base/Text';
import { Banner } from '@/components/kit';
import { IntakeDialog, useWorkbenchStyles, WorkbenchButton, WorkbenchField } from '../kit';
import { useWorkbench, useWorkbenchState } from '../workbench';

export function PasteDialog({ text }: { text: string }) {
  const styles = useWorkbenchStyles();
  const { store, readPaste } = useWorkbench();
  // Typing and closing both clear this, so a message about an earlier text doesn't stand beside a
  // changed one.
  const error = useWorkbenchState((state) => state.error);
  return (
    <IntakeDialog
      title="Paste a list"
      holds={text.trim() !== '' && 'The list isn’t added yet.'}
      onClose={() => store.setState({ pasteText: null, error: '' })}
    >
      <Text style={styles.body}>
        Copy the columns from Excel or Sheets, with their headings if there are any. One product a line, its price in a
        column of its own.
      </Text>
      <WorkbenchField
        label="List"
        multiline
        lines={8}
        placeholder={'Name, price\nMilk 500ml, 12.00'}
        value={text}
        onChange={(pasteText) => store.setState({ pasteText, error: '' })}
      />
      {error ? <Banner tone="danger">{error}</Banner> : null}
      <WorkbenchButton title="Go on" disabled={!text.trim()} onPress={() => readPaste(text)} />
    </IntakeDialog>
  );
}
