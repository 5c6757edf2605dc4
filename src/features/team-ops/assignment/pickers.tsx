/*
 * Offers two choosers, one for where customers come from and one for who receives them. Each shows
 * the present choice on a trigger that opens a sheet of rows, and pressing a row hands the choice
 * to the caller's setter and closes the sheet. Reps, the pool and the whole outlet are first
 * turned into the same Choice shape, so that one row component can draw them all. The choice
 * itself lives with the caller; only the open state and the search text are kept here.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Sheet, StatusBadge } from '@/components/kit';
import { Initials } from '@/components/kit/Initials';
import { Hint } from '@/components/kit/Words';
import { SearchField } from '@/components/report';
import {
  type AssignmentSource,
  assignmentSourceKey,
  destinationOptions,
  matchesAssignmentSourceSearch,
  sourceDisplayName,
  sourceTriggerSub,
  sourceTriggerTitle,
} from '@/lib/rep-books/assignment';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { rowHighlight } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import type { Assignment, Desk } from './use-assignment';

const AVATAR = 36;

/**
 * What a row in either sheet needs to know, whoever it stands for.
 */
interface Choice {
  /** Also chooses the avatar's colour. */
  key: string;
  name: string;
  sub: string;
  /**
   * A rep's book count, the pool's count or the count of all customers, depending on the row.
   */
  shopCount: number;
  /**
   * Left undefined for the pool, whose row then has no such figure.
   */
  coveringCount?: number;
  onLeave?: boolean;
}

/**
 * Used by both sheets, so a rep looks the same as giver and as receiver. With the user id as key,
 * the avatar's colour is the same in both too. Someone who has left but is still among the desk's
 * reps stays in the source list under a different line.
 */
const repChoice = ({
  userId,
  displayName,
  hasLeft,
  bookCount,
  coveringCount,
  onLeave,
}: Desk['reps'][number]): Choice => ({
  key: userId,
  name: displayName,
  sub: hasLeft ? 'No longer a Sales Rep' : 'Sales Rep',
  shopCount: bookCount,
  coveringCount,
  onLeave,
});

/** From whose book customers are taken, or whose history is read. */
export function SourcePicker({ desk, source, takeFrom }: Pick<Assignment, 'desk' | 'source' | 'takeFrom'>) {
  // Takes three members and not the whole assignment, so the history tab can pass a source and a
  // setter of its own without touching the one used for the move.
  const [isOpen, setIsOpen] = useState(false);
  const [query, setQuery] = useState('');
  // The two fixed sources go first, then the reps in the desk's order. The name is put beside the
  // source so that the search filter has it at hand, and 'as const' keeps kind a literal, as the
  // union needs.
  const sources: (AssignmentSource & { name?: string })[] = [
    { kind: 'all' },
    { kind: 'pool' },
    ...desk.reps.map(({ userId, displayName }) => ({
      kind: 'owner' as const,
      ownerUserId: userId,
      name: displayName,
    })),
  ];
  // Called just for the sources listed above, so an owner is found among the reps and leaves at
  // the first return. The rest serves the pool and 'all': the first gets poolCount alone, the
  // second the desk's customer and cover counts.
  const choiceOf = (one: AssignmentSource): Choice => {
    // False for a source that isn't an owner, and undefined when no rep matches; either way the
    // rep's row is passed over.
    const rep = one.kind === 'owner' && desk.reps.find(({ userId }) => userId === one.ownerUserId);
    if (rep) return repChoice(rep);
    const about = { key: one.kind, name: sourceDisplayName(one, desk.reps), sub: sourceTriggerSub(one) };
    if (one.kind === 'pool') return { ...about, shopCount: desk.poolCount };
    return { ...about, shopCount: desk.customerCount, coveringCount: desk.coverCount };
  };
  // Clears the search too, whether a row was pressed or the sheet dismissed, so the next opening
  // starts with an empty field.
  const close = () => {
    setIsOpen(false);
    setQuery('');
  };
  return (
    <>
      <Trigger
        title={sourceTriggerTitle(source, desk.reps)}
        sub={sourceTriggerSub(source)}
        onPress={() => setIsOpen(true)}
      />
      <Sheet visible={isOpen} onClose={close} title="Take customers from" scroll>
        <View style={styles.list}>
          <SearchField value={query} onChangeText={setQuery} placeholder="Search Sales Rep" />
          {sources
            .filter((one) => matchesAssignmentSourceSearch(one, query))
            .map((one) => (
              <SourceMenuRow
                key={assignmentSourceKey(one)}
                choice={choiceOf(one)}
                isSelected={assignmentSourceKey(one) === assignmentSourceKey(source)}
                onPress={() => {
                  // The object goes out as it is, with the name on a rep's source. The sources are
                  // built anew on every render, so the selected row is found by comparing
                  // assignmentSourceKey; comparing the objects themselves would fail.
                  takeFrom(one);
                  close();
                }}
              />
            ))}
        </View>
      </Sheet>
    </>
  );
}

