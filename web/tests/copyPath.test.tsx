import { act, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { CopyPath } from "../src/parts/CopyPath";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a copied path says so for a moment, counted from the last click", async () => {
  vi.useFakeTimers();
  const write = vi.fn().mockResolvedValue(undefined);
  vi.stubGlobal("ClipboardItem", class {});
  vi.stubGlobal("navigator", { clipboard: { write } });
  render(<CopyPath path="/a/b" />);
  const button = screen.getByRole("button", { name: "Copy the location /a/b" });
  const click = () => act(async () => button.click());
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

  await click();
  expect(button.textContent).toBe("Copied");
  await pass(2000);
  write.mockRejectedValue(new Error("refused"));
  await click();
  expect(button.textContent).toBe("Could not copy");
  await pass(2400);
  expect(button.textContent).toBe("Could not copy");
  await pass(200);
  expect(button.textContent).toBe("Copy");
});
