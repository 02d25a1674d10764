import type { ReactNode } from "react";
import type { Reading } from "../../core/features/deviceHealth";
import type { HealthStatus } from "../../core/features/websiteCheck";
import { showName } from "../../formats/paths";
import { Dated } from "../../parts/Dated";

/** One of the things that a reading is about: a disk, a camera, a display. */
export interface Item {
  name: string;
  status: HealthStatus;
  note: string;
  facts: (string | false | null)[];
  /** Whether it was here before. */
  more?: string | false | null;
}

interface Props {
  name: string;
  reading: Reading;
  items?: Item[];
  /** A line more below the sentence. */
  aside?: ReactNode;
  /** The evidence. */
  children?: ReactNode;
}

/** How a part of the computer is: the sentence, what to do, then the evidence. */
export function HealthSection({ name, reading, items = [], aside, children }: Props) {
  const { status, summary, advice } = reading;
  const only = items.length === 1 ? items[0]! : null;
  return (
    <section className="section control">
      <h2>{name}</h2>
      <p>
        {status === "not_available" ? <Dated>{summary}</Dated> : <Told>{summary}</Told>}
        {only && <OnlyItem item={only} summary={summary} />}
        {aside && <small>{aside}</small>}
        {advice && <small className="do">What to do: {advice}</small>}
      </p>
      <Status status={status} />
      {(items.length > 1 || children) && (
        <div className="below">
          {items.length > 1 && (
            <ul>
              {items.map((item, at) => (
                <li key={at} className="setting">
                  <span>
                    <strong>{showName(item.name)}</strong>
                    <small>{item.note}</small>
                    <Facts of={item.facts} />
                    {item.more && <small>{item.more}</small>}
                  </span>
                  <Status status={item.status} />
                </li>
              ))}
            </ul>
          )}
          {children}
        </div>
      )}
    </section>
  );
}

function Told({ children }: { children: string }) {
  return (
    <strong>
      <Dated>{children}</Dated>
    </strong>
  );
}

/** What the sentence above has left to say of the one item that it is about. */
function OnlyItem({ item, summary }: { item: Item; summary: string }) {
  return (
    <>
      {item.status !== "ok" && !summary.includes(item.note) && <small>{item.note}</small>}
      <Facts of={[!summary.includes(item.name) && showName(item.name), ...item.facts]} />
      {item.more && <small>{item.more}</small>}
    </>
  );
}

function Facts({ of }: { of: Item["facts"] }) {
  const facts = of.filter(Boolean);
  return facts.length > 0 && <small>{facts.join(" · ")}</small>;
}

const STATUS: Record<HealthStatus, [word: string, tone: string]> = {
  ok: ["OK", "good"],
  warning: ["Warning", "warning"],
  failing: ["Failing", "critical"],
  not_available: ["Not available", ""],
};

/** The tone of a status: a class of the styles. */
export const toneOf = (status: HealthStatus) => STATUS[status][1];

export function Status({ status }: { status: HealthStatus }) {
  return <span className={`status ${toneOf(status)}`.trim()}>{STATUS[status][0]}</span>;
}
