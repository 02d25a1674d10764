import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { ConfirmationDialog } from "../src/frame/ConfirmationDialog";
import { LongDialog } from "../src/parts/LongDialog";
import { confirmation } from "../src/stores/confirmation";

async function ask(title = "Delete it?") {
  const opener = document.body.appendChild(document.createElement("button"));
  opener.focus();
  render(<ConfirmationDialog />);
  let answer!: Promise<boolean>;
  await act(async () => void (answer = confirmation.ask({ title, confirm: "Delete", tone: "danger" })));
  return { answer, opener };
}

test("the focus begins at the safe answer, stays inside, and goes back", async () => {
  const { answer, opener } = await ask();
  const [cancel, remove] = [screen.getByText("Cancel"), screen.getByText("Delete")];
  expect(document.activeElement).toBe(cancel);
  await userEvent.tab();
  expect(document.activeElement).toBe(remove);
  await userEvent.tab();
  expect(document.activeElement).toBe(cancel);
  await userEvent.tab({ shift: true });
  expect(document.activeElement).toBe(remove);

  await userEvent.keyboard("{Enter}");
  expect(await answer).toBe(true);
  expect(screen.queryByRole("alertdialog")).toBeNull();
  expect(document.activeElement).toBe(opener);
});

test.each([
  ["Escape", () => userEvent.keyboard("{Escape}")],
  ["a click beside the dialog", () => userEvent.click(document.querySelector(".scrim")!)],
  ["the cancel button", () => userEvent.click(screen.getByText("Cancel"))],
])("%s says no", async (_name, act) => {
  const { answer } = await ask();
  await userEvent.click(screen.getByRole("alertdialog"));
  // The second press of a double click on what asked.
  fireEvent.mouseDown(document.querySelector(".scrim")!, { detail: 2 });
  expect(screen.queryByRole("alertdialog")).not.toBeNull();
  await act();
  expect(await answer).toBe(false);
});

test("a question that takes the place of another begins at its own safe answer", async () => {
  await ask("First?");
  await userEvent.tab();
  await act(async () => void confirmation.ask({ title: "Second?", confirm: "Go" }));
  expect(document.activeElement).toBe(screen.getByText("Cancel"));
  await act(async () => confirmation.answer(false));
});

test("a long dialog begins at the button that it chooses, and the keyboard can scroll its text", async () => {
  const buttons = (
    <div>
      <button>All releases</button>
      <button data-first>Got it</button>
    </div>
  );
  render(
    <LongDialog title="Updated" below={buttons} onDismiss={() => {}}>
      Much to read
    </LongDialog>,
  );
  expect(document.activeElement).toBe(screen.getByText("Got it"));
  await userEvent.tab();
  expect(document.activeElement).toBe(screen.getByText("Much to read"));
});
