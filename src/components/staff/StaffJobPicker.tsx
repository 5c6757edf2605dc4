/*
 * Draws a member's job as one radio group and, when there are packs, a checkbox for each of them
 * below it. The parent owns the `JobAssignment`: a press sends it a changed copy through
 * `onChange`, and the marks move once that comes back as `value`.
 */
import { View } from 'react-native';
import { CheckRow } from '@/components/kit/CheckRow';
import { RadioRow, RadioRows } from '@/components/kit/RadioRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { isStoreJob, type JobAssignment } from '@/lib/access/job-roles';
import { type JobRecord, jobChoices, type PackContent, packDetail, togglePack } from '@/lib/staff/job-form';

interface StaffJobPickerProps {
  value: JobAssignment;
  onChange(job: JobAssignment): void;
  personas?: readonly JobRecord[];
  packs?: readonly (PackContent & { id: string; name: string })[];
  disabled?: boolean;
  /** Only owners and administrators make somebody a manager. */
  offersManager?: boolean;
}

/** One job, and any number of packs on top of it. */
export function StaffJobPicker({
  value,
  onChange,
  personas,
  packs = [],
  disabled,
  offersManager = true,
}: StaffJobPickerProps) {
  // Only the row is left out. A `value` that already says 'manager' stays so, with no row checked,
  // until another job is pressed.
  const jobs = jobChoices(personas).filter(({ key }) => offersManager || key !== 'manager');
  return (
    <>
      <RadioRows label="Job">
        {jobs.map(({ key, label, blurb }) => (
          <RadioRow
            key={key}
            label={label}
            hint={blurb}
            checked={key === value.roleKey}
            disabled={disabled}
            onPress={() => {
              // A key that fails this test still has its row, but pressing it changes nothing.
              // Packs already ticked survive a change of job, since only `roleKey` is replaced.
              if (isStoreJob(key)) onChange({ ...value, roleKey: key });
            }}
          />
        ))}
      </RadioRows>
      {packs.length > 0 ? (
        <View>
          <SectionHeading level={3}>Extra (optional)</SectionHeading>
          {packs.map((pack) => (
            <CheckRow
              key={pack.id}
              label={pack.name}
              hint={packDetail(pack)}
              checked={value.packIds.includes(pack.id)}
              disabled={disabled}
              onChange={() => onChange(togglePack(value, pack.id))}
            />
          ))}
        </View>
      ) : null}
    </>
  );
}
