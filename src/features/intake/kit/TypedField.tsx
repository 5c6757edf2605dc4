import { useEffect, useState } from 'react';
import { createLateWork } from './late-work';
import { WorkbenchField, type WorkbenchFieldProps } from './WorkbenchField';

interface TypedFieldProps extends Omit<WorkbenchFieldProps, 'onChange'> {
  /** Gets the text at a pause, and when the field is left. */
  onCommit: (text: string) => void;
}

/** A letter changes nothing but the field: the draft with its thousands of rows hears of the text afterwards. */
export function TypedField({ value, onCommit, onBlur, onSubmit, ...field }: TypedFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  const [late] = useState(createLateWork);
  // A row that leaves the page takes its last letters along.
  useEffect(() => late.settle, [late]);
  return (
    <WorkbenchField
      {...field}
      value={typed ?? value}
      onChange={(text) => {
        setTyped(text);
        late.put(() => onCommit(text));
      }}
      onBlur={() => {
        late.settle();
        setTyped(null);
        onBlur?.();
      }}
      onSubmit={
        onSubmit &&
        (() => {
          late.settle();
          onSubmit();
        })
      }
    />
  );
}
