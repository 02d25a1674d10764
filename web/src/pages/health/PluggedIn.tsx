import type { Arrival, ConnectedDevices, Display, UsbDrive } from "../../core/features/deviceHealth";
import { showDate, showTime } from "../../formats/dates";
import { showSize } from "../../formats/numbers";
import { ErrorLine } from "../../parts/ErrorText";
import type { Answer } from "../../stores/answer";
import { HealthSection, Status } from "./HealthSection";

/** What is plugged into the computer. */
export function PluggedIn({ value, error }: Answer<ConnectedDevices>) {
  return (
    <>
      <header className="group">
        <h2>Plugged in</h2>
      </header>
      <p className="aside">
        {value?.watching
          ? "Checked as soon as Windows says something was plugged in, and with each health check."
          : "Checked with each health check."}{" "}
        Nothing is written to a drive, and none of this goes to a workspace.
      </p>
      {(error || !value) && (
        <section className="section nameless">
          <div>
            {error ? (
              <ErrorLine>What is plugged in was not checked: {error}</ErrorLine>
            ) : (
              <p role="status">Asking this computer…</p>
            )}
          </div>
        </section>
      )}
      {value && <Devices devices={value} />}
    </>
  );
}

function Devices({ devices: { now, arrivals } }: { devices: ConnectedDevices }) {
  const { usb_drives, audio, displays } = now;
  const guard = tellGuard(usb_drives.usb_guard);
  return (
    <>
      {arrivals.length > 0 && <Arrivals arrivals={arrivals} />}
      <HealthSection
        name="USB drives"
        reading={usb_drives}
        items={usb_drives.drives.map(describeDrive)}
        aside={usb_drives.drives.length === 0 && guard}
      >
        {usb_drives.drives.length > 0 && guard && <small className="aside">{guard}</small>}
      </HealthSection>
      <HealthSection
        name="Sound devices"
        reading={audio}
        items={audio.devices.map((device) => ({
          ...device,
          facts: [
            SOUND_DEVICES[device.kind] ?? SOUND_DEVICES.other!,
            device.direction === "output" ? "Sound out" : "Sound in",
          ],
        }))}
      >
        {audio.devices.length > 0 && (
          <small className="aside">Nothing is played or recorded for this check.</small>
        )}
      </HealthSection>
      <HealthSection
        name="External displays"
        reading={displays}
        items={displays.displays.map((display) => ({
          ...display,
          facts: displayFacts(display),
        }))}
      />
    </>
  );
}

const SOUND_DEVICES: Record<string, string> = {
  speakers: "Speakers",
  headphones: "Headphones",
  headset: "Headset",
  microphone: "Microphone",
  line: "Line connection",
  digital: "Digital audio",
  display: "Display or TV",
  handset: "Handset",
  other: "Sound device",
};

const ARRIVALS = {
  usb_drive: "USB drive",
  audio: "Sound device",
  display: "Display",
};

function Arrivals({ arrivals }: { arrivals: Arrival[] }) {
  return (
    <section className="section">
      <h2>Just plugged in</h2>
      <ul>
        {arrivals.map(({ kind, at, status, summary, advice }, index) => (
          <li key={index} className="setting">
            <span>
              <strong>
                {showTime(at)} · {ARRIVALS[kind]}:
              </strong>{" "}
              {summary}
              {advice && <small className="do">What to do: {advice}</small>}
            </span>
            <Status status={status} />
          </li>
        ))}
      </ul>
    </section>
  );
}

function describeDrive(drive: UsbDrive) {
  const { letter, label, file_system, size_bytes, free_bytes, needs_check, first_seen } = drive;
  const size = size_bytes ? showSize(size_bytes) : null;
  return {
    ...drive,
    name: label ? `${letter} (${label})` : letter,
    facts: [
      file_system,
      size && (free_bytes === null ? size : `${showSize(free_bytes)} free of ${size}`),
      file_system && needs_check === null && "Windows did not say whether it needs a check",
    ],
    more: drive.new
      ? "New: not plugged into this computer before"
      : first_seen && `First plugged in here ${showDate(first_seen)}`,
  };
}

function tellGuard(isOn: boolean | null) {
  if (isOn === null) return null;
  return isOn
    ? "USB Guard checks each drive plugged in for threats, unless you marked it trusted. Its scans are in Scan history."
    : "USB Guard is off, so drives plugged in are not checked for threats.";
}

function displayFacts(display: Display) {
  const { connection, width, height, refresh_hz, preferred_width, preferred_height } = display;
  return [
    connection,
    width !== null && height !== null && `${width} × ${height}${refresh_hz ? ` at ${refresh_hz} Hz` : ""}`,
    preferred_width && preferred_height && `its own best is ${preferred_width} × ${preferred_height}`,
  ].map((fact) => fact || null);
}
