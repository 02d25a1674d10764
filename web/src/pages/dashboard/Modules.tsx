import type { ReactNode } from "react";
import { cloudService } from "../../core/cloudService";
import { Link } from "../../core/router";
import { useStore } from "../../core/store";
import { showList } from "../../formats/lists";
import { showState } from "../../formats/modules";
import { nameOf } from "../../formats/paths";
import { showFeedAge, showKnownThreats } from "../../formats/threatDatabase";
import { ErrorText } from "../../parts/ErrorText";
import { Skeleton } from "../../parts/Skeleton";
import { UncheckedFolders } from "../../parts/UncheckedFolders";
import { useModuleCoverage } from "../../parts/useModuleCoverage";
import { protection } from "../../stores/protection";

/** The protection at a glance. */
export function Modules() {
  const state = useStore(protection, (all) => all);
  const coverage = useModuleCoverage().value;
  const hasService = useStore(cloudService, ({ exists }) => exists);
  const { modules, blockedFolders, loaded, error, errorOf } = state;
  if (!loaded && error !== null) return null;
  const age = showFeedAge(state);

  return (
    <section className="section">
      <h2>Protection</h2>
      {!loaded ? (
        <Skeleton />
      ) : (
        <ul>
          {modules.map((module) => {
            const { word, tone } = showState(module);
            const watches = coverage?.find(({ id }) => id === module.id)?.watches ?? [];
            const problem = errorOf === module.id ? error : module.status === "error" ? module.note : null;
            return (
              <Row
                key={module.id}
                name={module.name}
                state={<span className={`status ${tone}`}>{word}</span>}
              >
                {problem ? <ErrorText>{problem}</ErrorText> : showList(watches.map((each) => nameOf(each)))}
                {module.id === "realtime" && <UncheckedFolders />}
              </Row>
            );
          })}
          {blockedFolders.length > 0 && (
            <Row
              name="Not watched"
              state={
                <Link className="link" to="/protection">
                  Open Protection
                </Link>
              }
            >
              {showList(blockedFolders)}, until you allow it
            </Row>
          )}
          <Row name="Threat Database" state={age && `Read ${age}`}>
            {hasService
              ? (showKnownThreats(state) ?? "Not checked yet")
              : "None in this build, only built-in rules"}
          </Row>
        </ul>
      )}
    </section>
  );
}

function Row({ name, state, children }: { name: string; state: ReactNode; children: ReactNode }) {
  return (
    <li className="row">
      <span>{name}</span>
      <span>{children}</span>
      <span>{state}</span>
    </li>
  );
}
