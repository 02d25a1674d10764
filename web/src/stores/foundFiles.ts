import { invoke } from "../core/call";
import { createAnswer } from "./answer";
import { withFates } from "./fates";

/** The files that were found, the person's own first, and the newest first among each. One that waits for a decision may
 * be an old one: this is all the core tells. */
export const foundFiles = createAnswer(async () => withFates(await invoke("get_findings", { limit: 500 })));
