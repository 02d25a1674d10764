import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** Whether the system's firewall is on. */
export const firewall = createAnswer(() => invoke("get_firewall_profile_status"));
