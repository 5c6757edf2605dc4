/*
 * Helps choose one taxonomy leaf for a product in two ways: a short list of matches and a tree to
 * walk down. With an empty search box the matches come from the product's name and the tree stands
 * below them; typing replaces both with search results. Every way ends in `onSelect` with a leaf,
 * and the caller passes the choice back as `selectedId`. Only the query and the opened levels are
 * kept here.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { TextField } from '@/components/kit';
import {
  findLeafByPath,
  getSiblingSegments,
  orderChannelSegmentsByStoreChannel,
  searchChannelLeaves,
} from '@/lib/catalog/taxonomy/matching';
import type { ChannelTaxonomyIndex, TaxonomyLeaf } from '@/lib/catalog/taxonomy/tree';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from '../parts';

interface CategoryFinderProps {
  productName: string;
  index: ChannelTaxonomyIndex;
  /** What the outlet mainly sells comes first. */
  storeChannelId: string | null;
  /**
   * Null when nothing is chosen. The finder never sets it itself, so a mark moves only after the
   * caller has taken up `onSelect`.
   */
  selectedId: string | null;
  onSelect(leaf: TaxonomyLeaf): void;
}

/** One category for one product: what its name suggests, a search, and the tree level by level. */
export function CategoryFinder(finder: CategoryFinderProps) {
  const { productName, index, storeChannelId, selectedId, onSelect } = finder;
  const [query, setQuery] = useState('');
  // A query of spaces counts as no search, so the suggestions and the tree stay.
  const isSearching = query.trim() !== '';
  // One lookup serves both uses: up to 8 results for a typed query, up to 3 for the product's
  // name.
  const found = searchChannelLeaves(index, isSearching ? query : productName, isSearching ? 8 : 3, storeChannelId);
  return (
    <View style={layout.stack}>
      <TextField
        accessibilityLabel="Search categories"
        placeholder="Search categories"
        autoCorrect={false}
        clearable
        value={query}
        onChangeText={setQuery}
      />
      {found.length > 0 ? (
        <View>
          {isSearching ? null : <Hint>{`Fits “${productName.trim()}”`}</Hint>}
          {found.map((leaf) => (
            <LeafRow key={leaf.id} leaf={leaf} selected={leaf.id === selectedId} onPress={() => onSelect(leaf)} />
          ))}
        </View>
      ) : null}
      {isSearching && found.length === 0 ? <Hint>No category matches that search.</Hint> : null}
      {isSearching ? null : <Levels {...finder} />}
    </View>
  );
}

interface LineProps {
  label: string;
  icon?: IconName;
  selected?: boolean;
  disabled?: boolean;
  onPress(): void;
}

function Line({ label, icon, selected = false, disabled = false, onPress }: LineProps) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityState={{ selected, disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        layout.row,
        styles.line,
        selected && { backgroundColor: colors.primarySoft },
        (pressed || hovered) && rowHighlight(colors),
      ]}
    >
      <Body style={layout.fill}>{label}</Body>
      {icon ? <Icon name={icon} size={18} color={selected ? colors.primary : colors.neutral} /> : null}
    </Pressable>
  );
}

/**
 * `label` and `icon` come after the spread, so they are set here and nowhere else. A leaf without
 * a breadcrumb path is shown by its name.
 */
function LeafRow({ leaf, ...line }: Omit<LineProps, 'label' | 'icon'> & { leaf: TaxonomyLeaf }) {
  return <Line {...line} label={leaf.breadcrumb_path || leaf.name} icon={line.selected ? 'checkmark' : undefined} />;
}

/**
 * Walks the tree one level at a time. It is unmounted during a search, so clearing the search box
 * starts again at the first level.
 */
function Levels({ index, storeChannelId, selectedId, onSelect }: CategoryFinderProps) {
  const colors = useThemeColor();
  // A channel has only one top: nobody is asked to choose it.
  const tops = getSiblingSegments(index, [], 0);
  // With a single top, say "Retail", the path starts as ["Retail"] and the list begins with its
  // children. With several tops the root is empty and the tops themselves are listed.
  const root = tops.length === 1 ? tops : [];
  // Holds only what the person opened, without the automatic root. Back therefore can't climb
  // above that root, and the heading leaves it out.
  const [opened, setOpened] = useState<readonly string[]>([]);
  const path = [...root, ...opened];
  const segments = getSiblingSegments(index, path, path.length);
  // The store's channel affects the order only at the very top. With a single top the path is
  // never empty, so this sorting doesn't apply.
  const shown = path.length === 0 ? orderChannelSegmentsByStoreChannel(index, segments, storeChannelId) : segments;
  return (
    <View>
      {opened.length > 0 ? (
        <Pressable
          role="button"
          accessibilityLabel="Back to all categories above"
          onPress={() => setOpened(opened.slice(0, -1))}
          style={[layout.row, styles.line]}
        >
          <Icon name="chevron-back" size={18} color={colors.primary} />
          <Strong style={layout.fill}>{opened.join(' / ')}</Strong>
        </Pressable>
      ) : (
        <Hint>All categories</Hint>
      )}
      {shown.map((segment) => {
        const here = [...path, segment];
        // A segment with anything beneath it is a level to open, even if a leaf has the same path.
        // Only one without children is looked up as a leaf: for path ["A"] and segment "B", the
        // children of ["A", "B"] at depth 2 are checked first.
        const leaf = getSiblingSegments(index, here, here.length).length > 0 ? null : findLeafByPath(index, here);
        const isSelected = leaf !== null && leaf.id === selectedId;
        return (
          <Line
            key={segment}
            label={segment}
            selected={isSelected}
            icon={isSelected ? 'checkmark' : leaf ? undefined : 'chevron-forward'}
            onPress={() => (leaf ? onSelect(leaf) : setOpened([...opened, segment]))}
          />
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  line: { minHeight: TOUCH_TARGET, paddingHorizontal: 8, paddingVertical: 8, borderRadius: KIT_RADIUS.control },
});
