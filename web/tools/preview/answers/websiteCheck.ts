import type { WebsiteCheckCommands, WebsiteVerdict } from "../../../src/core/features/websiteCheck";

type Found = Omit<WebsiteVerdict, "site">;

const clock: [string, string] = ["This computer's clock", "right"];

/** By a word in the address that is typed; any other address has the first. */
const verdicts: Record<string, (site: string) => Found> = {
  ended: (site) => ({
    cause: "website",
    status: "warning",
    title: `${site}'s certificate has ended`,
    why:
      "It was good until 03-Mar-2025, and the website's owner has not renewed it. Nothing is wrong with this " +
      "computer: our server is given the same, and so is everybody else.",
    steps: [
      "There is nothing to repair here. Until the owner has put it right, type no password there and pay nothing.",
      `If you know the owner, tell them: “the certificate of ${site} ended on 03-Mar-2025.”`,
    ],
    facts: [
      ["Certificate here", "made by “Let's Encrypt” (“R11”), until 03-Mar-2025; not trusted"],
      ["At our server", "the same one"],
      ["Its address here", "203.0.113.10"],
      clock,
    ],
    place: null,
  }),
  fine: (site) => ({
    cause: "fine",
    status: "ok",
    title: `Nothing is wrong with ${site} from here`,
    why: "This computer is given the website's real certificate, the same as our server, and trusts it.",
    steps: [
      "Open the website again. If the warning came from a Wi-Fi's sign-in page, or the owner has just renewed the " +
        "certificate, it is gone.",
      "Still there? Try another browser. If only one shows it, switch off what was added to that browser (its " +
        "extensions), one by one.",
      "Still there? On the warning, press “Advanced”: the short code there, such as NET::ERR_CERT_DATE_INVALID, says " +
        "what the browser did not like. Send it to our support with this result.",
    ],
    facts: [
      ["Certificate here", "made by “Let's Encrypt” (“R11”), until 03-Mar-2027; trusted"],
      ["At our server", "the same one"],
      ["Its address here", "203.0.113.10"],
      clock,
    ],
    place: null,
  }),
  hotel: () => ({
    cause: "sign_in",
    status: "warning",
    title: "This network wants you to sign in first",
    why:
      "It answers with a page of its own in the place of every website, as the Wi-Fi of hotels, airports and cafés " +
      "does. Browsers show the warning rather than let that page pass for the website you asked for.",
    steps: [
      "Open the network's sign-in page, and sign in or accept its terms.",
      "Then open the website again. If the warning is still there, check it here once more.",
    ],
    facts: [["Certificate here", "none: no secure connection"], ["At our server", "not asked"], clock],
    place: "sign_in",
  }),
  superfish: () => ({
    cause: "opened",
    status: "failing",
    title: "Superfish makes this computer unsafe",
    why:
      "It came with other software, and shows every website with a certificate of its own, made by “Superfish, " +
      "Inc.”. Since 2015 it is known that others can use it to pass for any website on this computer.",
    steps: ["Do not go on past the warning, and type no password there.", "Uninstall it, and run a full scan."],
    facts: [
      ["Certificate here", "made by “Superfish, Inc.”, until 07-May-2034; not trusted"],
      ["At our server", "another one, made by “Let's Encrypt”, until 03-Mar-2027; good"],
      ["Its address here", "203.0.113.10"],
      clock,
    ],
    place: null,
  }),
};

export const answers: WebsiteCheckCommands = {
  check_website: ({ address }) => {
    if (!address.trim()) throw "Type the website's address first.";
    const site = address
      .trim()
      .replace(/^.*:\/\//, "")
      .replace(/\/.*/, "");
    const word = Object.keys(verdicts).find((each) => site.includes(each)) ?? "ended";
    return { site, ...verdicts[word]!(site) };
  },
  open_for_website: ({ place }) => {
    if (place !== "sign_in") throw "These settings are on Windows only.";
  },
};
