import { useEffect, useState } from "react";
import { errorText, invoke } from "../../core/call";
import type { UsageStatus } from "../../core/features/usage";
import { platform } from "../../core/platform";
import { useStore } from "../../core/store";
import { showDateAndTime } from "../../formats/dates";
import { ErrorText } from "../../parts/ErrorText";
import { confirmation } from "../../stores/confirmation";

/** Stops counting how the computer is used, and deletes what was counted. Only Windows counts. */
export function Usage() {
  const os = useStore(platform, (state) => state.os);
  const [status, setStatus] = useState<UsageStatus | null>(null);
  const [doing, setDoing] = useState<"stop" | "delete" | null>(null);
  const [error, setError] = useState<string | null>(null);
  useEffect(() => {
    if (os === "windows") invoke("usage_status").then(setStatus, () => {});
  }, [os]);

  async function act(deed: "stop" | "delete") {
    setDoing(deed);
    setError(null);
    await invoke(deed === "stop" ? "usage_stop" : "usage_delete").then(setStatus, (refusal) =>
      setError(errorText(refusal)),
    );
    setDoing(null);
  }

  async function askToDelete() {
    const yes = await confirmation.ask({
      title: "Delete what Usage counted?",
      body: "Every hour and day counted on this computer, and Windows' internet figures copied here, are deleted, and counting stops. Windows keeps its own figures.",
      confirm: "Delete",
      tone: "danger",
    });
    if (yes) await act("delete");
  }

  if (os !== "windows" || !status || !(status.counting || status.has_data)) return null;
  return (
    <section className="section">
      <h2>Usage</h2>
      <div className="setting">
        <span>
          {status.counting
            ? `Counting since ${showDateAndTime(status.since)}, on this computer only.`
            : "Counting is off. What was counted is kept on this computer until you delete it."}
          <ErrorText>{error}</ErrorText>
        </span>
        <span className="actions">
          {status.counting && (
            <button className="button small" disabled={doing !== null} onClick={() => act("stop")}>
              {doing === "stop" ? "Stopping…" : "Stop counting"}
            </button>
          )}
          {status.has_data && (
            <button className="button small" disabled={doing !== null} onClick={askToDelete}>
              {doing === "delete" ? "Deleting…" : "Delete what was counted"}
            </button>
          )}
        </span>
      </div>
    </section>
  );
}
