import { invoke } from "../core/call";
import { createCheck } from "./check";

/** How this computer is set up. */
export const setupChecks = createCheck(() => invoke("check_vulnerabilities"));
