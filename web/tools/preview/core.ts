// Stands in for the core, to look at the pages without the program. Each feature's answers stand in its file in
// answers/. The address says what they are:
//   /settings?theme=light&os=windows&status=partial&start=failed
//   /scan?scan=running, paused, silent, findings, settled, clean, unread, stopped or nothing
//   /quarantine?list=empty, reviews or long (10,000 rows)
//   /protection?integrity=changed, none or watched&backups=protected
//   /firewall?firewall=off
//   /web-protection?web=on, off, starting, broken or company
//   /?cutoff=on, trial, waits or bare
// and which commands fail, answer with nothing, or never answer:
//   /settings?fail=set_setting,set_gaming_mode&empty=get_settings&silent=get_protection_status
// With &lock=on, off or managed a background service keeps the uninstall password.
// With &user=NAME somebody is signed in, with &picture in the title bar. With &carried there are exclusions of before.
// The protection can have no counts (&status=unread), alerts alone (&status=alerts), a module that does not run
// (&broken), folders that it may not look into (&blocked), and no word from the cloud service (&offline).
// The program's own update stands at &update=idle, checking, available, downloading, ready or error; with &cut its last
// download failed, with &notinstalled its last install did. &updated shows what is new after one (&updated=notes: kept
// from before it).
// &software=apps has a check that lists other programs.
// On the Performance page a search never ends with &search=running; &junk=none has no junk, and &junk=cleaning cleans
// for ever.
// This computer is in a company with &member=company, in a workspace of one's own with &member=own, has not reported with
// &member=first and can't with &member=failing; with &member=unreadable its membership doesn't open. Somebody is invited
// with &invited=company or own, and with &told=no has not heard that the console sees What's Watching.
// With &names every path in an answer gets long, Arabic, Hebrew and emoji names.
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
