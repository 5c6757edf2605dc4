import { useWindowDimensions } from 'react-native';
import { LongList, LongTable, type LongTableColumn, RowText } from '@/components/kit/LongList';
import { ListRow, type ListRowProps } from './ListRow';

const TABLE_FROM = 1000;

interface Props<Row> {
  rows: readonly Row[];
  keyOf(row: Row): string;
  /** The row as a phone shows it. Its picture and title begin the table's row too, and its note ends it. */
  describe(row: Row): ListRowProps;
  /** Between the product and its status. */
  columns: readonly LongTableColumn<Row>[];
  onRowPress?(row: Row): void;
}

/** Products with a quantity each: a list on a phone, a table on a wide window. */
export function ProductQuantityList<Row>({ describe, columns, onRowPress, ...list }: Props<Row>) {
  if (useWindowDimensions().width < TABLE_FROM) {
    return (
      <LongList
        {...list}
        renderRow={(row) => <ListRow {...describe(row)} onPress={onRowPress && (() => onRowPress(row))} />}
      />
    );
  }
  const product = (row: Row) => {
    const { leading, title } = describe(row);
    return (
      <>
        {leading}
        <RowText weight="semiBold">{title}</RowText>
      </>
    );
  };
  const status = (row: Row) => {
    const { note, noteTone } = describe(row);
    return <RowText tone={noteTone}>{note}</RowText>;
  };
  return (
    <LongTable
      {...list}
      columns={[
        { label: 'Product', width: 240, render: product },
        ...columns,
        { label: 'Status', width: 110, render: status },
      ]}
      onRowPress={(row) => onRowPress?.(row)}
    />
  );
}
