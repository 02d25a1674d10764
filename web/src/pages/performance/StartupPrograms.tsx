import { useState } from "react";
import { errorText, invoke } from "../../core/call";
import type { StartupItem } from "../../core/features/performance";
import { onWindows } from "../../core/platform";
import { Link } from "../../core/router";
import { showName } from "../../formats/paths";
import { ErrorText } from "../../parts/ErrorText";
import { FilePath } from "../../parts/FilePath";
import { Menu } from "../../parts/Menu";
import { Switch } from "../../parts/Switch";
import { checks } from "../../stores/performance";
import { CheckedSection } from "./CheckedSection";

/** What starts by itself when somebody logs in. */
export function StartupPrograms() {
  const [changing, setChanging] = useState(false);
  const change = async (make: () => Promise<unknown>) => {
    setChanging(true);
    try {
      await make();
      return null;
    } catch (error) {
      return errorText(error);
    } finally {
      setChanging(false);
    }
  };
  return (
    <CheckedSection title="Startup Programs" check={checks.startup} rows={2}>
      {(items) =>
        items.length === 0 ? (
          <p>No startup items detected</p>
        ) : (
          <ul>
            {items.map((item) => (
              <Item key={`${item.scope}:${item.name}`} of={item} changing={changing} change={change} />
            ))}
          </ul>
        )
      }
    </CheckedSection>
  );
}

interface ItemProps {
  of: StartupItem;
  /** Some item is being changed. */
  changing: boolean;
  /** Gives why it could not be made, or null. */
  change(make: () => Promise<unknown>): Promise<string | null>;
}

function Item({ of: item, changing, change }: ItemProps) {
  const [refusal, setRefusal] = useState<string | null>(null);
  const name = item.display_name || item.name;

  const attempt = async (make: () => Promise<unknown>) => {
    setRefusal(null);
    setRefusal(await change(make));
  };
  const set = (enabled: boolean) =>
    attempt(async () => {
      const { scope, name, path } = item;
      checks.startup.show(await invoke("set_startup_enabled", { scope, name, path, enabled }));
    });

  const openFolder = () =>
    attempt(() => invoke("open_folder", { kind: "startup", id: `${item.scope}:${item.name}` }));

  return (
    <li className="setting">
      <span>
        <strong>{showName(name)}</strong>
        {item.publisher && <> · {showName(item.publisher)}</>}
        <small>
          <FilePath>{[item.path, item.arguments].filter(Boolean).join(" ")}</FilePath>
        </small>
        {item.scope === "computer" && !item.own && (
          <small>Starts for everyone on this computer: only an administrator can change it.</small>
        )}
        <ErrorText>{refusal}</ErrorText>
      </span>
      <span className="actions">
        <span>{item.enabled ? "Active" : "Disabled"}</span>
        {item.own ? (
          <Link className="link" to="/settings">
            Settings → Start on Boot
          </Link>
        ) : !onWindows() ? null : item.scope === "computer" ? (
          <button
            className="button small"
            disabled={changing}
            onClick={() => attempt(() => invoke("open_startup_settings"))}
          >
            Change in Windows
          </button>
        ) : (
          <Switch
            name={`${showName(name)} starts with this computer`}
            on={item.enabled}
            change={set}
            disabled={changing}
          />
        )}
        {item.path && onWindows() && (
          <Menu of={name} choices={[{ label: "Open folder", choose: openFolder }]} />
        )}
      </span>
    </li>
  );
}
