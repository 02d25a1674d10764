import type { Disk, Disks } from "../../core/features/deviceHealth";
import { counted, showSize } from "../../formats/numbers";
import { HealthSection } from "./HealthSection";

export function DisksSection({ disks }: { disks: Disks }) {
  const items = disks.disks.map((disk) => ({ ...disk, facts: factsOf(disk) }));
  return (
    <HealthSection name="Disks" reading={disks} items={items}>
      {items.length > 0 && !disks.counters_read && (
        <small className="aside">
          Windows gives a disk's failure prediction and wear only to administrators, so they were not read in
          this check. Quelvane's background service reads them where it runs.
        </small>
      )}
    </HealthSection>
  );
}

function factsOf(disk: Disk) {
  const { size_bytes, wear_percent, temperature_c } = disk;
  return [
    disk.media,
    disk.bus,
    size_bytes ? showSize(size_bytes) : null,
    wear_percent !== null && `${wear_percent}% of rated wear used`,
    temperature_c !== null && `${temperature_c} °C`,
    tellErrors(disk),
  ];
}

function tellErrors({ read_errors_uncorrected: read, write_errors_uncorrected: written }: Disk) {
  if (read === null && written === null) return null;
  const errors = (read ?? 0) + (written ?? 0);
  return errors === 0 ? "no uncorrected errors" : counted(errors, "uncorrected error");
}
