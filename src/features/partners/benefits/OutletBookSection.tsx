/*
 * Shows which price book a partner's members buy by at the open outlet and lets staff with the
 * update right change it. Opening the panel copies the assigned book into a local choice and loads
 * the books to choose from. Saving sends that choice and passes the returned partner to the
 * parent, which supplies the record this card draws from. Books that would fit but are not enabled
 * here are named in a link to the outlet settings.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, Card } from '@/components/kit';
import { LinkRow } from '@/components/kit/LinkRow';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { assignedBookOf, partnerBookSummary, untilBookBegins } from '@/lib/customers/partners/books';
import { type PartnerRecord, partnerErrorMessage } from '@/lib/customers/partners/record';
import { listPriceBooks, type PriceBookRecord } from '@/services/catalog/price-books';
import { listOutletBooks, setPartnerOutletBook } from '@/services/customers/partners';
import { useThemeColor } from '@/theme/theme-store';
import { useOpenScope } from '../frame/scope';
import type { BookNames } from '../texts';

interface OutletBookSectionProps {
  partner: PartnerRecord;
  names: BookNames;
  onSaved(partner: PartnerRecord): void;
}

/** By which price book the partner's members buy at this outlet. */
export function OutletBookSection({ partner, names, onSaved }: OutletBookSectionProps) {
  const { storeId, canUpdate, canReadBooks } = useOpenScope();
  const colors = useThemeColor();
  // Today in the outlet's timezone, not the device's, for the hint about when a book begins.
  const today = useBusinessToday(useStoreTimezone(storeId));
  // Read from the partner on each render, so it changes only when the parent passes a changed
  // record. Save stays disabled while the choice equals it.
  const assigned = assignedBookOf(partner);
  const [isOpen, setIsOpen] = useState(false);
  const [isSaved, setIsSaved] = useState(false);
  // Null is a real choice, "No book", and is sent to the server as such.
  const [chosen, setChosen] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [isBusy, run] = useOneAtATime();
  // The key is null while the panel is closed, so the books are asked for only once it opens.
  const books = useServerData(isOpen ? `outlet-books:${storeId}` : null, async () => {
    // The full list needs its own right. Without it an empty list stands in: the enabled books can
    // still be chosen, and no link to disabled ones appears.
    const [enabled, all] = await Promise.all([listOutletBooks(storeId), canReadBooks ? listPriceBooks(storeId) : []]);
    // Keeps active books of the partner's outlet catalogue that are not enabled here. If A and B
    // are active in that catalogue, C is inactive and only A is enabled, the link names B alone.
    const isOff = ({ id, is_active, catalog_id }: PriceBookRecord) =>
      is_active && catalog_id === partner.outlet_catalog_id && !enabled.some((book) => book.id === id);
    return { enabled, off: all.filter(isOff) };
  });

  // Closes the panel only on success. A failure leaves it open with the choice intact and the
  // message inside, so the user can press Save again.
  async function save() {
    setError(null);
    try {
      // The parent gets the record the server returned, not one patched here.
      onSaved(await setPartnerOutletBook(storeId, partner.id, chosen));
      setIsOpen(false);
      setIsSaved(true);
    } catch (failure) {
      setError(partnerErrorMessage(failure, 'Could not save this price book. Try again.'));
    }
  }
  // Starts from the assigned book each time, because Cancel leaves the abandoned choice in state.
  // The old error and the "Saved" note go too, as they belong to the previous round.
  const open = () => {
    setChosen(assigned);
    setError(null);
    setIsSaved(false);
    setIsOpen(true);
  };
  return (
    <Card style={styles.card}>
      <SectionHeading inCard>Price book at this outlet</SectionHeading>
      <Label>{partnerBookSummary(partner, names)}</Label>
      {isSaved ? <Hint aria-live="polite">Saved. Tills pick it up on their next sync.</Hint> : null}
      {canUpdate && !isOpen ? (
        <Button variant="outline" title="Change price book" onPress={open} style={styles.start} />
      ) : null}
      {isOpen ? (
        <Loaded from={books} what="the price books">
          {({ enabled, off }) => (
            <>
              <RadioRows label="Price book">
                <RadioRow
                  label="No book"
                  hint={
                    partner.parent_partner_id
                      ? `Uses ${partner.parent_name ?? 'the parent'}’s book`
                      : 'Members pay what everybody pays'
                  }
                  checked={chosen === null}
                  onPress={() => setChosen(null)}
                />
                {enabled.map((book) => (
                  <RadioRow
                    key={book.id}
                    label={book.is_active ? book.name : `${book.name} (inactive)`}
                    hint={untilBookBegins(book, today)}
                    checked={chosen === book.id}
                    onPress={() => setChosen(book.id)}
                  />
                ))}
              </RadioRows>
              {off.length > 0 ? (
                <LinkRow
                  icon="toggle-outline"
                  label={`Not switched on at this outlet: ${off.map(({ name }) => name).join(', ')}`}
                  hint="Switch it on under Outlets → Price books"
                  onPress={() =>
                    router.push({ pathname: '/merchant/outlets', params: { storeId, tab: 'price_books' } })
                  }
                />
              ) : enabled.length === 0 ? (
                <Hint>No price book is enabled here. Enable one on the outlet’s Price books tab first.</Hint>
              ) : null}
              {error ? (
                <Hint role="alert" style={{ color: colors.danger }}>
                  {error}
                </Hint>
              ) : null}
              <View style={styles.actions}>
                <Button variant="outline" title="Cancel" disabled={isBusy} onPress={() => setIsOpen(false)} />
                <Button
                  title="Save price book"
                  disabled={chosen === assigned}
                  loading={isBusy}
                  onPress={() => void run(save)}
                />
              </View>
            </>
          )}
        </Loaded>
      ) : null}
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { gap: 12 },
  start: { alignSelf: 'flex-start' },
  actions: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'flex-end', gap: 12 },
});
