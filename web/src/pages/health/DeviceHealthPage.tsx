import { useCallback, useEffect, useMemo, useState, type ReactNode } from "react";
import { errorText, invoke, listen } from "../../core/call";
import type { DeviceHealth } from "../../core/features/deviceHealth";
import type { HealthStatus } from "../../core/features/websiteCheck";
import { onWindows } from "../../core/platform";
import { useStore } from "../../core/store";
import { showDateAndTime } from "../../formats/dates";
import { Dated } from "../../parts/Dated";
import { ErrorLine, ErrorText } from "../../parts/ErrorText";
import { Folded } from "../../parts/Folded";
import { PageHead } from "../../parts/PageHead";
import { useNamedSection } from "../../parts/useNamedSection";
import { createAnswer } from "../../stores/answer";
import { ComputerParts } from "./ComputerParts";
import { KeyboardTest } from "./KeyboardTest";
import { PluggedIn } from "./PluggedIn";
import { WebsiteCheck } from "./WebsiteCheck";

/** How this computer's parts are, and two tools for when something seems wrong. */
export default function DeviceHealthPage() {
  const [health, setHealth] = useState<DeviceHealth | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [checking, setChecking] = useState(true);
  const devices = useMemo(() => createAnswer(() => invoke("get_connected_devices")), []);
  const connected = useStore(devices, (state) => state);

  const check = useCallback(
    async (fresh: boolean) => {
      setChecking(true);
      void devices.fetch();
      try {
        setHealth(await invoke("get_device_health", { fresh }));
        setError(null);
      } catch (failure) {
        setError(errorText(failure));
      }
      setChecking(false);
    },
    [devices],
  );
  useEffect(() => {
    void check(false);
    return listen("app://device-checked", () => void devices.fetch());
  }, [check, devices]);

  const isThere = health !== null || error !== null;
  useNamedSection(isThere || !onWindows());

  const button = (
    <button className="button" disabled={checking} onClick={() => check(true)}>
      {checking ? "Checking…" : "Run health check"}
    </button>
  );
  const about = (
    <p className="fine">
      What this computer reports about its battery, disks, memory, network and camera, and about what you plug
      in. It only reads: nothing is changed or repaired, and a test runs only when you start it.
    </p>
  );
  if (onWindows())
    return (
      <div className={isThere ? "page" : "page late"}>
        <Standing health={health} error={error} button={button} />
        <ComputerParts health={health} checking={checking} />
        <Keyboard />
        <WebsiteCheck />
        <PluggedIn {...connected} />
        {about}
      </div>
    );
  return (
    <div className="page">
      <header className="title">
        <h1>Device Health</h1>
      </header>
      <WebsiteCheck />
      <Keyboard />
      <Folded summary="Battery, disks, memory, network, camera and what is plugged in: this edition doesn't read them">
        <div className="setting">
          <span>
            <ErrorText>{error && `The health check did not run: ${error}`}</ErrorText>
          </span>
          {button}
        </div>
        <ComputerParts health={health} checking={checking} />
        <PluggedIn {...connected} />
        {about}
      </Folded>
    </div>
  );
}

interface StandingProps {
  health: DeviceHealth | null;
  error: string | null;
  button: ReactNode;
}

/** What needs a look leads the page; without it the page has its title. */
function Standing({ health, error, button }: StandingProps) {
  const worst = health && worstOf(health);
  const news = worst === "warning" || worst === "failing" ? "Something below needs a look" : null;
  return (
    <PageHead name="Device Health" news={news} actions={button}>
      {health && (
        <p>
          <Dated>{`Checked ${showDateAndTime(health.checked_at)}.`}</Dated>
          {worst === "ok" && " Windows reports nothing wrong in any of these."}
          {worst === "not_available" &&
            " This computer did not say everything: what it did not say is marked Not available."}
        </p>
      )}
      {error && <ErrorLine>The health check did not run: {error}</ErrorLine>}
    </PageHead>
  );
}

const WORST_FIRST: HealthStatus[] = ["failing", "warning", "not_available"];

function worstOf({ battery, disks, memory, network, camera }: DeviceHealth): HealthStatus {
  const parts = [battery, disks, memory, network, camera].map((part) => part?.status);
  return WORST_FIRST.find((status) => parts.includes(status)) ?? "ok";
}

function Keyboard() {
  const [testing, setTesting] = useState(false);
  const close = useCallback(() => setTesting(false), []);
  return (
    <section className="section control">
      <h2>Keyboard</h2>
      <p>
        Press each key and see which ones this computer registers.
        <small>Nothing you press leaves this computer or is kept.</small>
      </p>
      <button className="button small" onClick={() => setTesting(true)}>
        Test the keyboard
      </button>
      {testing && <KeyboardTest close={close} />}
    </section>
  );
}
