import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** How this computer is set up. */
export const setupChecks = createAnswer(() => invoke("check_vulnerabilities"));
