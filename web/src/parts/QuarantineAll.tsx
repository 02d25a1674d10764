import { useEffect } from "react";
import { useStore } from "../core/store";
import { showCount } from "../formats/numbers";
import { confirmation } from "../stores/confirmation";
import { quarantineAll } from "../stores/quarantineAll";
import { ErrorText } from "./ErrorText";

/** The one decision about all files that wait. */
export function QuarantineAll({ files }: { files: number }) {
  const state = useStore(quarantineAll, (all) => all);
  const label = files === 1 ? "Quarantine it" : `Quarantine ${showCount(files)} files`;
  const progress = state.files > 1 ? ` ${showCount(state.done)} of ${showCount(state.files)}` : "";
  useEffect(() => quarantineAll.seen, []);

  const start = async () => {
    if (files === 1 || (await mayTake(label))) void quarantineAll.start();
  };
  return (
    <>
      <button className="button primary" disabled={state.working} onClick={start}>
        {state.working ? `Quarantining…${progress}` : label}
      </button>
      <ErrorText>{state.error}</ErrorText>
    </>
  );
}

/** One file comes back with a click; of many each has to be restored by itself. */
function mayTake(label: string): Promise<boolean> {
  return confirmation.ask({
    title: `${label}?`,
    body: "They cannot run there. You can restore each of them from Quarantine.",
    confirm: "Quarantine",
  });
}
