import { invoke } from "../core/call";
import { createAnswer } from "./answer";

/** What each module of the protection watches. */
export const moduleCoverage = createAnswer(() => invoke("get_module_coverage"));
