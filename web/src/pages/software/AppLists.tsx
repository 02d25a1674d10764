import type { ReactNode } from "react";
import type { App, AppStatus, SoftwareCheck } from "../../core/features/software";
import { FoldedGroup } from "../../parts/Folded";
import { ItemGroup } from "../../parts/ItemGroup";
import { LongList } from "../../parts/LongList";
import { AppRecord, SettledApp } from "./AppRecord";
import { keyOf } from "./apps";
import type { SoftwareActions, SoftwareState } from "./useSoftwareUpdates";

interface Props {
  check: SoftwareCheck;
  state: SoftwareState;
  actions: SoftwareActions;
}

/** The programs by what is to be done about them, the most urgent first. */
export function AppLists({ check, state, actions }: Props) {
  const of = (status: AppStatus) => check.apps.filter((app) => app.status === status && !app.ignored);
  const record = (app: App) => <AppRecord app={app} state={state} actions={actions} />;
  const settled = (app: App) => <SettledApp app={app} state={state} actions={actions} />;
  return (
    <>
      <Open title="Security updates" apps={of("security_update")} row={record}>
        The version installed has a known security problem, which a newer version fixes. Update these first.
      </Open>
      <Open title="Not supported anymore" apps={of("end_of_life")} row={record}>
        Its publisher no longer fixes this version's problems. Move to a version that is still supported.
      </Open>
      <Open title="Can be updated" apps={of("update_available")} row={record} always />
      <Open title="Newer version from the publisher" apps={of("newer_from_publisher")} row={record}>
        A newer version exists, but not as the kind of installer this one came from, so winget cannot put it
        in place. Get it from the publisher's site.
      </Open>
      <section className="section nameless">
        <div>
          <Closed title="Ignored" apps={check.apps.filter((app) => app.ignored)} row={settled}>
            You chose to ignore these versions. They come back when a newer version is out. An ignored
            security update still leaves the problem in place.
          </Closed>
          <Closed title="Up to date" apps={of("up_to_date")} row={settled}>
            winget has nothing newer for these.
          </Closed>
          <Closed title="Not known" apps={of("not_known")} row={settled}>
            winget does not know these apps, or cannot read their version, so they are not counted as up to
            date.
          </Closed>
        </div>
      </section>
    </>
  );
}

interface ListProps {
  title: string;
  apps: App[];
  row(app: App): ReactNode;
  /** What there is to know of them. */
  children?: ReactNode;
}

/** One program may be installed twice: for everybody, and for one person. */
const withIds = (apps: App[]) => apps.map((app) => ({ id: keyOf(app), app }));

function Open({ title, apps, row, always, children }: ListProps & { always?: boolean }) {
  if (apps.length === 0 && !always) return null;
  return (
    <ItemGroup
      title={title}
      note={children}
      items={withIds(apps)}
      rowHeight={59}
      row={({ app }) => row(app)}
      empty={<p className="quiet">Nothing to update.</p>}
    />
  );
}

function Closed({ title, apps, row, children }: ListProps) {
  if (apps.length === 0) return null;
  return (
    <FoldedGroup title={title} count={apps.length}>
      {() => (
        <>
          <p>{children}</p>
          <LongList items={withIds(apps)} rowHeight={50} row={({ app }) => row(app)} />
        </>
      )}
    </FoldedGroup>
  );
}
