import { invoke } from "../core/call";
import type { Invitation } from "../core/features/fleet";
import { createStore } from "../core/store";
import { createAnswer } from "./answer";

/** Whether this computer is in a company, and how it stands there. `refused` says why the last action failed. */
export const fleet = createAnswer(() => invoke("fleet_status"));

interface MembershipState {
  /** What is under way: one thing at a time. */
  busy: "enrolling" | "accepting" | "sharing" | "reading" | "leaving" | null;
  /** What the signed-in account was invited to. */
  invitation: Invitation | null;
}

const initial: MembershipState = { busy: null, invitation: null };

/** What people do about it. Each action tells whether it was done. */
export const membership = createStore(initial, ({ get, set }) => {
  let looked = 0;

  async function act(busy: MembershipState["busy"], action: () => Promise<unknown>): Promise<boolean> {
    if (get().busy) return false;
    set({ busy });
    const done = await fleet.change(action);
    set({ busy: null });
    return done;
  }

  /** Looks for an invitation. The answer for an account from before doesn't count. */
  async function look(mayPrompt = true) {
    const now = ++looked;
    const found = await invoke("fleet_invitation").catch(() => null);
    const invitation = found && { ...found, prompt: found.prompt && mayPrompt };
    if (now === looked) set({ invitation });
  }

  async function accept() {
    const joined = await act("accepting", () => invoke("fleet_join_invitation"));
    if (joined) set({ invitation: null });
    return joined;
  }

  function decline() {
    const { invitation } = get();
    if (!invitation) return;
    set({ invitation: { ...invitation, declined: true } });
    fleet.set({ refused: null });
    invoke("fleet_decline_invitation", { organization: invitation.organization }).catch(() => {});
  }

  async function leave() {
    // Settings offers the way back, but nobody who has just left is asked over every page.
    looked++; // an answer under way would ask again
    set({ invitation: null });
    const left = await act("leaving", () => invoke("fleet_leave"));
    if (left) await look(false);
    return left;
  }

  return {
    enroll: (key: string) => act("enrolling", () => invoke("fleet_enroll", { enrollmentKey: key.trim() })),
    look,
    accept,
    decline,
    sharePrograms: (share: boolean) => act("sharing", () => invoke("fleet_share_programs", { share })),
    /** The person has read that the console sees What's Watching. */
    noteRead: () => act("reading", () => invoke("fleet_watching_told")),
    leave,
  };
});
