/*
 * Reads a product's packaging and lets the user describe it as two or three nested sizes, largest
 * first, one of which is the unit that stock is counted in. Answers go into a draft; Review checks
 * it and turns it into a preview with a change to send; Save sends that change with the token of
 * the packaging it was built on. The draft outlives the preview, so Back and a conflict return to
 * the same answers. When the packaging turns out to be stale, the footer offers nothing but
 * loading it again.
 */
import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { Banner, Button, Sheet, TextField } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { Rule } from '@/components/kit/LongList';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { ApiError } from '@/lib/api/api-error';
import {
  emptyPackagingLevel,
  type PackagingDraft,
  type PackagingLevelDraft,
  type PackagingPreview,
  type PackagingRow,
  packagingDraftProblem,
  packagingRowHolds,
  previewProductPackaging,
} from '@/lib/catalog/packaging-setup';
import { formatCurrency } from '@/lib/money';
import { pluralUnit } from '@/lib/quantities/packaging';
import { applyMerchantProductPackaging } from '@/services/catalog/business-api-service';
import { type LoadedPackaging, loadProductPackaging } from '@/services/catalog/packaging';
import type { ProductAsset } from '@/services/organisation/assets';

interface PackagingSetupSheetProps {
  merchantId: string;
  asset: ProductAsset;
  onClose(): void;
  /** With the number of units that were added. */
  onSaved(count: number): void;
}

/** Adds packs to a product: first how it is packed, then what will be added. */
export function PackagingSetupSheet(props: PackagingSetupSheetProps) {
  const { merchantId, asset, onClose } = props;
  const reading = useServerData(`packaging:${merchantId}:${asset.entityId}`, () =>
    loadProductPackaging(merchantId, asset.entityId),
  );
  if (reading.status === 'ready') {
    // Keyed by the token, the form starts afresh when a reload brings another one: the draft, the
    // preview and the stale mark all belonged to the former packaging.
    return <PackagingForm key={reading.data.token} {...props} packaging={reading.data} onReload={reading.retry} />;
  }
  return (
    <Sheet
      visible
      title={asset.name}
      onClose={onClose}
      footer={<Button title="Close" variant="secondary" onPress={onClose} />}
    >
      <Loaded from={reading} what="the packaging">
        {() => null}
      </Loaded>
    </Sheet>
  );
}

/**
 * The count is of levels, and so one more than the number of packs: a carton of bottles has 2, a
 * carton of packs of sachets has 3.
 */
const ARRANGEMENTS = [
  { count: 2, label: 'One pack', hint: 'Such as a carton of 24 bottles' },
  { count: 3, label: 'Packs inside a bigger pack', hint: 'Such as a carton of 12 packs, each with 6 sachets' },
];

/**
 * Each place is an index into the levels, largest first. Two levels give 0 and 1; three give 0, 1
 * and 2, with the middle put in between.
 */
const placesOf = (count: number) => [
  { at: 0, label: 'The largest', hint: 'It is broken down into smaller units' },
  ...(count === 3 ? [{ at: 1, label: 'In the middle', hint: 'It comes in bigger packs and is broken down too' }] : []),
  { at: count - 1, label: 'The smallest', hint: 'The packs are made up of it' },
];

interface FormProps extends PackagingSetupSheetProps {
  packaging: LoadedPackaging;
  onReload(): void;
}

