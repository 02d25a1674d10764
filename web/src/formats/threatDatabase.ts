import { isDate, showAge } from "./dates";
import { showCount } from "./numbers";

/** What is known of the cloud service's threat database. */
interface Facts {
  knownThreats: number | null;
  definitionVersion: string;
  lastDefinitionUpdate: string;
}

/** What people must know where there is no cloud service, and so no threat database. */
export const NO_KNOWN_THREATS = "This build has no list of known threats, so it misses most malware.";

/** "4,812,377 known threats"; null before the first answer of the cloud service. */
export function showKnownThreats({ knownThreats, definitionVersion }: Facts): string | null {
  return knownThreats === null ? definitionVersion || null : `${showCount(knownThreats)} known threats`;
}

/** How long ago the threat feeds were read: "12 min ago". Null when that is not known. */
export function showFeedAge({ lastDefinitionUpdate }: Facts): string | null {
  return isDate(lastDefinitionUpdate) ? showAge(lastDefinitionUpdate) : null;
}
