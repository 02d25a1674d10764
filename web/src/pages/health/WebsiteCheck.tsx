import { useEffect, useRef, useState, type FormEvent } from "react";
import { errorText, invoke } from "../../core/call";
import { cloudService } from "../../core/cloudService";
import type { WebsiteVerdict } from "../../core/features/websiteCheck";
import { ErrorLine } from "../../parts/ErrorText";
import { Working } from "../../parts/Working";
import { VerdictView } from "./VerdictView";

interface Check {
  running: boolean;
  /** The verdict, and when it came. */
  result: { verdict: WebsiteVerdict; at: Date } | null;
  error: string | null;
}

/** Why a browser warns about a website. */
export function WebsiteCheck() {
  const [address, setAddress] = useState("");
  const [{ running, result, error }, setCheck] = useState<Check>({
    running: false,
    result: null,
    error: null,
  });
  const hasService = cloudService.get().exists;
  const asked = useRef<HTMLFormElement>(null);
  useEffect(() => {
    if (running || result || error !== null) showAnswer(asked.current!);
  }, [running, result, error]);

  async function check(event: FormEvent) {
    event.preventDefault();
    if (running) return;
    setCheck({ running: true, result: null, error: null });
    try {
      const verdict = await invoke("check_website", { address });
      setCheck({
        running: false,
        result: { verdict, at: new Date() },
        error: null,
      });
    } catch (failure) {
      setCheck({ running: false, result: null, error: errorText(failure) });
    }
  }

  return (
    <section className="section" id="website">
      <h2>Does a website show a warning?</h2>
      <div>
        <p className="about">
          “Your connection is not private”, “Potential security risk”: type the website's address here, and
          see whether it is the website, this computer or the network, and what to do.
        </p>
        <form className="asked" ref={asked} onSubmit={check}>
          <input
            className="field"
            aria-label="The website's address"
            placeholder="www.example.org"
            maxLength={2048}
            spellCheck={false}
            autoComplete="off"
            value={address}
            onChange={(event) => setAddress(event.target.value)}
          />
          <button className="button" disabled={running}>
            {running ? "Checking…" : "Check"}
          </button>
        </form>
        {running && (
          <Working>
            {`Looking from this computer${hasService ? " and from our server" : ""}. It takes a few seconds, twenty at most.`}
          </Working>
        )}
        <ErrorLine>{error}</ErrorLine>
        {result && <VerdictView {...result} />}
        <small className="aside">
          {hasService
            ? "This computer and our server each connect to the website, look at its certificate and close the connection."
            : "This computer connects to the website, looks at its certificate and closes the connection."}{" "}
          No page is opened, the address is not kept, and no workspace sees it.
        </small>
      </div>
    </section>
  );
}

/** Brings what stands below a form into sight, as far as the form stays there. Whoever has scrolled on is left alone. */
function showAnswer(form: HTMLElement) {
  const { top, bottom } = form.getBoundingClientRect();
  if (bottom < 0 || top > innerHeight) return;
  form.nextElementSibling!.scrollIntoView({ block: "nearest" });
  form.scrollIntoView({ block: "nearest" });
}
