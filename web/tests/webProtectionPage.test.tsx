import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import type { StoppedSite, WebProtectionStatus } from "../src/core/features/webProtection";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import { tellWhy } from "../src/pages/web-protection/sentences";
import WebProtectionPage from "../src/pages/web-protection/WebProtectionPage";
import { fleet } from "../src/stores/fleet";
import { webProtection } from "../src/stores/webProtection";
import { fakeCore, later, settle } from "./fakeCore";

beforeEach(() => {
  webProtection.set({ value: null, error: null, refused: null });
  fleet.set({ value: null, error: null, refused: null });
});

const SITE: StoppedSite = { host: "acme-kyc.in", why: "brand", times: 1, last_at: "2026-03-05T15:07:00" };
const ON: WebProtectionStatus = {
  mode: "on",
  pointed: true,
  pointing_error: null,
  company: null,
  stopped: { sites: [SITE], total: 1 },
  allowed_here: ["mine.in"],
  brands: null,
  list_size: 184206,
};
const view = (status: Partial<WebProtectionStatus> = {}) => ({
  available: true,
  status: { ...ON, ...status },
  goes_past: [{ browser: "Opera", settings: "opera://settings/system" }],
});

async function open(web_protection_status: unknown, answers = {}) {
  const core = fakeCore({ web_protection_status, ...answers });
  await act(async () => {
    render(
      <>
        <WebProtectionPage />
        <ConfirmationDialog />
      </>,
    );
    await settle();
  });
  return core;
}
const text = () => document.body.textContent!;
const toggle = () => screen.getByRole<HTMLInputElement>("switch", { name: "Web Protection" });

test("without the service there is no switch", async () => {
  await open({ available: false, status: null, goes_past: [] });
  expect(text()).toContain("needs Quelvane's background service");
  expect(screen.queryByRole("switch")).toBeNull();
});

test.each([
  [{}, "On. This computer asks Quelvane"],
  [{ pointed: false, pointing_error: "Starting." }, "Starting. This takes a few seconds."],
  [{ pointed: false, pointing_error: "Port 53 is taken." }, "Sites open as usual. Port 53 is taken."],
  [{ mode: "off" }, "Off. Switch it on"],
])("how it stands: %j", async (status, said) => {
  await open(view(status));
  expect(text()).toContain(said);
  const isOn = said.startsWith("On.");
  expect(text().includes("Opera may not be covered")).toBe(isOn);
  expect(screen.queryByText("Check that it works") !== null).toBe(isOn);
});

test("where the company decides, nothing can be allowed or switched here", async () => {
  await open(view({ company: false, mode: "off" }), {
    fleet_status: { organization: "Acme", enrolled: true },
  });
  expect(toggle().disabled).toBe(true);
  expect(text()).toContain("Acme turned it off for its laptops");
  expect(text()).toContain("Acme decides which sites are allowed.");
  expect(text()).toContain("Acme is told only of the sites it stops");
  expect(screen.queryByText("Allow this site")).toBeNull();
  expect(screen.queryByText("Allowed on this computer")).toBeNull();
  expect(screen.getByText("Not a scam? Tell us")).toBeTruthy();
});

test("one thing is done at a time, and a refusal stays until the next", async () => {
  const answer = later();
  const core = await open(view(), { set_web_protection: () => answer.promise });
  await userEvent.click(toggle());
  expect(screen.getByLabelText("Changing it")).toBeTruthy();
  expect(screen.getByText<HTMLButtonElement>("Clear the list").disabled).toBe(true);
  await act(async () => answer.reject("The administrator said no."));
  await act(webProtection.fetch);
  expect(screen.getByRole("alert").textContent).toBe("The administrator said no.");
  expect(toggle().checked).toBe(true);

  core.answers.check_web_protection = "offline";
  await userEvent.click(screen.getByText("Check that it works"));
  expect(text()).toContain("No site could be looked up at all.");
  expect(screen.queryByRole("alert")).toBeNull();
});

test("what was refused on an earlier visit is gone", async () => {
  webProtection.set({ refused: "The administrator said no." });
  await open(view());
  expect(screen.queryByRole("alert")).toBeNull();
});

test("a site is allowed only after a question, and told safe once", async () => {
  const core = await open(view(), { allow_web_site: null, report_safe_site: null });
  await userEvent.click(screen.getByText("Allow this site"));
  expect(text()).toContain("that is how the scam works");
  await userEvent.click(screen.getByText("Cancel"));
  expect(core.callsOf("allow_web_site")).toEqual([]);
  await userEvent.click(screen.getByText("Allow this site"));
  await userEvent.click(screen.getAllByText("Allow this site").at(-1)!);
  await userEvent.click(screen.getByText("Stop allowing it"));
  expect(core.callsOf("allow_web_site").map(({ args }) => args)).toEqual([
    { host: "acme-kyc.in", allow: true },
    { host: "mine.in", allow: false },
  ]);

  core.answers.report_safe_site = () => Promise.reject("Sign in to Quelvane, then tell us again.");
  await userEvent.click(screen.getByText("Not a scam? Tell us"));
  expect(screen.getByRole("alert").textContent).toBe("Sign in to Quelvane, then tell us again.");
  core.answers.report_safe_site = null;
  await userEvent.click(screen.getByText("Not a scam? Tell us"));
  expect(text()).toContain("Thank you. We will look at it.");
});

test.each([
  [{ why: "test" }, "The test site: it is there to show that Web Protection works."],
  [{ why: "listed", category: "malware" }, "On the list of known sites that spread harmful programs."],
  [{ why: "listed" }, "On the list of known scam sites."],
  [
    { sign: "scam_words", brand: "Acme", words: ["kyc", "pay", "now"] },
    "It uses the name of Acme beside “kyc”, “pay” and “now”, as scam sites do, and is not Acme's site.",
  ],
  [
    { sign: "scam_words", brand: "Acme" },
    "It uses the name of Acme beside words scams use, as scam sites do",
  ],
  [{ sign: "risky_tld" }, "It uses the name of a well-known company on a cheap address (.xyz), and is not"],
  [
    { sign: "misspelled", brand: "Acme" },
    "It is Acme's address with a letter wrong, and is not Acme's site.",
  ],
  [{ sign: "new" }, "It uses the name of a well-known company, and is not a well-known company's site."],
])("why a site was stopped: %j", (site, said) => {
  expect(tellWhy({ ...SITE, ...site })).toContain(said);
});
