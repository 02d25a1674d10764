import { act, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test } from "vitest";
import { cloudService } from "../src/core/cloudService";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import ProtectionPage from "../src/pages/protection/ProtectionPage";
import { integrity } from "../src/stores/integrity";
import { moduleCoverage } from "../src/stores/moduleCoverage";
import { protection } from "../src/stores/protection";
import { fakeCore, later, PROTECTED, settle } from "./fakeCore";

const stores = [cloudService, protection, moduleCoverage, integrity] as const;
const fresh = stores.map((store) => store.get());
beforeEach(() => stores.forEach((store, at) => store.set(fresh[at] as never)));

async function open(answers: Record<string, unknown> = {}) {
  const core = fakeCore({ get_protection_status: PROTECTED, get_module_coverage: [], ...answers });
  await act(async () => {
    render(
      <>
        <ProtectionPage />
        <ConfirmationDialog />
      </>,
    );
    await protection.fetch();
    await settle();
  });
  return core;
}
const section = (name: string) =>
  screen.getByRole("heading", { level: 2, name: new RegExp(`^${name}`) }).parentElement!;
const shield = () => screen.getByRole<HTMLInputElement>("switch", { name: "Real-Time Protection" });

test("turning a module off asks first, and a refusal stands at that module", async () => {
  const core = await open();
  await userEvent.click(shield());
  await userEvent.click(screen.getByText("Keep it on"));
  expect(core.callsOf("toggle_protection_module")).toEqual([]);

  await userEvent.click(shield());
  await userEvent.click(screen.getByText("Turn off"));
  expect(core.callsOf("toggle_protection_module")[0]!.args).toEqual({ moduleId: "realtime", enabled: false });
  expect(shield().checked).toBe(true);
  const refusal = "toggle_protection_module is not there";
  expect(within(section("Real-Time Protection")).getByRole("alert").textContent).toBe(refusal);
  expect(within(section("USB Guard")).queryByRole("alert")).toBeNull();
  // The next status, a few seconds later, doesn't take it away.
  await act(protection.fetch);
  expect(screen.getByText(refusal)).toBeTruthy();
});

test("a module that is on but does not run says so, and is started again without a question", async () => {
  const [realtime, ...others] = PROTECTED.modules;
  const core = await open({
    get_protection_status: {
      ...PROTECTED,
      overall_status: "partial",
      modules: [{ ...realtime, status: "error" }, ...others],
    },
    toggle_protection_module: PROTECTED,
  });
  expect(screen.getByText("Real-Time Protection needs attention.", { exact: false })).toBeTruthy();
  await userEvent.click(screen.getByText("Start again"));
  expect(core.callsOf("toggle_protection_module")[0]!.args).toEqual({ moduleId: "realtime", enabled: true });
  expect(screen.queryByText("Start again")).toBeNull();
});

test("why a module does not start is told once, also after another try", async () => {
  const [realtime, ...others] = PROTECTED.modules;
  const why = "Could not start real-time protection: too many open files";
  await open({
    get_protection_status: { ...PROTECTED, modules: [{ ...realtime, status: "error", note: why }, ...others] },
    toggle_protection_module: () => Promise.reject(why),
  });
  expect(screen.getAllByText(why)).toHaveLength(1);
  await userEvent.click(screen.getByText("Start again"));
  expect(screen.getAllByText(why)).toHaveLength(1);
});

test("without a cloud service nobody is asked about a threat database", async () => {
  cloudService.set({ exists: false });
  await open({ get_protection_status: { ...PROTECTED, definition_version: "" } });
  const database = within(section("Threat Database"));
  expect(database.getByText(/^This build has no list of known threats/)).toBeTruthy();
  expect(database.queryByRole("button")).toBe(null);
});

test("the threat database is asked about once at a time, and a failure stands beside it", async () => {
  const answer = later();
  const { answers } = await open({
    get_protection_status: { ...PROTECTED, definition_version: "" },
    update_definitions: () => answer.promise,
  });
  const database = within(section("Threat Database"));
  expect(database.getByText("Not checked yet")).toBeTruthy();
  await userEvent.click(database.getByText("Check now"));
  expect(database.getByText<HTMLButtonElement>("Checking…").disabled).toBe(true);
  await act(async () => answer.reject("The server did not report its threat database."));
  expect(database.getByRole("alert").textContent).toBe("The server did not report its threat database.");

  answers.update_definitions = "4,812,377 known threats";
  answers.get_protection_status = {
    ...PROTECTED,
    known_threats: 4812377,
    last_definition_update: new Date().toISOString(),
  };
  await userEvent.click(database.getByText("Check now"));
  expect(database.getByText("4,812,377 known threats")).toBeTruthy();
  expect(database.getByText(/^Threat feeds read just now\./)).toBeTruthy();
  expect(database.queryByRole("alert")).toBeNull();
});

const report = (some: object) => ({
  checks: [{ file: "/Applications/Quelvane", status: "Ok" }],
  total: 1,
  passed: 1,
  failed: 0,
  suspicious_processes: [],
  ...some,
});

test.each([
  [report({}), "Program files unchanged"],
  [report({ passed: 0, failed: 1 }), "Program files changed"],
  [report({ total: 0, passed: 0, checks: [] }), "No program files are fingerprinted yet"],
  [report({ suspicious_processes: ["Wireshark"] }), "Fine if you started them: Wireshark"],
  [() => Promise.reject("poisoned lock"), "The check did not run: poisoned lock"],
])("the program's own files: %j", async (verify_integrity, said) => {
  await open({ verify_integrity });
  expect(section("Self-Protection").textContent).toContain(said);
});

test("folders that the system keeps closed are named, with the way to open them", async () => {
  const core = await open({
    get_protection_status: { ...PROTECTED, blocked_folders: ["Documents", "Music"] },
  });
  expect(screen.getByText("macOS keeps Quelvane out of Documents and Music.")).toBeTruthy();
  await userEvent.click(screen.getByText("Open Full Disk Access"));
  expect(core.callsOf("open_mac_settings")[0]!.args).toEqual({ page: "full_disk_access" });
  expect(screen.getByText("open_mac_settings is not there")).toBeTruthy();
});
