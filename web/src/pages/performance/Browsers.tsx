import { useState } from "react";
import { errorText, invoke } from "../../core/call";
import { showSize } from "../../formats/numbers";
import { ErrorLine } from "../../parts/ErrorText";
import { checks } from "../../stores/performance";
import { CheckedSection } from "./CheckedSection";
import { OutcomeNotice } from "./OutcomeNotice";
import { tellBrowser, type Outcome } from "./sentences";

/** What the browsers keep of the sites that were visited. */
export function Browsers() {
  const [cleaning, setCleaning] = useState<string[]>([]);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const [error, setError] = useState<string | null>(null);

  async function clean(browser: string) {
    setOutcome(null);
    setError(null);
    setCleaning((others) => [...others, browser]);
    try {
      setOutcome(tellBrowser(await invoke("clean_browser", { browser })));
      await checks.browsers.runAfterChange();
    } catch (failure) {
      setError(`Could not clean ${browser}: ${errorText(failure)}. Close the browser and try again.`);
    }
    setCleaning((all) => all.filter((each) => each !== browser));
  }

  return (
    <CheckedSection title="Browser Cleanup" check={checks.browsers} rows={2} refresh={() => setOutcome(null)}>
      {(browsers) => {
        const found = browsers.filter((browser) => browser.found);
        return (
          <>
            {outcome && <OutcomeNotice of={outcome} />}
            <ErrorLine>{error}</ErrorLine>
            {found.length === 0 && <p>No browser caches detected</p>}
            <ul>
              {found.map(({ browser, cache_size_bytes }) => (
                <li key={browser} className="row">
                  <span>{browser}</span>
                  <span>Cache: {showSize(cache_size_bytes)}</span>
                  <button
                    className="button small"
                    aria-label={`Clean ${browser}`}
                    disabled={cleaning.includes(browser) || cache_size_bytes === 0}
                    onClick={() => clean(browser)}
                  >
                    {cleaning.includes(browser) ? "Cleaning…" : "Clean"}
                  </button>
                </li>
              ))}
            </ul>
          </>
        );
      }}
    </CheckedSection>
  );
}
