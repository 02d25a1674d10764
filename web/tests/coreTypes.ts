// What the pages take the core's commands for, against what the core says of them. `npm run check` compares the two.
import type { CoreCommands } from "../../build/core";
import type { Commands } from "../src/core/call";

/** Every field has to be named, also one that may be missing. `Text` stands for a text that may be anything. */
type Whole<T, Text> = T extends string
  ? string extends T
    ? Text
    : T
  : T extends readonly (infer Item)[]
    ? Whole<Item, Text>[]
    : T extends object
      ? { [Key in keyof Required<T>]: Whole<T[Key], Text> }
      : T;
/** The name of an argument is one of its own, so that one which the core doesn't know stands out. */
type Calls<All, Text> = {
  [Name in keyof All]: All[Name] extends (args: infer Args) => infer Answer
    ? (args: Whole<Args, string>, name: keyof Args) => Whole<Answer, Text>
    : never;
};

/** Where the core says only "a text", the pages may know the few words that it can be: "never" fits them all. */
declare const core: Calls<CoreCommands, never>;
export const commands: Calls<Omit<Commands, `plugin:${string}`>, string> = core;
