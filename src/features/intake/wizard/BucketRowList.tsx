/*
 * Shows the start of a pile as cards, each with its message and the buttons that lead to a remedy.
 * BucketRowList filters the review by reason and wraps each row in RowCard, with ReasonButtons
 * inside. The stages can add their own content to a card through the two render functions, while
 * the edit and table buttons depend on the handlers passed in.
 */
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { Card } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import type { BulkReview, ReasonCode } from '@/lib/intake/review';
import type { BulkProductRow } from '@/lib/intake/row';
import { formatCount } from '@/lib/text/count';
import { useWorkbenchStyles, WorkbenchButton } from '../kit';

const MOST_SHOWN = 5;

interface BucketRowListProps {
  code: ReasonCode;
  review: BulkReview;
  /**
   * Without this handler the cards have no edit button; the same goes for the table handler below
   * and its buttons.
   */
  onEditRow?: (rowId: string) => void;
  onOpenBucketInSheet?: (code: ReasonCode) => void;
  /** What settles the row here and now. */
  renderExtra?: (row: BulkProductRow) => ReactNode;
  /** Its button, before the ways to elsewhere. */
  renderFix?: (row: BulkProductRow) => ReactNode;
}

/** The first rows of a pile, each with what is wrong with it. */
export function BucketRowList({ code, review, onEditRow, onOpenBucketInSheet, ...render }: BucketRowListProps) {
  const reasons = review.reasons.filter((reason) => reason.code === code);
  // With 8 reasons, 5 cards show and the button offers 3 more. With 4 it is -1, and the button
  // stays out, as it does at 0.
  const further = reasons.length - MOST_SHOWN;
  // An empty pile renders nothing, so a stage can place this without checking first.
  if (!reasons.length) return null;
  return (
    <>
      {reasons.slice(0, MOST_SHOWN).map(({ row, message }) => (
        <RowCard key={row.id} row={row} message={message}>
          {render.renderExtra?.(row)}
          <ReasonButtons
            name={row.name}
            onEdit={onEditRow && (() => onEditRow(row.id))}
            onOpenTable={onOpenBucketInSheet && (() => onOpenBucketInSheet(code))}
          >
            {render.renderFix?.(row)}
          </ReasonButtons>
        </RowCard>
      ))}
      {further > 0 && onOpenBucketInSheet ? (
        <WorkbenchButton
          variant="ghost"
          title={`Open ${formatCount(further)} more in table`}
          onPress={() => onOpenBucketInSheet(code)}
        />
      ) : null}
    </>
  );
}

/** A row with its reason. */
export function RowCard({ row, message, children }: { row: BulkProductRow; message: string; children?: ReactNode }) {
  // A name of nothing but spaces counts as unnamed.
  return (
    <Card style={{ gap: 8 }}>
      <View>
        <Label numberOfLines={2}>{row.name.trim() || 'Unnamed product'}</Label>
        <Hint>{message}</Hint>
      </View>
      {children}
    </Card>
  );
}

interface ReasonButtonsProps {
  name: string;
  /** Stands first. */
  children?: ReactNode;
  onEdit?: () => void;
  onOpenTable?: () => void;
}

/**
 * The edit button steps back to the ghost look when a fix stands before it, so one button leads. A
 * render function that returns null leaves it secondary, but an element that draws nothing still
 * counts as a child.
 */
export function ReasonButtons({ name, children, onEdit, onOpenTable }: ReasonButtonsProps) {
  const styles = useWorkbenchStyles();
  // Goes into the spoken labels, because the visible titles are the same on every card.
  const product = name.trim() || 'this product';
  return (
    <View style={styles.wrap}>
      {children}
      {onEdit ? (
        <WorkbenchButton
          variant={children ? 'ghost' : 'secondary'}
          title="Fix in editor"
          accessibilityLabel={`Fix ${product} in the editor`}
          onPress={onEdit}
        />
      ) : null}
      {onOpenTable ? (
        <WorkbenchButton
          variant="ghost"
          title="Open in table"
          accessibilityLabel={`Open ${product} in the table`}
          onPress={onOpenTable}
        />
      ) : null}
    </View>
  );
}
