import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** What the program did lately for the person, newest first. */
export const activity = createAnswer(() => invoke("get_activity_log", { limit: 5 }));
