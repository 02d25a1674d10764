import { counted } from "../../formats/numbers";
import { checks } from "../../stores/performance";
import { CheckedSection } from "./CheckedSection";

const KINDS: Record<string, string> = {
  UNINSTALL: "Installed apps",
  APP_PATH: "Program path",
  SHARED_DLL: "Shared file",
};

/** What removed programs left in the system's lists. */
export function RegistryOrphans() {
  return (
    <CheckedSection title="Registry Orphans" check={checks.registry} rows={1}>
      {(entries) =>
        entries.length === 0 ? (
          <p>No orphaned entries found</p>
        ) : (
          <>
            <p>
              <strong>
                {counted(entries.length, "leftover entry", "leftover entries")} from programs no longer on
                this computer
              </strong>
              <small>They do no harm and do not slow this computer down. Nothing needs doing.</small>
            </p>
            <ul>
              {entries.map(({ key_path, name, issue }, at) => (
                <li key={at} className="row">
                  <span>{name}</span>
                  <span>{issue}</span>
                  <span>{KINDS[key_path] ?? key_path}</span>
                </li>
              ))}
            </ul>
          </>
        )
      }
    </CheckedSection>
  );
}
