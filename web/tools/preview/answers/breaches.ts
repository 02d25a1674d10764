import type { Breach, BreachCommands, BreachStatus } from "../../../src/core/features/breaches";
import { asked, hoursAgo } from "../asked";

const unknown = {
  records: null,
  password_risk: null,
  verified: true,
  found_at: null,
};
const breaches: Breach[] = [
  {
    ...unknown,
    id: "Harbour Books",
    date: "2025-01-14",
    domain: "harbourbooks.example",
    exposed: ["Email addresses", "Names", "Passwords"],
    description:
      "In January 2025 the customer list of the bookshop was copied and published. Its passwords were stored in a form that can be guessed.",
  },
  {
    ...unknown,
    id: "Paperlane",
    date: "2023-11-02",
    domain: "paperlane.example",
    exposed: ["Email addresses", "Phone numbers", "Postal addresses"],
    description:
      "In November 2023 a backup of the stationery shop lay open on the internet for nine days. It held 1.2 million orders with the addresses that they were sent to, and was offered for sale two weeks later.",
  },
];

/** &breaches=none, waiting, off, no_email, signed_out or newer, and &asked when "Check now" was used today. */
function status(): BreachStatus {
  const state = asked.get("breaches") ?? "found";
  const checked = state === "found" || state === "none";
  return {
    state: checked ? "checked" : state,
    email: "rosa@example.org",
    checked_at: checked ? hoursAgo(asked.has("asked") ? 2 : 30) : null,
    next_check_at: null,
    can_check_now: !asked.has("asked"),
    breaches: state === "found" ? breaches : [],
    source: { name: "Tidemark", url: "https://tidemark.example" },
  };
}

export const answers: BreachCommands = {
  breach_watch_status: status,
  breach_watch_check_now: () => ({
    status: { ...status(), can_check_now: false },
    message: null,
  }),
};
