import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** Files that people marked safe and folders that are never scanned, newest first. */
export const exclusions = createAnswer(() => invoke("list_exclusions"));

/** Exclusions from before the protection service took over. They are not in force. */
export const carriedOver = createAnswer(() => invoke("carried_over_exclusions"));
