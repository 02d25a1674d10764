import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** Whether the program's own files are as they were installed. */
export const integrity = createAnswer(() => invoke("verify_integrity"));