function PackagingForm({ merchantId, asset, onClose, onSaved, packaging, onReload }: FormProps) {
  // Three levels are kept from the start, and the form shows the first levelCount of them, so
  // going from three to two and back doesn't lose what was filled in. levelCount and stockAt stay
  // null until answered, and the level fields wait for both.
  const [draft, setDraft] = useState<PackagingDraft>({
    levelCount: null,
    stockAt: null,
    levels: [emptyPackagingLevel(), emptyPackagingLevel(), emptyPackagingLevel()],
  });
  // While this is set, the sheet shows the resulting rows instead of the fields, and Save instead
  // of Review.
  const [preview, setPreview] = useState<PackagingPreview | null>(null);
  const [message, setMessage] = useState<string | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  /** Somebody else changed the units: what stands here is out of date. */
  const [isStale, setIsStale] = useState(false);
  // isSaving changes with the next render, so a second press before that would still see false.
  // The ref changes at once and stops it.
  const isUnderWay = useRef(false);
  const stockName = packaging.stock.name;
  const { currency } = asset;

  // The news is laid over the draft of this render, so fields that change together must come in
  // one call; of two calls in one handler, the second would undo the first. The message goes too,
  // as it spoke of the former answers.
  const change = (news: Partial<PackagingDraft>) => {
    setDraft({ ...draft, ...news });
    setMessage(null);
  };
  // Builds a new array in which one level is replaced and the others are passed on as they are.
  const changeLevel = (at: number, news: Partial<PackagingLevelDraft>) =>
    change({ levels: draft.levels.map((level, index) => (index === at ? { ...level, ...news } : level)) });

  const review = () => {
    // A problem keeps the user on the fields. Without one the preview opens, even if it has an
    // error of its own, which becomes the message; a null error clears what stood there before.
    const problem = packagingDraftProblem(packaging, draft);
    if (problem) return setMessage(problem);
    const next = previewProductPackaging({ ...packaging, currency }, draft);
    setMessage(next.error);
    setPreview(next);
  };

  const apply = async () => {
    // Save is disabled for a preview without a change, and the same condition is tested here, so
    // that nothing is sent without one.
    if (!preview?.change || isUnderWay.current || isStale) return;
    isUnderWay.current = true;
    setIsSaving(true);
    setMessage(null);
    try {
      // The token tells which reading of the packaging this change was built on.
      const change = { ...preview.change, expected_token: packaging.token };
      const { added_count } = await applyMerchantProductPackaging(merchantId, asset.entityId, change);
      // The count comes from the answer, not from the rows of the preview.
      onSaved(added_count);
    } catch (error) {
      const refusal = error instanceof ApiError ? error : null;
      // Both tests can apply to one answer. A 409 drops the preview and goes back to the fields
      // with the draft intact; the stale code swaps the buttons for a reload and makes apply
      // return early. Other failures leave the preview, so Save can be pressed again. An error
      // that isn't an ApiError gets the general message.
      if (refusal?.payload?.code === 'PACKAGING_STALE') setIsStale(true);
      if (refusal?.statusCode === 409) setPreview(null);
      setMessage(refusal?.message ?? 'Could not save packaging. Try again.');
    }
    // Reached after success and failure alike, since the catch doesn't throw again. Without the
    // reset, every later press of Save would return early.
    isUnderWay.current = false;
    setIsSaving(false);
  };

  // Stale is tested first, so it wins whether or not a preview is still set.
  const footer = isStale ? (
    <Button title="Load it again" style={styles.button} onPress={onReload} />
  ) : preview ? (
    <>
      <Button
        title="Back"
        variant="secondary"
        disabled={isSaving}
        style={styles.button}
        onPress={() => {
          // The draft isn't touched, so the fields come back as they were filled in.
          setPreview(null);
          setMessage(null);
        }}
      />
      <Button
        title="Save"
        loading={isSaving}
        disabled={!preview.change}
        style={styles.button}
        onPress={() => void apply()}
      />
    </>
  ) : (
    <>
      <Button title="Cancel" variant="secondary" style={styles.button} onPress={onClose} />
      <Button title="Review" style={styles.button} onPress={review} />
    </>
  );

  // The questions appear in turn: the arrangement, then the place of the stock unit, then the
  // levels. Choosing an arrangement clears stockAt, since place 2 exists with three levels but not
  // with two.
  return (
    <Sheet
      visible
      scroll
      title={`Packaging of ${asset.name}`}
      onClose={onClose}
      footer={
        <View style={styles.foot}>
          {message ? <Banner tone="warning">{message}</Banner> : null}
          <View style={styles.buttons}>{footer}</View>
        </View>
      }
    >
      <View style={styles.body}>
        {preview ? (
          <View>
            {preview.rows.map((row, at) => (
              <View key={row.key}>
                {at > 0 ? <Rule /> : null}
                <PreviewRow
                  row={row}
                  next={preview.rows[at + 1]}
                  currentCents={packaging.stock.priceCents}
                  currency={currency}
                />
              </View>
            ))}
          </View>
        ) : (
          <>
            <Hint>{`Stock is counted in: ${stockName}. Packs are sold and received in their own size.`}</Hint>
            <RadioRows label="How is it packed?">
              {ARRANGEMENTS.map(({ count, label, hint }) => (
                <RadioRow
                  key={count}
                  label={label}
                  hint={hint}
                  checked={draft.levelCount === count}
                  onPress={() => change({ levelCount: count, stockAt: null })}
                />
              ))}
            </RadioRows>
            {draft.levelCount ? (
              <>
                <SectionHeading>{`Where does the ${stockName} fit?`}</SectionHeading>
                <RadioRows label={`Where does the ${stockName} fit?`}>
                  {placesOf(draft.levelCount).map(({ at, label, hint }) => (
                    <RadioRow
                      key={at}
                      label={label}
                      hint={hint}
                      checked={draft.stockAt === at}
                      onPress={() => change({ stockAt: at })}
                    />
                  ))}
                </RadioRows>
              </>
            ) : null}
            {draft.levelCount && draft.stockAt !== null
              ? draft.levels.slice(0, draft.levelCount).map((level, at, levels) => (
                  <LevelFields
                    // biome-ignore lint/suspicious/noArrayIndexKey: a level is its place
                    key={at}
                    level={level}
                    stockName={at === draft.stockAt ? stockName : null}
                    nextName={
                      at + 1 < levels.length
                        ? at + 1 === draft.stockAt
                          ? stockName
                          : levels[at + 1]?.name || 'Unit'
                        : null
                    }
                    packaging={packaging}
                    currency={currency}
                    onChange={(news) => changeLevel(at, news)}
                  />
                ))
              : null}
          </>
        )}
      </View>
    </Sheet>
  );
}

