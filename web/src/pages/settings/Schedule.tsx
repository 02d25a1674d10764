import { useEffect, useState } from "react";
import type { ScanScheduleView } from "../../core/features/scans";
import { useStore } from "../../core/store";
import { whileVisible } from "../../core/whileVisible";
import { readTime, showDateAndTime } from "../../formats/dates";
import { weekday, WEEKDAYS } from "../../formats/scans";
import { Answered } from "../../parts/Answered";
import { ChoiceSetting } from "../../parts/ChoiceSetting";
import { ErrorText } from "../../parts/ErrorText";
import { FieldSetting } from "../../parts/FieldSetting";
import { SwitchSetting } from "../../parts/SwitchSetting";
import { scanSchedule } from "../../stores/scanSchedule";
import { settings } from "../../stores/settings";

const SCANS = { quick: "Quick", full: "Full" };
/** "Sun" to "Sat", by the number that the core gives them. */
const DAYS: Record<string, string> = Object.fromEntries(WEEKDAYS.map((day, at) => [at, day.slice(0, 3)]));
const FREQUENCIES = { daily: "Daily", weekly: "Weekly", monthly: "Monthly" };

/** The core looks as often whether a scan is due. */
const LOOK_EVERY_MS = 60_000;

/** When a scan runs by itself. */
export function Schedule() {
  const answer = useStore(scanSchedule, (state) => state);
  useEffect(() => whileVisible(scanSchedule.fetch, LOOK_EVERY_MS), []);
  return (
    <section className="section">
      <h2>Scan schedule</h2>
      <Answered answer={answer} fetch={scanSchedule.fetch}>
        {(schedule) => (
          <div>
            <SwitchSetting
              name="Scheduled scans"
              on={schedule.enabled}
              change={(enabled) => scanSchedule.save({ enabled })}
            >
              <NextRun of={schedule} />
              <ErrorText>{answer.refused}</ErrorText>
            </SwitchSetting>
            {schedule.enabled && <Rhythm of={schedule} />}
          </div>
        )}
      </Answered>
    </section>
  );
}

function NextRun({ of: { owed, next_run } }: { of: ScanScheduleView }) {
  const gamingMode = useStore(settings, (state) => state.gamingMode);
  if (owed)
    return <small>{gamingMode ? "Due. It waits for the end of gaming mode." : "Due now"}</small>;
  return next_run && <small>Next on {showDateAndTime(next_run)}</small>;
}

function Rhythm({ of: schedule }: { of: ScanScheduleView }) {
  return (
    <>
      <ChoiceSetting
        name="Scan"
        choices={SCANS}
        value={schedule.scan_type}
        change={(scan_type) => scanSchedule.save({ scan_type })}
      />
      <ChoiceSetting
        name="How often"
        choices={FREQUENCIES}
        value={schedule.frequency}
        change={(frequency) => scanSchedule.save({ frequency })}
      />
      {schedule.frequency === "weekly" && (
        <ChoiceSetting
          name="Day"
          choices={DAYS}
          value={String(weekday(schedule))}
          change={(day) => scanSchedule.save({ day_of_week: Number(day) })}
        />
      )}
      <Time of={schedule} />
    </>
  );
}

/** A text, since the web view's own field for times takes "1430" for 23:00. */
function Time({ of: { time } }: { of: ScanScheduleView }) {
  const [typed, setTyped] = useState<string | null>(null);
  const [refused, setRefused] = useState(false);
  const before = twoDigits(time);
  function save() {
    const chosen = typed === null ? before : readTime(typed);
    setRefused(chosen === null);
    if (chosen === null) return;
    setTyped(null);
    if (chosen !== before) void scanSchedule.save({ time: chosen });
  }
  return (
    <FieldSetting
      name="Time"
      className=""
      size={8}
      value={typed ?? before}
      hint={refused && <ErrorText>Choose a time for the scan, such as 02:00.</ErrorText>}
      aria-invalid={refused}
      onChange={({ target }) => {
        setTyped(target.value);
        setRefused(false);
      }}
      onBlur={save}
      onKeyDown={({ key }) => key === "Enter" && save()}
    />
  );
}

/** "2:05" as clocks show it: "02:05". */
function twoDigits(time: string): string {
  return time
    .split(":")
    .map((part) => part.trim().padStart(2, "0"))
    .join(":");
}
