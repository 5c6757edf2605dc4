/*
 * Lists an institution's departments with search, sorting, adding and deleting, and opens one of
 * them in DepartmentSheet. The server's rows pass through useChangedList, so an added or deleted
 * row shows its change at once and is put right again if the request fails. Unsaved settings live
 * in the parent's edits, and both the row and the open sheet draw from them. Saving compares the
 * draft with the settings as they stood when editing began, then puts the server's answer in the
 * row's place and drops the edit.
 */
import { type ReactNode, type RefObject, useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Loaded, useServerData } from '@/components/data';
import { putBack, useChangedList } from '@/components/data/use-changed-list';
import type { Edits } from '@/components/data/use-edits';
import { Button, Card, EmptyState, FilterChip, StatusBadge, TextField } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Hint, Label } from '@/components/kit/Words';
import { confirm, showAlert } from '@/components/overlays/alerts';
import { SearchField } from '@/components/report/SearchField';
import { formatAssignedDates, getDepartmentLabel } from '@/lib/customers/departments';
import {
  arrangeDepartments,
  countSlotsInUse,
  createDepartmentDraft,
  DEFAULT_SMS_TEXT,
  type DepartmentDraft,
  type DepartmentEdit,
  type DepartmentSort,
  departmentFields,
} from '@/lib/customers/institution-settings';
import { changesSince } from '@/lib/values/changes';
import {
  type BuyerDepartment,
  type BuyerInstitution,
  createBuyerDepartment,
  deleteBuyerDepartment,
  listBuyerDepartments,
  saveBuyerDepartment,
} from '@/services/customers/institution-desk';
import { OPACITY } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { DepartmentSheet, type UnansweredSends } from './DepartmentSheet';

/**
 * The label goes into the spoken description and the text onto the chip itself. A chip without
 * text shows a clock icon instead.
 */
const SORTS: readonly { key: DepartmentSort; label: string; text: string }[] = [
  { key: 'recent', label: 'Recent', text: '' },
  { key: 'alpha_asc', label: 'A-Z', text: 'A-Z' },
  { key: 'alpha_desc', label: 'Z-A', text: 'Z-A' },
];
/**
 * Marks the id of a row that exists only on this device. The list looks for this prefix to keep
 * such a row from being opened or deleted, as the server knows nothing of its id.
 */
const PENDING = 'temp-dept-';

interface DepartmentsSectionProps {
  institution: BuyerInstitution;
  /** Stands above, and scrolls with the rows. */
  header: ReactNode;
  edits: Edits<DepartmentEdits>;
  unanswered: RefObject<UnansweredSends>;
}

/** Days and texts go whole, with those that stood there when that began. */
export interface DepartmentEdits {
  edit: DepartmentEdit;
}

