import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** Whether this computer is cut off the network, and by whom. */
export const networkCutoff = createAnswer(() => invoke("network_cutoff_status"));
