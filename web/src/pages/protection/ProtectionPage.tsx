import { platform } from "../../core/platform";
import { useStore } from "../../core/store";
import { showList } from "../../formats/lists";
import { tellMissing } from "../../formats/modules";
import { Answered } from "../../parts/Answered";
import { Notice } from "../../parts/Notice";
import { StatusError } from "../../parts/StatusError";
import { ThreatDatabase } from "../../parts/ThreatDatabase";
import { useModuleCoverage } from "../../parts/useModuleCoverage";
import { moduleCoverage } from "../../stores/moduleCoverage";
import { DEFINITIONS, protection } from "../../stores/protection";
import { Backups } from "./Backups";
import { BlockedFolders } from "./BlockedFolders";
import { Integrity } from "./Integrity";
import { Module } from "./Module";
import { SetupChecks } from "./SetupChecks";

/** Every part of the protection, with its switch. */
export default function ProtectionPage() {
  const state = useStore(protection, (all) => all);
  const { modules, unavailableModules, loaded, error, errorOf, isLoading } = state;
  const coverage = useModuleCoverage();
  const computer = useStore(platform, ({ os }) => (os === "macos" ? "this Mac" : "this computer"));

  return (
    <div className="page">
      <header className="title">
        <h1>Protection</h1>
        {loaded && (
          <p>{tellMissing(modules) || `All ${modules.length} modules that work on ${computer} are on.`}</p>
        )}
        {loaded && <StatusError />}
      </header>
      <BlockedFolders />
      {coverage.value === null && coverage.error !== null && (
        <Notice
          role="alert"
          actions={
            <button className="button small" onClick={moduleCoverage.fetch}>
              Try again
            </button>
          }
        >
          <strong>What the modules watch could not be read.</strong> {coverage.error}
        </Notice>
      )}
      {modules.map((module) => (
        <Module
          key={module.id}
          module={module}
          coverage={coverage.value?.find(({ id }) => id === module.id)}
        />
      ))}
      {!loaded && (
        <section className="section">
          <h2>Modules</h2>
          <Answered answer={{ value: null, error }} fetch={protection.fetch}>
            {() => null}
          </Answered>
        </section>
      )}
      <SetupChecks />
      <Backups />
      <ThreatDatabase error={errorOf === DEFINITIONS ? error : null}>
        <button className="button small" disabled={isLoading} onClick={protection.updateDefinitions}>
          {isLoading ? "Checking…" : "Check now"}
        </button>
      </ThreatDatabase>
      <Integrity />
      {unavailableModules.length > 0 && (
        <section className="section">
          <h2>Not on {computer}</h2>
          <p>{showList(unavailableModules.map(({ name }) => name))}</p>
        </section>
      )}
    </div>
  );
}
