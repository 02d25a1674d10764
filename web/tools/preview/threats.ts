import type { ThreatInfo } from "../../src/core/features/scans";
import { hoursAgo } from "./asked";

const RECORDED = [
  [
    "critical",
    "Ransomware",
    "YARA.Ransomware.FileExtension.Warning",
    "Documents/Clients/HOW_TO_RECOVER_FILES.txt",
  ],
  ["high", "Dropper", "YARA.Suspicious.PowerShell.Download", "Downloads/invoice_0325.ps1"],
  [
    "high",
    "Cloud",
    "Cloud.Known.Signature",
    "PDF Converter.app/Contents/Library/LoginItems/Helper.app/MacOS/PDF Helper",
  ],
  [
    "medium",
    "Suspicious",
    "YARA.Suspicious.Script.Obfuscation",
    "Downloads/Old installers from the studio laptop/2019/Printer/setup-helper.hta",
  ],
  ["critical", "Malware", "Malware.Known.Signature", "Downloads/eicar.com.txt"],
  ["critical", "Malware", "Malware.Known.Signature", "Downloads/archive-2.zip"],
  ["high", "Dropper", "YARA.Suspicious.Double.Extension", "Downloads/photo\u202Egpj.exe"],
] as const;

/** What scans found, newest first. */
export const threats = RECORDED.map(
  ([severity, threat_type, name, path], at): ThreatInfo => ({
    id: `threat-${at}`,
    name,
    path: `/Users/rosa/${path}`,
    severity,
    threat_type,
    detected_at: hoursAgo(at * 30),
    verdict: threat_type === "Malware" ? "malicious" : "suspicious",
  }),
);
export const quarantinedIds = ["threat-4", "threat-5"];