/** Who gets the customers. */
export function DestinationPicker({ assignment }: { assignment: Assignment }) {
  const { desk, source, mode, destination, setDestination } = assignment;
  const [isOpen, setIsOpen] = useState(false);
  // Worked out anew on each render. If a change of source or mode takes the chosen rep out of the
  // options, nothing matches any more and the trigger goes back to 'Pick a Sales Rep'.
  const options = destinationOptions({ source, reps: desk.reps, mode });
  // Nobody picked means the pool, where customers can go for good.
  const chosen = options.find(({ userId }) => userId === (destination ?? ''));
  return (
    <>
      <Trigger
        title={chosen?.displayName ?? 'Pick a Sales Rep'}
        sub="Destination rep"
        label={`Give to ${chosen?.displayName ?? 'a Sales Rep'}`}
        isEmpty={!chosen}
        onPress={() => setIsOpen(true)}
      />
      <Sheet visible={isOpen} onClose={() => setIsOpen(false)} title="Give to" scroll>
        <View style={styles.list}>
          {options.map(({ userId, displayName }) => {
            // The pool isn't one of the desk's reps, so this lookup finds nothing for it and the
            // row falls back to the pool's own choice.
            const rep = desk.reps.find((one) => one.userId === userId);
            // The key is the same 'pool' that SourcePicker uses, which gives the pool one avatar
            // colour in both sheets.
            const pool = { key: 'pool', name: displayName, sub: 'Unassigned pool', shopCount: desk.poolCount };
            return (
              <SourceMenuRow
                key={userId}
                choice={rep ? repChoice(rep) : pool}
                isSelected={userId === chosen?.userId}
                onPress={() => {
                  // An option without a user id is stored as null, and the lookup of the chosen
                  // option turns null back again. The two have to change together, or the pool
                  // could be picked but never show as selected.
                  setDestination(userId || null);
                  setIsOpen(false);
                }}
              />
            );
          })}
          {options.length === 0 ? <Hint>There is no other Sales Rep at this outlet.</Hint> : null}
        </View>
      </Sheet>
    </>
  );
}

interface TriggerProps {
  title: string;
  sub: string;
  /**
   * Spoken by a screen reader in place of the title, where the title alone doesn't say what the
   * button is for. Left out, it is the title.
   */
  label?: string;
  /**
   * Greys the title, which is then a prompt and not somebody's name.
   */
  isEmpty?: boolean;
  onPress(): void;
}

function Trigger({ title, sub, label = title, isEmpty, onPress }: TriggerProps) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.trigger,
        { backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
        (pressed || hovered) && rowHighlight(colors),
      ]}
    >
      <View style={styles.texts}>
        <Hint>{sub}</Hint>
        <AppText weight="semiBold" numberOfLines={1} style={{ color: isEmpty ? colors.neutral : colors.neutralStrong }}>
          {title}
        </AppText>
      </View>
      <Icon name="chevron-down" size={18} color={colors.neutral} />
    </Pressable>
  );
}

interface SourceMenuRowProps {
  choice: Choice;
  isSelected: boolean;
  onPress(): void;
}

/**
 * A selected row gets no highlight on press or hover: that style comes later in the array and
 * could cover the colour that marks the selection.
 */
function SourceMenuRow({ choice, isSelected, onPress }: SourceMenuRowProps) {
  const colors = useThemeColor();
  const { background, foreground } = getThemeAvatarPalette(choice.key, colors.mode === 'dark');
  // A count of 3 shows as a highlighted '+3' and 0 as a plain '0', while undefined leaves the
  // figure out.
  const { coveringCount } = choice;
  return (
    <Pressable
      role="button"
      accessibilityLabel={choice.name}
      accessibilityState={{ selected: isSelected }}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.row,
        isSelected && { backgroundColor: colors.primarySoft },
        (pressed || hovered) && !isSelected && rowHighlight(colors),
      ]}
    >
      <View style={[styles.avatar, { backgroundColor: background }]}>
        <Initials name={choice.name} color={foreground} within={AVATAR} />
      </View>
      <View style={styles.texts}>
        <View style={styles.heading}>
          <AppText weight="semiBold" numberOfLines={1} style={[styles.name, { color: colors.neutralStrong }]}>
            {choice.name}
          </AppText>
          {choice.onLeave ? <StatusBadge label="Leave" tone="warning" /> : null}
        </View>
        <Hint numberOfLines={1}>{choice.sub}</Hint>
      </View>
      <Figure label="Shops" value={String(choice.shopCount)} />
      {coveringCount === undefined ? null : (
        <Figure
          label="Covering"
          value={coveringCount > 0 ? `+${coveringCount}` : '0'}
          isHighlighted={coveringCount > 0}
        />
      )}
    </Pressable>
  );
}

/**
 * The value comes as text, so the caller decides on a sign such as the plus.
 */
function Figure({ label, value, isHighlighted }: { label: string; value: string; isHighlighted?: boolean }) {
  const colors = useThemeColor();
  return (
    <View style={styles.figure}>
      <AppText weight="semiBold" style={{ color: isHighlighted ? colors.primary : colors.neutralStrong }}>
        {value}
      </AppText>
      <Hint>{label}</Hint>
    </View>
  );
}

/**
 * The figure's minimum width of 48 keeps short numbers in line from row to row. The texts take the
 * remaining width and, with a minWidth of 0, may shrink, so a long name is cut and doesn't push
 * the figures out.
 */
const styles = StyleSheet.create({
  list: { gap: 4 },
  trigger: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 56,
    paddingHorizontal: 14,
    paddingVertical: 6,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 60,
    paddingHorizontal: 8,
    paddingVertical: 6,
    borderRadius: KIT_RADIUS.control,
  },
  avatar: { width: AVATAR, height: AVATAR, borderRadius: AVATAR / 2, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  heading: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 2 },
  name: { flexShrink: 1 },
  figure: { alignItems: 'flex-end', minWidth: 48 },
});
