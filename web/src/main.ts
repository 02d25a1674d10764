import { watchPageProblems } from "./core/pageProblems";
import { watchStillness } from "./core/stillness";
import { start } from "./start";

watchPageProblems();
watchStillness();
void start();