interface LevelFieldsProps {
  level: PackagingLevelDraft;
  /** Of the level that the stock is counted in. */
  stockName: string | null;
  /**
   * Of the level one step smaller, or null for the smallest, which holds nothing. With Sachet as
   * stock unit in the smallest of three places and no name yet in the middle, the largest gets
   * "Unit" and the middle gets "Sachet".
   */
  nextName: string | null;
  packaging: LoadedPackaging;
  currency: string | null;
  onChange(news: Partial<PackagingLevelDraft>): void;
}

function LevelFields({ level, stockName, nextName, packaging, currency, onChange }: LevelFieldsProps) {
  // While no unit is chosen and the name is empty, the labels leave it out and read "Price of
  // one".
  const name = stockName ?? level.name;
  // A unit that the product already has shows neither the price field nor the selling choice. How
  // many of the next unit it holds is still asked.
  const known = packaging.units.find(({ uomId }) => uomId === level.uomId);
  return (
    <View style={styles.level}>
      {stockName ? (
        <Label>{stockName}</Label>
      ) : (
        <FilterSelect
          fill
          label="Unit"
          value={level.uomId}
          options={[
            { value: '', label: 'Choose' },
            ...packaging.choices.map(({ id, name: unit }) => ({ value: id, label: unit })),
          ]}
          onChange={(uomId) => onChange({ uomId, name: packaging.choices.find(({ id }) => id === uomId)?.name ?? '' })}
        />
      )}
      <View style={styles.beside}>
        {nextName ? (
          <TextField
            label={`${pluralUnit(nextName, 2)} in one${name ? ` ${name}` : ''}`}
            placeholder="e.g. 24"
            inputMode="decimal"
            value={level.holds}
            onChangeText={(holds) => onChange({ holds })}
            containerStyle={styles.half}
          />
        ) : null}
        {known ? null : (
          <TextField
            label={`Price of one${name ? ` ${name}` : ''}`}
            placeholder={stockName ? 'As it is' : 'By what it holds'}
            inputMode="decimal"
            currency={currency}
            value={level.price}
            onChangeText={(price) => onChange({ price })}
            containerStyle={styles.half}
          />
        )}
      </View>
      {known ? <Hint>This unit is set up already, and stays as it is.</Hint> : null}
      {stockName || known ? null : (
        <CheckRow
          label="Sell this size"
          hint="Otherwise it only says how the goods are packed."
          checked={level.isSold}
          onChange={(isSold) => onChange({ isSold })}
        />
      )}
    </View>
  );
}

/**
 * Typed over the status, so a newly added status won't compile until it has words here.
 */
const ROLES: Record<PackagingRow['status'], string> = {
  stock: 'Stock unit',
  existing: 'Already set up',
  reference: 'Reference only',
  conflict: 'Conflicting unit',
  new: 'New unit',
};

interface PreviewRowProps {
  row: PackagingRow;
  /**
   * The row that follows in the preview, which the words on what this one holds are made from;
   * undefined for the last.
   */
  next: PackagingRow | undefined;
  currentCents: number | null;
  currency: string | null;
}

function PreviewRow({ row, next, currentCents, currency }: PreviewRowProps) {
  const { name, status, priceCents } = row;
  // True for a changed stock price, such as 1500 against 1200 before, and the former price is then
  // added below. With a former price of null or 0 this is falsy and nothing is added; the ternary
  // where it is used keeps a 0 from being rendered.
  const isRepriced = status === 'stock' && priceCents !== null && currentCents && priceCents !== currentCents;
  // Null means that there is no price and becomes a dash, while a price of 0 is formatted like any
  // other.
  const price = priceCents === null ? '—' : formatCurrency(priceCents, currency);
  return (
    <View style={styles.row}>
      <View style={styles.words}>
        <Label>{name}</Label>
        <Hint>{[ROLES[status], packagingRowHolds(row, next)].filter(Boolean).join(' · ')}</Hint>
      </View>
      <View style={styles.price}>
        <Label style={styles.figure}>{price}</Label>
        {status === 'reference' ? <Hint>Estimate</Hint> : null}
        {isRepriced ? <Hint style={styles.figure}>{`Was ${formatCurrency(currentCents, currency)}`}</Hint> : null}
      </View>
    </View>
  );
}

/**
 * Tabular digits share one width, so prices under one another line up.
 */
const styles = StyleSheet.create({
  body: { gap: 12 },
  foot: { gap: 12, marginTop: 16 },
  buttons: { flexDirection: 'row', gap: 12 },
  button: { flex: 1 },
  level: { gap: 8, paddingTop: 8 },
  beside: { flexDirection: 'row', gap: 12 },
  half: { flex: 1, minWidth: 0 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 56, paddingVertical: 8 },
  words: { flex: 1, minWidth: 0, gap: 2 },
  price: { alignItems: 'flex-end' },
  figure: { fontVariant: ['tabular-nums'] },
});
