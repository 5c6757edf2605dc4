/*
 * Shows the customers that can be moved as rows of checkboxes, under a head that ticks or clears
 * everything in view. The rows are the assignment's loaded customers, narrowed by the search text.
 * The ticks live in the assignment's selection, an array of ids that is replaced at each change
 * and not altered in place. The head and the rows work out their marks from that same array, so
 * they agree after every press.
 */
import { FlatList, RefreshControl, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { Loaded } from '@/components/data';
import { EmptyState, StatusBadge } from '@/components/kit';
import { Initials } from '@/components/kit/Initials';
import { Rule } from '@/components/kit/LongList';
import { Hint } from '@/components/kit/Words';
import { useTeamOpsListStyles } from '@/components/team-ops';
import { checklistCountLabel } from '@/lib/rep-books/assignment';
import { type AssignmentCustomer, filterAssignmentCustomersBySearch } from '@/services/session/rep-books';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { OPACITY, rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { ASSIGNMENT_CHECKLIST_TITLE, ASSIGNMENT_EMPTY_CUSTOMERS, assignmentCustomerCoverBadge } from './texts';
import type { Assignment } from './use-assignment';

/**
 * Sizes the avatar's box and the initials within it, and its half rounds the corners to a circle.
 */
const AVATAR = 36;
/**
 * 'mixed' stands for some picks while not everything in view is picked.
 */
type Check = boolean | 'mixed';
/**
 * Pairs and not an object, since true and false can't be an object's keys without turning into
 * text.
 */
const MARKS: readonly [Check, IconName][] = [
  [true, 'checkbox'],
  ['mixed', 'remove-circle'],
  [false, 'square-outline'],
];

/**
 * True and 'mixed' both take the primary colour, because a non-empty string is truthy; false alone
 * is neutral.
 */
function CheckMark({ checked }: { checked: Check }) {
  const colors = useThemeColor();
  const glyph = MARKS.find(([state]) => state === checked)?.[1] ?? 'square-outline';
  return <Icon name={glyph} size={22} color={checked ? colors.primary : colors.neutral} />;
}

/** Who is to be moved. What is picked stays so while a search hides it. */
export function CustomerChecklist({ assignment, query }: { assignment: Assignment; query: string }) {
  const { customers, selection, setSelection, source } = assignment;
  const colors = useThemeColor();
  const styles = useTeamOpsListStyles();
  // Until the customers have loaded this is an empty list, which also disables the head.
  const loaded = customers.data ?? [];
  const visible = filterAssignmentCustomersBySearch(loaded, query);
  // A set keeps the lookup for each row quick, while the selection itself stays an array.
  const picked = new Set(selection);
  // every() is true for an empty list, so without the length check a search that finds nobody
  // would show the head as ticked.
  const areAllPicked = visible.length > 0 && visible.every(({ id }) => picked.has(id));
  // With 5 in view, 2 picks give 'mixed', all 5 give true and no pick gives false. Hidden picks
  // count too: one of them, with none picked in view, gives 'mixed'.
  const checked: Check = areAllPicked || (selection.length > 0 && 'mixed');

  // Touches only the customers in view. With a and b in view and c picked but hidden, the first
  // press gives c, a, b, and the next takes a and b away and leaves c. The set in the second
  // branch keeps an id that was already picked from being added twice.
  const toggleAll = () => {
    const ids = new Set(visible.map(({ id }) => id));
    if (areAllPicked) setSelection(selection.filter((id) => !ids.has(id)));
    else setSelection([...new Set([...selection, ...ids])]);
  };
  // Works from the picks of the current render, so it has to be made anew each time; an older copy
  // kept in a memo would write back a stale selection.
  const toggle = (id: string) =>
    setSelection(picked.has(id) ? selection.filter((other) => other !== id) : [...selection, id]);

  return (
    <View style={[styles.tableShell, own.shell]}>
      <Pressable
        role="checkbox"
        accessibilityLabel="Select all visible customers"
        accessibilityState={{ checked, disabled: visible.length === 0 }}
        disabled={visible.length === 0}
        onPress={toggleAll}
        style={({ pressed }) => [styles.tableMeta, own.head, pressed && { opacity: OPACITY.pressed }]}
      >
        <CheckMark checked={checked} />
        <AppText weight="semiBold" style={[own.fill, { color: colors.primary }]}>
          {ASSIGNMENT_CHECKLIST_TITLE}
        </AppText>
        <Hint>{checklistCountLabel(selection.length, visible.length)}</Hint>
      </Pressable>
      <Loaded from={customers} what="the customers">
        {() => (
          <FlatList
            data={visible}
            extraData={selection}
            keyExtractor={({ id }) => id}
            renderItem={({ item }) => (
              <CustomerRow
                customer={item}
                isPicked={picked.has(item.id)}
                showsOwner={source.kind === 'all'}
                onToggle={toggle}
              />
            )}
            ItemSeparatorComponent={Rule}
            ListEmptyComponent={
              loaded.length === 0 ? (
                <EmptyState icon="people-outline" title={ASSIGNMENT_EMPTY_CUSTOMERS} />
              ) : (
                <EmptyState
                  icon="search-outline"
                  title="No customers match that search."
                  description="Try another name or area."
                />
              )
            }
            initialNumToRender={14}
            windowSize={5}
            keyboardShouldPersistTaps="handled"
            refreshControl={<RefreshControl refreshing={customers.isRefreshing} onRefresh={customers.retry} />}
            tabIndex={0}
            style={own.list}
          />
        )}
      </Loaded>
    </View>
  );
}

interface CustomerRowProps {
  customer: AssignmentCustomer;
  isPicked: boolean;
  /**
   * Set when the source is all customers. The line under the name then reads 'area · owner', with
   * a dash in place of a missing area.
   */
  showsOwner: boolean;
  onToggle(id: string): void;
}

function CustomerRow({ customer, isPicked, showsOwner, onToggle }: CustomerRowProps) {
  const colors = useThemeColor();
  const { id, name, area, ownerName, coverRepName } = customer;
  // The palette goes by the id and not by the name, so a renamed customer keeps the same colour.
  const { background, foreground } = getThemeAvatarPalette(id, colors.mode === 'dark');
  const badge = assignmentCustomerCoverBadge(coverRepName);
  return (
    <Pressable
      role="checkbox"
      accessibilityLabel={name}
      accessibilityState={{ checked: isPicked }}
      onPress={() => onToggle(id)}
      style={({ pressed, hovered }) => [
        own.row,
        isPicked && { backgroundColor: colors.primarySoft },
        (pressed || hovered) && !isPicked && rowHighlight(colors),
      ]}
    >
      <CheckMark checked={isPicked} />
      <View style={[own.avatar, { backgroundColor: background }]}>
        <Initials name={name} color={foreground} within={AVATAR} />
      </View>
      <View style={own.texts}>
        <View style={own.heading}>
          <AppText weight="semiBold" numberOfLines={1} style={[own.name, { color: colors.neutralStrong }]}>
            {name}
          </AppText>
          {badge ? <StatusBadge label={badge} tone="warning" /> : null}
        </View>
        <Hint numberOfLines={1}>{[area ?? '—', ...(showsOwner ? [ownerName] : [])].join(' · ')}</Hint>
      </View>
    </Pressable>
  );
}

/**
 * The negative outline offset draws the focus ring inside the element's edge, where a neighbour or
 * a clipping parent can't cover it. A minWidth of 0 lets the texts shrink below their natural
 * width, which cutting a long name to one line depends on.
 */
const own = StyleSheet.create({
  fill: { flex: 1 },
  shell: { flex: 1, minHeight: 220 },
  head: { flexWrap: 'nowrap', minHeight: TOUCH_TARGET, outlineOffset: -3 },
  list: { flex: 1, outlineOffset: -3 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 60,
    paddingHorizontal: 14,
    paddingVertical: 8,
    outlineOffset: -3,
  },
  avatar: { width: AVATAR, height: AVATAR, borderRadius: AVATAR / 2, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  heading: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8, rowGap: 2 },
  name: { flexShrink: 1 },
});
