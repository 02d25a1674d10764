import type { FirewallCommands } from "../../../src/core/features/firewall";
import { asked } from "../asked";

/** &firewall=off */
const isOn = asked.get("firewall") !== "off";

export const answers: FirewallCommands = {
  get_firewall_profile_status: () => ({ domain_enabled: isOn, private_enabled: isOn, public_enabled: isOn }),
};
