/** Whether the company cut this computer off the network. The service writes it; what it doesn't know may be missing. */
export interface NetworkCutoff {
  on?: boolean;
  /** When it began. */
  since?: string;
  organization?: string;
  by?: string;
  contact?: string | null;
  reason?: string;
  /** Somebody only tries it out. */
  trial?: boolean;
  ends_at?: string | null;
  /** No code is taken before, after too many wrong ones. */
  wait_until?: string | null;
}

export interface NetworkCutoffCommands {
  network_cutoff_status(): NetworkCutoff;
  release_network_cutoff(args: { code: string }): string;
}

declare module "../call" {
  interface Commands extends NetworkCutoffCommands {}
}
