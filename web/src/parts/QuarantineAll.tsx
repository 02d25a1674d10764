import { useState } from "react";
import { showCount } from "../formats/numbers";
import { confirmation } from "../stores/confirmation";
import { quarantineAll } from "../stores/decideAgain";
import { ErrorText } from "./ErrorText";

/** The one decision about all files that wait. */
export function QuarantineAll({ files }: { files: number }) {
  const [working, setWorking] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const label = files === 1 ? "Quarantine it" : `Quarantine ${showCount(files)} files`;

  const start = async () => {
    if (files > 1 && !(await mayTake(label))) return;
    setWorking(true);
    setError(await quarantineAll());
    setWorking(false);
  };
  return (
    <>
      <button className="button primary" disabled={working} onClick={start}>
        {working ? "Quarantining…" : label}
      </button>
      <ErrorText>{error}</ErrorText>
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
