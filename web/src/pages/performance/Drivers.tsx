import { invoke } from "../../core/call";
import type { DriverInfo, DriverUpdates } from "../../core/features/performance";
import { useStore } from "../../core/store";
import { showDate } from "../../formats/dates";
import { counted } from "../../formats/numbers";
import { ErrorText } from "../../parts/ErrorText";
import { Folded } from "../../parts/Folded";
import { Icon } from "../../parts/Icon";
import { useOpening } from "../../parts/useOpening";
import { Working } from "../../parts/Working";
import { checks, driverUpdates } from "../../stores/performance";
import { CheckedSection } from "./CheckedSection";

const OTHER = "Other devices";
const needsAttention = ({ status }: DriverInfo) => status !== "OK" && status !== "Disabled";

/** What makes the parts of the computer work, and whether it does. */
export function Drivers() {
  return (
    <CheckedSection
      title="Driver Status"
      check={checks.drivers}
      rows={1}
      refresh={() => void driverUpdates.run()}
    >
      {(drivers) => {
        if (drivers.length === 0) return <p>This computer did not list any drivers</p>;
        const failing = drivers.filter(needsAttention).length;
        return (
          <>
            {failing > 0 && (
              <p className="signed warning">
                <Icon name="warning" />
                <strong>{failing} driver(s) need attention</strong>
              </p>
            )}
            <Updates />
            {groupsOf(drivers).map((group) => (
              <Group key={group.category} of={group} />
            ))}
            {failing === 0 && <p>All drivers healthy</p>}
          </>
        );
      }}
    </CheckedSection>
  );
}

function Updates() {
  const { value, running } = useStore(driverUpdates, (state) => state);
  const settings = useOpening(() => invoke("open_driver_updates"));
  if (running)
    return <Working>Asking Windows Update for driver updates. This can take a few minutes.</Working>;
  if (!value) return null;
  if (value.status !== "ok" || value.updates.length === 0) return <p>{tellNoUpdates(value)}</p>;
  return (
    <div className="setting">
      <span>
        <strong>Windows Update offers {counted(value.updates.length, "driver update")}</strong>
        {value.updates.map(({ title, category, date }) => (
          <small key={title + date}>
            {[title, category !== OTHER && category, date && showDate(date)].filter(Boolean).join(" · ")}
          </small>
        ))}
        <small>Windows installs them from Settings → Windows Update → Optional updates.</small>
        <ErrorText>{settings.error}</ErrorText>
      </span>
      <button className="button small" onClick={settings.open}>
        Open Windows Update
      </button>
    </div>
  );
}

function tellNoUpdates({ status }: DriverUpdates): string {
  if (status === "ok") return "Windows Update offers no driver updates for this computer.";
  if (status === "timeout")
    return "Windows Update did not answer within five minutes. Try again with the refresh button.";
  return "Could not ask Windows Update for driver updates. Try again with the refresh button.";
}

interface DriverGroup {
  category: string;
  drivers: DriverInfo[];
  failing: number;
}

/** Those with most to see to first. */
function groupsOf(drivers: DriverInfo[]): DriverGroup[] {
  const byCategory = new Map<string, DriverInfo[]>();
  for (const driver of drivers) {
    const category = driver.category || OTHER;
    byCategory.set(category, [...(byCategory.get(category) ?? []), driver]);
  }
  return [...byCategory]
    .map(([category, drivers]) => ({ category, drivers, failing: drivers.filter(needsAttention).length }))
    .sort((a, b) => b.failing - a.failing || a.category.localeCompare(b.category));
}

function Group({ of: { category, drivers, failing } }: { of: DriverGroup }) {
  return (
    <Folded
      isRow
      opens={failing > 0}
      summary={
        <>
          <span>
            {category} <span className="quiet">· {drivers.length}</span>
          </span>
          <span />
          <span>{failing > 0 && `${failing} ${failing === 1 ? "needs" : "need"} attention`}</span>
        </>
      }
    >
      <ul>
        {drivers.map((driver, at) => (
          <li key={at} className="setting">
            <span>
              <strong>{driver.name}</strong>
              <small>
                {[
                  driver.provider,
                  driver.version && `v${driver.version}`,
                  driver.date && showDate(driver.date),
                ]
                  .filter(Boolean)
                  .join(" · ")}
              </small>
            </span>
            <span className={needsAttention(driver) ? "severity critical" : undefined}>{driver.status}</span>
          </li>
        ))}
      </ul>
    </Folded>
  );
}
