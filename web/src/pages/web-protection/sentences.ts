import type { CheckAnswer, StoppedSite, WebProtectionStatus } from "../../core/features/webProtection";
import { showDateAndTime } from "../../formats/dates";
import { joinWithAnd } from "../../formats/lists";
import { showName } from "../../formats/paths";

const COUNTS = new Intl.NumberFormat("en-IN");
/** "1,84,206", as the people read it whose banks and shops are watched for. */
export const showIndianCount = (count: number) => COUNTS.format(count);

/** How it stands: a word for it, and a sentence more. */
export function tellState({ mode, pointed, pointing_error: error }: WebProtectionStatus): {
  state: "on" | "starting" | "not working" | "off";
  word: string;
  more: string;
} {
  if (mode !== "on") {
    return {
      state: "off",
      word: "Off",
      more:
        "Switch it on and this computer asks Quelvane before it opens a site. " +
        "This computer asks for an administrator to change it.",
    };
  }
  if (pointed) {
    return {
      state: "on",
      word: "On",
      more: "This computer asks Quelvane before it opens a site, and scam sites do not open.",
    };
  }
  if (!error || error === "Starting.") {
    return { state: "starting", word: "Starting", more: "This takes a few seconds." };
  }
  return {
    state: "not working",
    word: "Not working",
    more: `It is switched on and is not stopping anything now. Sites open as usual. ${error}`,
  };
}

export const CHECKED: Record<CheckAnswer, string> = {
  works: "It works: the test site was stopped.",
  passed:
    "This computer did not ask Web Protection. A VPN or another DNS program on it may come before it: " +
    "turn that off and check again.",
  offline: "No site could be looked up at all. Check the internet connection, then try again.",
};

/** Why a site was stopped. */
export function tellWhy({ why, category, brand, words = [], sign }: StoppedSite): string {
  if (why === "test") return "The test site: it is there to show that Web Protection works.";
  if (why === "listed") {
    const kind = category === "malware" ? "sites that spread harmful programs" : "scam sites";
    return `On the list of known ${kind}.`;
  }
  const name = brand ? showName(brand) : "a well-known company";
  switch (sign) {
    case "scam_words":
      return `It uses the name of ${name} beside ${tellWords(words)}, as scam sites do, and is not ${name}'s site.`;
    case "risky_tld":
      return `It uses the name of ${name} on a cheap address (.${words[0] ?? "xyz"}), and is not ${name}'s site.`;
    case "look_alike_letters":
      return `It writes the name of ${name} with letters that only look the same, and is not ${name}'s site.`;
    case "misspelled":
      return `It is ${name}'s address with a letter wrong, and is not ${name}'s site.`;
    default:
      return `It uses the name of ${name}, and is not ${name}'s site.`;
  }
}

function tellWords(words: string[]): string {
  if (words.length === 0) return "words scams use";
  return joinWithAnd(words.map((word) => `“${showName(word)}”`));
}

export function tellTries({ times, last_at }: StoppedSite): string {
  const when = showDateAndTime(last_at);
  return times > 1 ? `Tried ${times} times, the last on ${when}` : `Tried on ${when}`;
}
