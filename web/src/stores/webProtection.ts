import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** How web protection stands, and which sites it stopped. */
export const webProtection = createAnswer(() => invoke("web_protection_status"));
