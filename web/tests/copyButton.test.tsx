import { act, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { CopyPath } from "../src/parts/CopyButton";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a copied path says so for a moment, counted from the last click", async () => {
  vi.useFakeTimers();
  const writeText = vi.fn().mockResolvedValue(undefined);
  vi.stubGlobal("navigator", { clipboard: { writeText } });
  render(<CopyPath path="/a/b" />);
  const button = screen.getByRole("button", { name: "Copy the location /a/b" });
  const click = () => act(async () => button.click());
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

  await click();
  expect(button.textContent).toBe("Copied");
  await pass(2000);
  writeText.mockRejectedValue(new Error("refused"));
  await click();
  expect(button.textContent).toBe("Could not copy");
  await pass(2400);
  expect(button.textContent).toBe("Could not copy");
  await pass(200);
  expect(button.textContent).toBe("Copy");
});
