/*
 * Shows the first four rows and a button for the rest; with six rows it reads "Show all 6", with
 * four or fewer there is no button.
 */
import { type ReactNode, useState } from 'react';
import { View } from 'react-native';
import { Button } from '@/components/kit';

const SHOWN_AT_FIRST = 4;

/** The start of a short list, and the rest when asked for. */
export function FewAtFirst<Row>({ rows, renderRow }: { rows: readonly Row[]; renderRow(row: Row): ReactNode }) {
  // Goes only from false to true, so the list stays open until it unmounts.
  const [showsAll, setShowsAll] = useState(false);
  const shown = showsAll ? rows : rows.slice(0, SHOWN_AT_FIRST);
  return (
    <>
      <View role="list">{shown.map(renderRow)}</View>
      {shown.length < rows.length ? (
        <Button title={`Show all ${rows.length}`} variant="ghost" onPress={() => setShowsAll(true)} />
      ) : null}
    </>
  );
}