export function DepartmentsSection({ institution, header, edits, unanswered }: DepartmentsSectionProps) {
  const { id: institutionId } = institution;
  // The institution's word for a department, once for titles and buttons and once in lower case
  // for use inside sentences.
  const [label, lower] = [getDepartmentLabel(institution), getDepartmentLabel(institution, true)];
  const reading = useServerData(`buyer-departments:${institutionId}`, () => listBuyerDepartments(institutionId));
  // The list as shown, local changes included. The change function takes a function from the
  // present rows to the new ones, so each step works on the latest rows and not on those of an
  // earlier render.
  const [departments, change] = useChangedList(reading.data);
  const [search, setSearch] = useState('');
  const [sort, setSort] = useState<DepartmentSort>('recent');
  const [isAdding, setIsAdding] = useState(false);
  const [name, setName] = useState('');
  // Holds an id and not the row itself, so the open sheet picks up the new row after a save.
  const [openId, setOpenId] = useState<string | null>(null);
  const [savingId, setSavingId] = useState<string | null>(null);

  // The edit of a department nobody has touched: opened and draft are the same object, so
  // comparing them finds no difference.
  const nowOf = (department: BuyerDepartment): DepartmentEdits => {
    const opened = createDepartmentDraft(department, DEFAULT_SMS_TEXT);
    return { edit: { opened, draft: opened } };
  };
  // Row, sheet and save all read the settings through here, which keeps them agreed on one unsaved
  // draft.
  const editOf = (department: BuyerDepartment) => edits.over(department.id, nowOf(department)).edit;
  const draftOf = (department: BuyerDepartment) => editOf(department).draft;
  // Looked up on each render. When the row leaves the list, this becomes undefined and the sheet
  // goes away with it.
  const open = departments.find(({ id }) => id === openId);

  async function handleCreateDepartment() {
    const typed = name.trim();
    // A blank name ends here without a message, and the form stays open.
    if (!typed) return;
    const now = new Date();
    // Shown until the server's list is read again. The id is the prefix followed by the current
    // time in milliseconds, and the catch uses it to find this very row.
    const pending: BuyerDepartment = {
      id: `${PENDING}${now.getTime()}`,
      name: typed,
      institution_id: institutionId,
      created_at: now.toISOString(),
    };
    // The row goes in and the form closes before the request starts, so the user doesn't wait. The
    // catch undoes all three steps: it takes the row out, brings back the trimmed name and opens
    // the form again.
    change((rows) => [...rows, pending]);
    setName('');
    setIsAdding(false);
    try {
      await createBuyerDepartment(institutionId, typed);
      // The new department's real id comes with the list read here; the answer to the create call
      // isn't used.
      reading.retry();
    } catch (error) {
      console.warn('[Institutions] department not created', error);
      change((rows) => rows.filter(({ id }) => id !== pending.id));
      setName(typed);
      setIsAdding(true);
      showAlert('Error', `Failed to create ${lower}.`);
    }
  }

  async function remove(department: BuyerDepartment) {
    const question = `Are you sure you want to delete the ${lower} "${department.name}"? This action cannot be undone.`;
    if (!(await confirm(`Delete ${label}`, question, { confirmText: 'Delete', destructive: true }))) return;
    // Noted before the row is taken out, so that putBack can return it to its old place if the
    // delete fails.
    const at = departments.indexOf(department);
    change((rows) => rows.filter(({ id }) => id !== department.id));
    if (openId === department.id) setOpenId(null);
    try {
      await deleteBuyerDepartment(institutionId, department.id);
    } catch (error) {
      console.warn('[Institutions] department not deleted', error);
      change(putBack(department, at));
      showAlert('Error', `Failed to delete ${lower}.`);
    }
  }

  async function handleSaveDepartmentSettings(department: BuyerDepartment) {
    setSavingId(department.id);
    try {
      // Compares with the settings as they stood when editing began, not with the row as it is
      // now. Say it opened with days [1, 15] and the draft has [1, 15, 20] with the texts
      // untouched: the two differ only in their days.
      const { opened, draft } = editOf(department);
      const changes = changesSince(departmentFields(opened), departmentFields(draft));
      const saved = await saveBuyerDepartment(department, changes);
      // The server's row takes the old one's place and the edit goes, so list and sheet carry on
      // from the saved values. If the save fails, neither line is reached and the typed draft
      // stays.
      change((rows) => rows.map((row) => (row.id === saved.id ? saved : row)));
      edits.drop(saved.id);
      showAlert('Saved', `${label} settings saved for ${saved.name}.`);
    } catch (error) {
      console.warn('[Institutions] department not saved', error);
      showAlert('Error', `Failed to save ${lower} settings.`);
    }
    // Reached after a failure too, because the catch doesn't throw again; otherwise the Save
    // button would stay busy.
    setSavingId(null);
  }

  // An element, not a component. A component defined inside this function would be a new type on
  // each render, so React would mount it afresh and the text fields would lose their focus while
  // somebody types.
  const toolbar = (
    <View style={styles.toolbar}>
      <View style={styles.line}>
        <View style={styles.grows}>
          <SectionHeading>{`${label}s`}</SectionHeading>
        </View>
        <FilterChip
          label={`Add ${label}`}
          iconName={isAdding ? 'close' : 'add'}
          selected={isAdding}
          onPress={() => setIsAdding(!isAdding)}
        />
      </View>
      <View role="group" aria-label="Order" style={styles.line}>
        {SORTS.map(({ key, label: sorted, text }) => (
          <FilterChip
            key={key}
            label={text}
            iconName={text ? undefined : 'time-outline'}
            accessibilityLabel={`Sort ${lower}s by ${sorted}`}
            selected={key === sort}
            onPress={() => setSort(key)}
            style={!text && styles.glyphOnly}
          />
        ))}
      </View>
      <SearchField value={search} onChangeText={setSearch} placeholder={`Search ${lower}s`} />
      {isAdding ? (
        <Card style={styles.form}>
          <View style={styles.line}>
            <View style={styles.grows}>
              <SectionHeading inCard>{`New ${label}`}</SectionHeading>
            </View>
            <IconButton
              icon="close"
              label="Close"
              onPress={() => {
                // The cross throws the typed name away, while the chip above only hides the form
                // and keeps the name for the next time it opens.
                setIsAdding(false);
                setName('');
              }}
            />
          </View>
          <TextField
            autoFocus
            accessibilityLabel={`${label} name`}
            placeholder={`Enter ${lower} name`}
            autoCapitalize="words"
            value={name}
            onChangeText={setName}
            onSubmitEditing={() => void handleCreateDepartment()}
          />
          <Button title={`Create ${label}`} onPress={() => void handleCreateDepartment()} />
        </Card>
      ) : null}
    </View>
  );

  // The rows also draw the unsaved drafts and the label, which aren't part of the list's data, so
  // both are named in extraData. On each edit of the open sheet, onDraft swaps the draft but
  // carries the earlier opened along; replacing that as well would leave the save with nothing to
  // compare against.
  return (
    <>
      <FlatList
        data={arrangeDepartments(departments, search, sort)}
        extraData={[edits, label]}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.page}
        ListHeaderComponent={
          <View style={styles.head}>
            {header}
            {toolbar}
          </View>
        }
        ListEmptyComponent={
          <Loaded from={reading} what={`the ${lower}s`}>
            {() => (
              <EmptyState
                icon="search"
                title="No matches"
                description={`Try a different ${lower} name or clear the search.`}
              />
            )}
          </Loaded>
        }
        renderItem={({ item }) => (
          <DepartmentRow
            department={item}
            draft={draftOf(item)}
            lower={lower}
            onOpen={item.id.startsWith(PENDING) ? undefined : () => setOpenId(item.id)}
            onDelete={() => void remove(item)}
          />
        )}
      />
      {open ? (
        <DepartmentSheet
          department={open}
          label={label}
          draft={draftOf(open)}
          unanswered={unanswered}
          onDraft={(draft) => edits.change(open.id, nowOf(open), { edit: { ...editOf(open), draft } })}
          isSaving={savingId === open.id}
          onSave={() => void handleSaveDepartmentSettings(open)}
          onClose={() => setOpenId(null)}
        />
      ) : null}
    </>
  );
}

