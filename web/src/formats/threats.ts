/** What the built-in rules see in a file, by the rule. Each sentence is also true of an archive that holds the file. */
const RULES: Record<string, string> = {
  "EICAR.TestFile":
    "It holds the harmless text that antivirus programs are tested with. Trust it if you are running such a test.",
  "Suspicious.PowerShell.Download":
    "It can get commands from the internet and run them unseen. Attacks often begin like this: trust it only if you know who made it.",
  "Suspicious.Script.Obfuscation":
    "It hides some of its commands from whoever reads it. Honest files rarely do: trust it only if you know who made it.",
  "Suspicious.Batch.Download":
    "It can download another file, or unpack a hidden one. Some installers do this, and so do attacks: trust it only if you know who made it.",
  "Ransomware.FileExtension.Warning":
    "It reads like a blackmailer's note: files were locked, and somebody is to pay. If your files still open, it may only be a text about such attacks.",
};

/** Whether it is certain: such a file can't be marked safe. */
export function isKnownMalware(threat: string): boolean {
  return threat === "Malware.Known.Signature";
}

/** What was seen in a file and what it may mean, for people who have to decide about it. The threat's name tells. */
export function tellSeen(threat: string): string {
  if (threat.startsWith("YARA."))
    return (
      RULES[threat.slice("YARA.".length)] ??
      "It matches a rule for harmful files. That can be a coincidence: trust it only if you know who made it."
    );
  if (/^(AI|Heuristic)\./.test(threat))
    return "It is a program built the way harmful ones often are. Some honest ones are, too: trust it only if you know who made it.";
  if (isKnownMalware(threat))
    return "Known malware is in it, or the harmless file that antivirus programs are tested with. Keep it only if you are running such a test.";
  return "The threat database knows it, or something in it, as harmful or unwanted. Trust it only if you are sure that this is a mistake.";
}
