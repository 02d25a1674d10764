import { useEffect, useState } from "react";
import { errorText, invoke } from "../../core/call";
import type { MemoryTest } from "../../core/features/deviceHealth";
import { ErrorText } from "../../parts/ErrorText";
import { confirmation } from "../../stores/confirmation";

/** How the system's memory test stands; null before the first answer, and when there is none. */
export function useMemoryTest() {
  const [state, setState] = useState<MemoryTest | null>(null);
  const [busy, setBusy] = useState(false);
  const [refused, setRefused] = useState<string | null>(null);

  useEffect(() => {
    invoke("memory_test", { schedule: null }).then(setState, () => {});
  }, []);

  async function schedule(wanted: boolean) {
    if (wanted && !(await mayTest())) return;
    setBusy(true);
    setRefused(null);
    try {
      setState(await invoke("memory_test", { schedule: wanted }));
    } catch (error) {
      setRefused(errorText(error));
    }
    setBusy(false);
  }
  return { state, busy, refused, schedule };
}

export function MemoryTestBlock({ test }: { test: ReturnType<typeof useMemoryTest> }) {
  const { state, busy, refused, schedule } = test;
  if (!state) return null;
  if (!state.scheduled && !state.can_schedule) {
    return (
      <p>
        To test the memory, open Windows Memory Diagnostic from the Start menu and choose “Check for problems
        the next time I start my computer”.
      </p>
    );
  }
  return (
    <div className="setting">
      <span>
        {state.scheduled
          ? state.message
          : "Windows Memory Diagnostic can test the memory the next time this computer restarts."}
        <ErrorText>{refused}</ErrorText>
      </span>
      <button className="button small" disabled={busy} onClick={() => schedule(!state.scheduled)}>
        {state.scheduled ? "Don't test at the next restart" : "Test memory at next restart…"}
      </button>
    </div>
  );
}

function mayTest() {
  return confirmation.ask({
    title: "Test this computer's memory at the next restart?",
    body:
      "Windows Memory Diagnostic will run the next time this computer restarts, before Windows starts. It takes " +
      "about 15 to 20 minutes, and the computer cannot be used meanwhile; then Windows starts as usual, and the " +
      "result shows here under Memory. Quelvane does not restart the computer: restart it when it suits you. " +
      "Windows asks for an administrator's permission to set this.",
    confirm: "Test at next restart",
    cancel: "Not now",
  });
}
