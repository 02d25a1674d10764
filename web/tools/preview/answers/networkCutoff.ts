import type { NetworkCutoff, NetworkCutoffCommands } from "../../../src/core/features/networkCutoff";
import { asked, hoursAgo } from "../asked";

/** &cutoff=on, trial, waits or bare */
const state = asked.get("cutoff");
let status: NetworkCutoff = { on: false };
if (state) {
  status = {
    on: true,
    since: hoursAgo(1),
    organization: "Marlow & Finch",
    by: "Ines Calder",
    contact: "ines.calder@marlow-finch.example",
    reason: "A program on it spoke to an address that is known for ransomware.",
  };
}
if (state === "trial") Object.assign(status, { trial: true, ends_at: hoursAgo(-0.2) });
if (state === "waits") status.wait_until = hoursAgo(-0.2);
if (state === "bare") status = { on: true };

export const answers: NetworkCutoffCommands = {
  network_cutoff_status: () => status,
  release_network_cutoff({ code }) {
    if (code.toUpperCase().replace(/[\s-]/g, "") !== "B3ZN6YHF2GLC")
      throw "That code is not right. 4 tries are left.";
    status = { on: false };
    return "Network given back.";
  },
};
