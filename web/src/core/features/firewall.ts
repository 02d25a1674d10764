/** Whether the firewall is on, for each kind of network. */
export interface FirewallStatus {
  domain_enabled: boolean;
  private_enabled: boolean;
  public_enabled: boolean;
}

export interface FirewallCommands {
  get_firewall_profile_status(): FirewallStatus;
}

declare module "../call" {
  interface Commands extends FirewallCommands {}
}
