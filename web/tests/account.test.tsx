import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { AccountControl } from "../src/frame/AccountControl";
import { account } from "../src/stores/account";
import { fakeCore, later, settle } from "./fakeCore";

const unknown = account.get();
const ROSA = { user_id: "7", name: "Rosa  van Lind", email: "rosa@example.org", avatar: "", provider: "google" };

beforeEach(() => account.set(unknown));

async function open(answers: Record<string, unknown>) {
  const core = fakeCore(answers);
  await act(async () => {
    render(<AccountControl />);
    await settle();
  });
  return core;
}

const signedIn = { auth_check: true, get_user_profile: ROSA };
const shown = () => document.body.textContent;

test("nobody is signed in when the core says so, can't tell, or has no profile", async () => {
  for (const answers of [{ auth_check: false }, {}, { auth_check: true, get_user_profile: null }]) {
    account.set(unknown);
    await open(answers);
    expect(shown()).toBe("Sign In");
    document.body.innerHTML = "";
  }
});

test("a sign-in that a locked keychain hid shows once the window comes back into sight", async () => {
  const core = await open({ auth_check: false });
  expect(shown()).toBe("Sign In");
  Object.assign(core.answers, signedIn);
  await act(async () => {
    document.dispatchEvent(new Event("visibilitychange"));
    await settle();
  });
  expect(shown()).toBe("RVRosa");
});

test("a sign-in waits for the browser and can be cancelled", async () => {
  const browser = later();
  const core = await open({ auth_check: false, sign_in: () => browser.promise, sign_in_cancel: null });
  vi.spyOn(console, "error").mockImplementation(() => {});
  await userEvent.click(screen.getByText("Sign In"));
  expect(shown()).toBe("Continue in your browserCancel");
  await userEvent.click(screen.getByText("Cancel"));
  expect(core.callsOf("sign_in_cancel")).toHaveLength(1);
  await act(async () => browser.reject("Sign-in cancelled."));
  expect(shown()).toBe("Sign In");

  core.answers.sign_in = ROSA;
  await userEvent.click(screen.getByText("Sign In"));
  expect(shown()).toBe("RVRosa");
});

test("the second click of a double one doesn't cancel the sign-in that the first one began", async () => {
  const core = await open({ auth_check: false, sign_in: () => later().promise });
  await userEvent.click(screen.getByText("Sign In"));
  fireEvent.click(screen.getByText("Cancel"), { detail: 2 });
  expect(core.callsOf("sign_in_cancel")).toHaveLength(0);
});

test("a sign-in that fails says why until people have read it", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  await open({ auth_check: false, sign_in: () => Promise.reject("No authentication token received.") });
  await userEvent.click(screen.getByText("Sign In"));
  expect(log).toHaveBeenCalledWith("Sign in failed:", "No authentication token received.");
  expect(screen.getByRole("alert").textContent).toBe("No authentication token received.");
  await userEvent.click(screen.getByText("Close"));
  expect(shown()).toBe("Sign In");
});

test("a sign-in that ends with the program says so, until people have read it", async () => {
  await open({ auth_check: false, sign_in: { ...ROSA, ends_with_program: true } });
  await userEvent.click(screen.getByText("Sign In"));
  expect(screen.getByRole("status").textContent).toBe(
    "This sign-in ends when Quelvane quits: this account's Keychain could not keep it. Sign in again after the next start.",
  );
  await userEvent.click(screen.getByText("Close"));
  expect(shown()).toBe("RVRosa");
  await userEvent.click(screen.getByText("Rosa"));
  expect(screen.getByRole("menu").textContent).toContain("Signed in until Quelvane quits");
});

test("the menu says who it is and signs out, but not when the core refuses", async () => {
  const core = await open({ ...signedIn, auth_logout: () => Promise.reject("Database error: disk I/O error") });
  await userEvent.click(screen.getByText("Rosa"));
  expect(screen.getByRole("menu").textContent).toBe(
    "Rosa  van Lindrosa@example.orgvia GoogleManage or delete accountSign Out",
  );
  await userEvent.click(screen.getByText("Sign Out"));
  expect(screen.getByRole("alert").textContent).toBe("Database error: disk I/O error");
  expect(account.get().user).toEqual(ROSA);

  core.answers.auth_logout = null;
  await userEvent.click(screen.getByText("Rosa"));
  await userEvent.click(screen.getByText("Sign Out"));
  expect(shown()).toBe("Sign In");
});

test("a picture that can't be shown gives way to the initials", async () => {
  await open({ ...signedIn, get_user_profile: { ...ROSA, avatar: "data:image/png;base64,AA==" } });
  const picture = document.querySelector("img")!;
  expect(picture.getAttribute("referrerpolicy")).toBe("no-referrer");
  fireEvent.error(picture);
  expect(shown()).toBe("RVRosa");
});
