import type { CSSProperties } from "react";
import type { Bar, Period, UsageReport } from "../../core/features/usage";
import { showDate, showTime } from "../../formats/dates";
import { showMinutes } from "../../formats/duration";
import { Choice } from "../../parts/Choice";
import { Skeleton } from "../../parts/Skeleton";
import { notCounted, whyNotCounted } from "./sentences";

const PERIODS: Record<Period, string> = {
  today: "Today",
  yesterday: "Yesterday",
  week: "7 days",
  month: "30 days",
};

interface Props {
  period: Period;
  choose(period: Period): unknown;
  report: UsageReport | null;
}

export function ScreenTime({ period, choose, report }: Props) {
  return (
    <>
      <header className="group first">
        <h2>Screen time</h2>
        <Choice name="Period" choices={PERIODS} value={period} change={choose} />
      </header>
      {report ? <Figures report={report} /> : <Skeleton />}
    </>
  );
}

function Figures({ report: { by, bars, totals, first_use, last_use } }: { report: UsageReport }) {
  const reasons = whyNotCounted(totals);
  const label = ({ start }: Bar) => (by === "hour" ? showTime(start) : showDate(start));
  return (
    <>
      <dl className="figures">
        <div>
          <dt>In use</dt>
          <dd>{showMinutes(totals.in_use_ms)}</dd>
        </div>
        <div>
          <dt>Screen on, nobody at it</dt>
          <dd>{showMinutes(totals.idle_ms)}</dd>
        </div>
        <div>
          <dt>
            Not counted
            {reasons && <small>{reasons}</small>}
          </dt>
          <dd>{showMinutes(notCounted(totals))}</dd>
        </div>
        {first_use && last_use ? (
          <div>
            <dt>First and last use</dt>
            <dd>
              {showTime(first_use)} – {showTime(last_use)}
            </dd>
          </div>
        ) : (
          <div>
            <dt>Screen off</dt>
            <dd>{showMinutes(totals.screen_off_ms)}</dd>
          </div>
        )}
      </dl>
      <Chart by={by} bars={bars} label={label} />
      <div className="ends">
        {bars.length > 0 && <span>{label(bars[0]!)}</span>}
        {bars.length > 1 && <span>{label(bars.at(-1)!)}</span>}
      </div>
      <p className="key">
        <span className="used">In use</span>
        <span className="idle">Screen on, nobody at it</span>
        <span>Not counted</span>
      </p>
    </>
  );
}

/** A column is an hour with a mark for each five minutes, or a day with a mark for each hour. */
const SCALES = {
  hour: { marks: 12, markMs: 300_000, name: "By hour" },
  day: { marks: 24, markMs: 3_600_000, name: "By day" },
};

function Chart({ by, bars, label }: Pick<UsageReport, "by" | "bars"> & { label(bar: Bar): string }) {
  const { marks, markMs, name } = SCALES[by];
  const height = (time: number) => Math.min(marks, Math.round(time / markMs));
  return (
    <div className="columns" style={{ "--marks": marks } as CSSProperties} role="img" aria-label={name}>
      {bars.map((bar) => {
        const used = bar.times.in_use_ms;
        const idle = used + bar.times.idle_ms;
        const style = {
          "--used": height(used),
          "--idle": height(idle),
          "--out": height(idle + notCounted(bar.times)),
        };
        return <i key={bar.start} title={`${label(bar)}: ${tell(bar)}`} style={style as CSSProperties} />;
      })}
    </div>
  );
}

function tell({ counted, times }: Bar): string {
  if (!counted) return "not counted";
  const out = notCounted(times);
  return (
    `in use ${showMinutes(times.in_use_ms)}, screen on with nobody at it ${showMinutes(times.idle_ms)}` +
    (out > 0 ? `, not counted ${showMinutes(out)}` : "")
  );
}
