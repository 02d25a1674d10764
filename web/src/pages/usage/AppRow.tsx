import { Link } from "../../core/router";
import type { AppUsage } from "../../core/features/usage";
import { showDate } from "../../formats/dates";
import { showMinutes } from "../../formats/duration";
import { showShare, showSize } from "../../formats/numbers";
import { showName } from "../../formats/paths";
import { ErrorText } from "../../parts/ErrorText";
import { Icon } from "../../parts/Icon";
import { Menu } from "../../parts/Menu";
import { useFolder } from "../../parts/useOpening";
import { internetOf, showKind } from "./sentences";

interface Props {
  app: AppUsage;
  /** Its share; null without one, and undefined while it is not known. */
  battery: number | null | undefined;
  ending: boolean;
  end(): unknown;
}

export function AppRow({ app, battery, ending, end }: Props) {
  const folder = useFolder("usage", app.id);
  const is = (kind: string) => app.kind === kind;
  const choices = [
    ...(app.has_folder && !app.windows_part ? folder.choices : []),
    ...(app.running ? [{ label: "End", choose: end }] : []),
  ];

  return (
    <>
      <tr>
        <th scope="row">
          {showName(app.name)}
          <small>
            {showKind(app)}
            {app.windows_part && !is("service") && !is("windows") && " · part of Windows"}
          </small>
          <ErrorText>{folder.error}</ErrorText>
        </th>
        <td>
          {app.front_ms === 0 ? "—" : showMinutes(app.front_ms)}
          {app.front_ms > 0 && app.in_use_ms < app.front_ms && (
            <small>{showMinutes(app.in_use_ms)} in use</small>
          )}
        </td>
        <td>
          {app.cpu_ms === 0 ? "—" : showMinutes(app.cpu_ms)}
          {app.cpu_bg_ms > 0 && <small>{showMinutes(app.cpu_bg_ms)} in the background</small>}
        </td>
        <td>
          {app.memory_peak === null ? "—" : showSize(app.memory_avg ?? 0)}
          {app.memory_peak !== null && <small>(highest {showSize(app.memory_peak)})</small>}
        </td>
        <td>
          {app.read_bytes + app.written_bytes === 0 ? "—" : showSize(app.read_bytes + app.written_bytes)}
        </td>
        <td>
          {internetOf(app) === 0 ? "—" : `${showSize(app.net_down)} down`}
          {internetOf(app) > 0 && <small>{showSize(app.net_up)} up</small>}
        </td>
        <td>{battery === undefined ? "…" : battery === null ? "—" : showShare(battery)}</td>
        <td>
          {ending ? (
            <span className="spinner" role="status" aria-label="Ending…" />
          ) : (
            <Menu of={app.name} choices={choices} />
          )}
        </td>
      </tr>
      {app.to_check && (
        <tr className="note">
          <td colSpan={8}>
            <Icon name="warning" />
            <span>
              <strong>To check:</strong> busy in the background, and {whenOpened(app.to_check)}. If you do not
              need it:{" "}
              <Link className="link" to="/performance">
                Startup Programs or Installed Programs (Performance)
              </Link>
              .
            </span>
          </td>
        </tr>
      )}
    </>
  );
}

function whenOpened({ why, last_opened }: NonNullable<AppUsage["to_check"]>): string {
  return why === "windows" && last_opened
    ? `last opened on ${showDate(last_opened)} (Windows' record)`
    : "not opened in the 30 days or more Quelvane has counted";
}
