import type { ReactNode } from "react";
import type { Memory } from "../../core/features/deviceHealth";
import { showDate } from "../../formats/dates";
import { showCount } from "../../formats/numbers";
import { HealthSection } from "./HealthSection";
import { MemoryTestBlock, useMemoryTest } from "./MemoryTest";

const RESULTS = {
  no_errors: "found no errors",
  errors: "found errors",
  cancelled: "was cancelled",
  incomplete: "could not finish",
};

export function MemorySection({ memory }: { memory: Memory }) {
  const test = useMemoryTest();
  const isMissing = test.state?.available === false;
  const hasFigures = memory.fatal_errors !== null || memory.corrected_errors !== null;
  return (
    <HealthSection name="Memory" reading={memory} aside={isMissing && test.state!.message}>
      {(hasFigures || (test.state && !isMissing)) && (
        <>
          {hasFigures && <Figures memory={memory} />}
          {!isMissing && <MemoryTestBlock test={test} />}
        </>
      )}
    </HealthSection>
  );
}

function Figures({ memory }: { memory: Memory }) {
  const { fatal_errors, corrected_errors, counted_all, diagnostic, diagnostic_at, log_since } = memory;
  const count = (errors: number) => `${counted_all ? "" : "at least "}${showCount(errors)}`;
  return (
    <>
      <ul>
        {fatal_errors !== null && <Row name="Errors it could not correct">{count(fatal_errors)}</Row>}
        {corrected_errors !== null && <Row name="Errors it corrected">{count(corrected_errors)}</Row>}
        {fatal_errors !== null && (
          <Row name="Windows Memory Diagnostic">
            {diagnostic ? RESULTS[diagnostic] : "No result in the log"}
            {diagnostic && diagnostic_at && ` on ${showDate(diagnostic_at)}`}
          </Row>
        )}
        {log_since && <Row name="The log goes back to">{showDate(log_since)}</Row>}
      </ul>
      <small className="aside">
        From the errors Windows has logged in its System log. No memory test is run here: Windows Memory
        Diagnostic tests it at a restart, when you ask.
      </small>
    </>
  );
}

function Row({ name, children }: { name: string; children: ReactNode }) {
  return (
    <li className="row">
      <span>{name}</span>
      <span>{children}</span>
    </li>
  );
}
