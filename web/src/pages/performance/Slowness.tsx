import { useEffect, useState, type ReactNode } from "react";
import type { EndProcessOutcome, SlownessDiagnostics } from "../../core/features/performance";
import { livePoll } from "../../core/livePoll";
import { useStore } from "../../core/store";
import { tone } from "../../formats/load";
import { Folded } from "../../parts/Folded";
import { Icon } from "../../parts/Icon";
import { Notice } from "../../parts/Notice";
import { checks } from "../../stores/performance";
import { CheckedSection } from "./CheckedSection";
import { Processes } from "./Processes";

/** What slows the computer down, live. */
export function Slowness() {
  const isLive = useStore(checks.diagnostics, ({ value }) => value !== null);
  useEffect(() => (isLive ? livePoll(checks.diagnostics.follow) : undefined), [isLive]);

  return (
    <CheckedSection
      title="Why Is My System Slow?"
      check={checks.diagnostics}
      rows={4}
      sign={
        isLive && (
          <span
            className="status live"
            title="Updates every 2 seconds while in use, every 10 seconds otherwise"
          >
            Live
          </span>
        )
      }
    >
      {(diagnosis) => <Diagnosis of={diagnosis} />}
    </CheckedSection>
  );
}

function Diagnosis({ of: diagnosis }: { of: SlownessDiagnostics }) {
  const [outcome, setOutcome] = useState<EndProcessOutcome | null>(null);
  const { cpu_usage_percent: cpu, memory_usage_percent: memory, startup_count } = diagnosis;
  return (
    <>
      {diagnosis.issues.map((issue) => {
        const healthy = issue.includes("healthy");
        return (
          <p key={issue} className={`signed ${healthy ? "good" : "warning"}`}>
            <Icon name={healthy ? "check" : "warning"} />
            <strong>{issue}</strong>
          </p>
        );
      })}
      {outcome && (
        <Notice
          tone={outcome.status === "ended" ? "good" : undefined}
          role="status"
          isLong
          actions={
            <button className="button small more" aria-label="Dismiss" onClick={() => setOutcome(null)}>
              <Icon name="close" />
            </button>
          }
        >
          <strong>{outcome.message}</strong>
        </Notice>
      )}
      <Load name="CPU Usage" percent={cpu} tone={tone.cpu(cpu)} opens="Top CPU Consumers">
        <Processes list={diagnosis.top_cpu_processes} figure="cpu" ended={setOutcome} />
      </Load>
      <Load name="Memory" percent={memory} tone={tone.memory(memory)} opens="Top Memory Consumers">
        <Processes list={diagnosis.top_memory_processes} figure="memory" ended={setOutcome} />
      </Load>
      <div className="row">
        <span>Startup Items</span>
        <Figure tone={startup_count > 10 ? "warning" : ""}>{String(startup_count)}</Figure>
      </div>
    </>
  );
}

interface LoadProps {
  name: string;
  percent: number;
  tone: string;
  opens: string;
  children: ReactNode;
}

function Load({ name, percent, tone, opens, children }: LoadProps) {
  return (
    <Folded
      isRow
      summary={
        <>
          <span>{name}</span>
          <Figure tone={tone}>{`${Math.round(percent)}%`}</Figure>
          <span>{opens}</span>
        </>
      }
    >
      {() => children}
    </Folded>
  );
}

function Figure({ tone, children }: { tone: string; children: string }) {
  return <span>{tone ? <span className={`severity ${tone}`}>{children}</span> : children}</span>;
}