interface DepartmentRowProps {
  department: BuyerDepartment;
  /**
   * Includes unsaved edits, so the row's days and counts follow what is being changed in the
   * sheet.
   */
  draft: DepartmentDraft;
  lower: string;
  /** Missing while the server hasn't made it yet. */
  onOpen?(): void;
  onDelete(): void;
}

/**
 * The presence of onOpen decides more than the press: without it the row is disabled and both the
 * arrow and the delete button are left out.
 */
function DepartmentRow({ department, draft, lower, onOpen, onDelete }: DepartmentRowProps) {
  const colors = useThemeColor();
  // Nullish when there are no days to name, and the hint then says that none are configured.
  const days = formatAssignedDates(draft.assigned_dates);
  return (
    <Card padded={false} style={styles.row}>
      <Pressable
        role="button"
        accessibilityLabel={department.name}
        disabled={!onOpen}
        onPress={onOpen}
        style={({ pressed }) => [styles.open, pressed && styles.pressed]}
      >
        <Icon name="storefront-outline" size={22} color={colors.primary} />
        <View style={styles.words}>
          <Label>{department.name}</Label>
          <Hint>{days ?? `No delivery dates configured for this ${lower}.`}</Hint>
          <View style={styles.pills}>
            <StatusBadge icon="calendar-outline" label={String(draft.assigned_dates.length)} />
            <StatusBadge icon="chatbubble-outline" label={`${countSlotsInUse(draft, DEFAULT_SMS_TEXT)}/3`} />
          </View>
        </View>
        {onOpen ? <Icon name="chevron-forward" size={16} color={colors.neutralSubtle} /> : null}
      </Pressable>
      {onOpen ? (
        <IconButton icon="trash-outline" label={`Delete ${department.name}`} tone="danger" onPress={onDelete} />
      ) : null}
    </Card>
  );
}

/**
 * The zero minWidth lets a flex child become narrower than its content, so a long name gives way
 * and doesn't push the controls out of the row. The negative outlineOffset draws the focus outline
 * inside the pressable's edge.
 */
const styles = StyleSheet.create({
  page: { width: '100%', maxWidth: 760, alignSelf: 'center', gap: 8, padding: 16, paddingBottom: 32 },
  head: { gap: 24, marginBottom: 8 },
  toolbar: { gap: 12 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  grows: { flex: 1, minWidth: 0 },
  glyphOnly: { gap: 0 },
  form: { gap: 12 },
  row: { flexDirection: 'row', alignItems: 'center', paddingRight: 4 },
  open: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 12, padding: 14, outlineOffset: -3 },
  words: { flex: 1, minWidth: 0, gap: 4 },
  pills: { flexDirection: 'row', gap: 8, marginTop: 4 },
  pressed: { opacity: OPACITY.pressedCard },
});
