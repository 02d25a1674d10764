// This import stays the first: it asks while the others are still being read.
import { firstAnswers } from "./firstQuestions";
import { watchPageProblems } from "./core/pageProblems";
import { watchStillness } from "./core/stillness";
import { start } from "./start";

watchPageProblems();
watchStillness();
void start(firstAnswers);
