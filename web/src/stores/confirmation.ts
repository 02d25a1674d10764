import { createStore } from "../core/store";

export interface Question {
  title: string;
  body?: string;
  /** The label of the button that says yes: a verb. */
  confirm: string;
  /** "Cancel" unless given. */
  cancel?: string;
  /** "danger" for what destroys something or lowers the protection. */
  tone?: "default" | "danger";
}

export interface ConfirmationState {
  /** How many questions there have been: it tells one from the next. */
  count: number;
  question: Question | null;
  reply: ((yes: boolean) => void) | null;
}

const initial: ConfirmationState = { count: 0, question: null, reply: null };

/** The one question that the window may have open; frame/ConfirmationDialog.tsx shows it. */
export const confirmation = createStore(initial, ({ get, set }) => ({
  /** Asks, and gives the answer. A question that is still open is answered with no. */
  ask(question: Question): Promise<boolean> {
    get().reply?.(false);
    return new Promise((reply) => set({ count: get().count + 1, question, reply }));
  },

  answer(yes: boolean) {
    const { reply } = get();
    set({ question: null, reply: null });
    reply?.(yes);
  },
}));
