import { StyleSheet, View } from 'react-native';
import { Card, KIT_RADIUS, StatusBadge } from '@/components/kit';
import { Hint, Label } from '@/components/kit/Words';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import type { Book, ParityCard } from './parity-cards';

export function ParityCardView({ card }: { card: ParityCard }) {
  const colors = useThemeColor();
  const { isMobile } = useResponsive();
  return (
    <Card style={[styles.card, card.badges.length > 0 && { borderColor: colors.danger }]}>
      <View>
        <View style={styles.heading}>
          <Label selectable>{card.title}</Label>
          {card.badges.map((badge) => (
            <StatusBadge key={badge.label} {...badge} />
          ))}
        </View>
        {card.subtitle ? <Hint>{card.subtitle}</Hint> : null}
      </View>
      <View style={[styles.books, !isMobile && styles.sideBySide]}>
        <BookColumn title="Old book" book={card.oldBook} isBeside={!isMobile} />
        <BookColumn title="New book" book={card.newBook} isBeside={!isMobile} />
      </View>
    </Card>
  );
}

function BookColumn({ title, book, isBeside }: { title: string; book: Book; isBeside: boolean }) {
  const colors = useThemeColor();
  return (
    <View style={[styles.book, isBeside && styles.fill, { backgroundColor: colors.backgroundSoft }]}>
      <Hint weight="semiBold">{title}</Hint>
      {book.missing ? <Hint style={{ color: colors.danger }}>Missing on this side</Hint> : null}
      {book.lines.map(({ label, value, status, marked }) => (
        <View key={label} style={styles.line}>
          <Hint style={styles.fill}>{label}</Hint>
          <View style={styles.figure}>
            <Label weight={marked ? 'bold' : 'regular'} style={marked && { color: colors.danger }}>
              {value}
            </Label>
            {status ? <Hint>{status}</Hint> : null}
          </View>
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: 12, marginBottom: 12 },
  heading: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  books: { gap: 8 },
  sideBySide: { flexDirection: 'row' },
  book: { gap: 8, padding: 12, borderRadius: KIT_RADIUS.control },
  fill: { flex: 1 },
  line: { flexDirection: 'row', gap: 12 },
  figure: { alignItems: 'flex-end' },
});
