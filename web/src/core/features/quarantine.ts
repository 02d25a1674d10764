export interface QuarantineItem {
  id: string;
  file_name: string;
  original_path: string;
  threat_name: string;
  severity: string;
  quarantined_at: string;
  size: number;
}

export interface QuarantineCommands {
  get_quarantine_items(): QuarantineItem[];
  quarantine_reported_threat(args: { threatId: string }): QuarantineItem;
  restore_quarantine_item(args: { itemId: string }): void;
  delete_quarantine_item(args: { itemId: string }): void;
}

declare module "../call" {
  interface Commands extends QuarantineCommands {}
}
