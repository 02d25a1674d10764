import { useState } from "react";
import { invoke } from "../../core/call";
import type { InstalledProgram } from "../../core/features/performance";
import { showDate } from "../../formats/dates";
import { showCount, showSize } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { ErrorText } from "../../parts/ErrorText";
import { useOpening } from "../../parts/useOpening";
import { installedPrograms } from "../../stores/performance";
import { CheckedSection } from "./CheckedSection";
import { daysSince, IDLE_DAYS, showSpan } from "./sentences";

const FEW = 8;

/** The programs of this computer, first those that nobody opens any more. */
export function InstalledPrograms() {
  return (
    <CheckedSection title="Installed Programs" id="programs" check={installedPrograms} rows={3}>
      {(programs) => (
        <>
          <div className="setting tall">
            {programs.length > 0 ? (
              <Told programs={programs} />
            ) : (
              <p>This computer did not list the installed programs. Try the refresh button.</p>
            )}
            <OpenInstalledApps>Open Installed apps</OpenInstalledApps>
          </div>
          {programs.length > 0 && <List programs={programs} />}
        </>
      )}
    </CheckedSection>
  );
}

const isIdle = ({ last_opened }: InstalledProgram) => (daysSince(last_opened) ?? 0) >= IDLE_DAYS;

function Told({ programs }: { programs: InstalledProgram[] }) {
  const idle = programs.filter(isIdle).length;
  const them = idle === 1 ? "it" : "them";
  return (
    <p>
      <strong>{showCount(programs.length)} programs installed.</strong>{" "}
      {idle > 0
        ? `${showCount(idle)} not opened for ${IDLE_DAYS} days or more — if you no longer use ${them}, removing ${them} ` +
          "frees space and leaves less to keep updated."
        : `None has gone ${IDLE_DAYS} days without being opened, as far as this computer has recorded.`}
      <small>
        Last opened is this computer's record of programs you start from Start, the taskbar or the desktop. A
        program opened another way — by opening one of its files, say — may show no record.
      </small>
    </p>
  );
}

function List({ programs }: { programs: InstalledProgram[] }) {
  const [all, setAll] = useState(false);
  const days = (program: InstalledProgram) => daysSince(program.last_opened) ?? 0;
  const idle = programs.filter(isIdle).sort((a, b) => days(b) - days(a));
  const sorted = [...idle, ...programs.filter((program) => !isIdle(program))];
  const shown = all ? sorted : sorted.slice(0, Math.max(FEW, idle.length));
  return (
    <>
      <ul>
        {shown.map((program, at) => (
          <Program key={at} of={program} />
        ))}
      </ul>
      {shown.length < sorted.length && (
        <button className="word" onClick={() => setAll(true)}>
          Show all {showCount(sorted.length)} programs
        </button>
      )}
    </>
  );
}

function Program({ of: program }: { of: InstalledProgram }) {
  const { publisher, version, size_bytes, installed_on, last_opened } = program;
  const name = showName(program.name);
  const idle = isIdle(program);
  const known = [
    publisher && showName(publisher),
    version,
    size_bytes && showSize(size_bytes),
    installed_on && `installed ${showDate(installed_on)}`,
  ];
  return (
    <li className="setting">
      <span>
        <strong>{name}</strong>
        <small>{known.filter(Boolean).join(" · ")}</small>
      </span>
      <span className="figure">
        {idle && `Not opened for ${showSpan(daysSince(last_opened)!)}`}
        <small>{last_opened ? `Last opened ${showDate(last_opened)}` : "No record of it being opened"}</small>
      </span>
      {idle && (
        <OpenInstalledApps name={`Remove ${name} in Windows' Installed apps`}>
          Remove in Windows
        </OpenInstalledApps>
      )}
    </li>
  );
}

/** Only Windows has that place; elsewhere it says so. */
function OpenInstalledApps({ name, children }: { name?: string; children: string }) {
  const apps = useOpening(() => invoke("open_installed_apps"));
  return (
    <span className="figure">
      <button className="button small" aria-label={name} onClick={apps.open}>
        {children}
      </button>
      <ErrorText>{apps.error}</ErrorText>
    </span>
  );
}
