import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import type { NetworkCutoff } from "../src/core/features/networkCutoff";
import { CutoffBanner } from "../src/frame/CutoffBanner";
import { networkCutoff } from "../src/stores/networkCutoff";
import { fakeCore, settle } from "./fakeCore";

beforeEach(() => networkCutoff.set({ value: null, error: null, refused: null }));

const CUT: NetworkCutoff = { on: true, since: "2026-03-05T15:07:00", organization: "Acme", by: "Ravi" };

async function open(status: NetworkCutoff, answers = {}) {
  const core = fakeCore({ network_cutoff_status: status, ...answers });
  await act(async () => {
    render(<CutoffBanner />);
    await settle();
  });
  return core;
}
const field = () => screen.getByLabelText<HTMLInputElement>(/^Have a release code\?/);
const button = () => screen.getByText<HTMLButtonElement>(/^(Give the network back|Checking…)$/);

test("the details open by themselves once for each cut-off, and the banner outlives a failed question", async () => {
  const { answers } = await open(CUT);
  expect(screen.getByRole("dialog").textContent).toMatch(
    /Acme cut .* on 05-Mar-2026, 3:07 pm to keep it safe/,
  );
  await userEvent.click(screen.getByText("Close"));
  answers.network_cutoff_status = () => Promise.reject("no answer");
  await act(networkCutoff.fetch);
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(screen.getByRole("alert").textContent).toContain(
    "cut off from the network by Acme. It cannot reach",
  );
  await userEvent.click(screen.getByText("Details"));
  await userEvent.click(screen.getByText("Close"));

  answers.network_cutoff_status = { ...CUT, since: "2026-03-06T08:00:00" };
  await act(networkCutoff.fetch);
  expect(screen.getByRole("dialog")).toBeTruthy();
  answers.network_cutoff_status = { on: false };
  await act(networkCutoff.fetch);
  expect(screen.queryByRole("alert")).toBeNull();
});

test("what the company left out has words of its own", async () => {
  await open({ on: true, trial: true, ends_at: "2026-03-05T15:17:00" });
  expect(screen.getByRole("alert").textContent).toContain("by Your company (a trial).");
  const { textContent } = screen.getByRole("dialog");
  expect(textContent).toContain("Your company cut this computer off the network to keep it safe.");
  expect(textContent).toContain("Cut off byyour administrator");
  expect(textContent).toContain("No reason was given.");
  expect(textContent).toContain("It ends by itself at 3:17 pm, or with the code KIWI-KIWI-KIWI.");
});

test("a code is sent as typed once it has 12 characters, and a refusal stands below it", async () => {
  const core = await open(CUT, { release_network_cutoff: () => Promise.reject("That code is not right.") });
  await userEvent.type(field(), "b3zn 6yhf-2gl");
  expect(button().disabled).toBe(true);
  fireEvent.submit(field().form!);
  expect(core.callsOf("release_network_cutoff")).toEqual([]);

  await userEvent.type(field(), "c{Enter}");
  expect(core.callsOf("release_network_cutoff")[0]!.args).toEqual({ code: "b3zn 6yhf-2glc" });
  expect(screen.getByText("That code is not right.")).toBeTruthy();
  core.answers.release_network_cutoff = "Network given back.";
  await userEvent.click(button());
  expect(field().value).toBe("");
  expect(screen.queryByText("That code is not right.")).toBeNull();
});

test("after too many wrong codes the form waits", async () => {
  vi.useFakeTimers({ now: new Date("2026-03-05T15:10:00"), toFake: ["Date"] });
  const { answers } = await open({ ...CUT, wait_until: "2026-03-05T15:12:00" });
  expect(field().disabled).toBe(true);
  expect(screen.getByText("Too many wrong codes. Try again after 3:12 pm.")).toBeTruthy();
  vi.setSystemTime(new Date("2026-03-05T15:13:00"));
  answers.network_cutoff_status = { ...CUT, wait_until: "2026-03-05T15:12:00" };
  await act(networkCutoff.fetch);
  expect(field().disabled).toBe(false);
});
