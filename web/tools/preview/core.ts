// Stands in for the core, to look at the pages without the program. Each feature's answers stand in its file in
// answers/, which says what else an address can ask of it. Every page knows these:
//   /settings?theme=light&os=windows
//   /quarantine?list=empty, reviews or long (10,000 rows)
//   /settings?fail=set_setting,set_gaming_mode&empty=get_settings&silent=get_protection_status
//     for commands that fail, answer with nothing, or never answer
//   /scan?names, where every path in an answer gets long, Arabic, Hebrew and emoji names
import { asked } from "./asked";
import { listen } from "./events";
import { withHardNames } from "./hardNames";

type Answers = Record<string, (args?: object) => unknown>;
const answers: Answers = Object.assign(
  {},
  ...Object.values(import.meta.glob<Answers>("./answers/*.ts", { eager: true, import: "answers" })),
);
const listed = (name: string, command: string) => (asked.get(name) ?? "").split(",").includes(command);

window.core = {
  async invoke(command, args) {
    if (listed("silent", command)) return new Promise(() => {});
    if (listed("fail", command)) throw "Database error: disk I/O error";
    if (command.startsWith("plugin:")) return console.log(command, args);
    if (listed("empty", command)) return null;
    const answer = answers[command];
    if (!answer) throw `Command ${command} not found`;
    const told = structuredClone(await answer(args));
    return asked.has("names") ? withHardNames(told) : told;
  },
  listen,
};
