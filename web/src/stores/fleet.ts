import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** Whether this computer is in a company, and how it stands there. */
export const fleet = createAnswer(() => invoke("fleet_status"));
