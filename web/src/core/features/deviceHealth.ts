import type { HealthStatus } from "./websiteCheck";

/** Every reading begins with how the part is, in one sentence, and what to do about it. */
export interface Reading {
  status: HealthStatus;
  summary: string;
  advice: string | null;
}

export interface Battery extends Reading {
  present: boolean | null;
  batteries: {
    design_capacity: number | null;
    full_charge_capacity: number | null;
    /** The two are in the battery's own units, not in mWh. */
    relative: boolean;
    health_percent: number | null;
    /** Null when the battery doesn't count them. */
    cycle_count: number | null;
    status: HealthStatus;
  }[];
}

export interface Disk {
  name: string;
  media: string | null;
  bus: string | null;
  size_bytes: number | null;
  windows_health: string | null;
  operational: string[];
  predicts_failure: boolean | null;
  wear_percent: number | null;
  temperature_c: number | null;
  read_errors_uncorrected: number | null;
  write_errors_uncorrected: number | null;
  status: HealthStatus;
  note: string;
}

export interface Disks extends Reading {
  /** Whether failure prediction and wear were read. */
  counters_read: boolean;
  disks: Disk[];
}

export interface Memory extends Reading {
  /** Null when no log was read. */
  fatal_errors: number | null;
  corrected_errors: number | null;
  /** Otherwise there may be more errors. */
  counted_all: boolean;
  last_error_at: string | null;
  diagnostic: "no_errors" | "errors" | "cancelled" | "incomplete" | null;
  diagnostic_at: string | null;
  log_since: string | null;
}

export interface Network extends Reading {
  internet: boolean | null;
  adapters: {
    name: string;
    description: string;
    kind: "ethernet" | "wifi" | "mobile" | "other";
    state: "connected" | "not_connected" | "off";
  }[];
  bluetooth?: {
    name: string;
    state: "on" | "off" | "turned_off" | "problem" | "unknown";
    note: string | null;
  };
}

export interface Camera extends Reading {
  /** Whether the system gave a list, and be it an empty one. */
  listed: boolean;
  cameras: {
    name: string;
    state: string;
    problem_code: number | null;
    status: HealthStatus;
    note: string;
  }[];
  access_allowed: boolean | null;
  apps_allowed?: boolean;
}

export interface DeviceHealth {
  version: number;
  checked_at: string;
  battery: Battery;
  disks: Disks;
  memory: Memory;
  network: Network;
  camera?: Camera;
}

/** The system's own test of the memory, which runs while the computer restarts. */
export interface MemoryTest {
  available: boolean | null;
  scheduled: boolean | null;
  can_schedule: boolean;
  message: string;
}

export interface UsbDrive {
  letter: string;
  label: string | null;
  file_system: string | null;
  size_bytes: number | null;
  free_bytes: number | null;
  read_only: boolean | null;
  needs_check: boolean | null;
  first_seen: string | null;
  new: boolean;
  status: HealthStatus;
  note: string;
  advice: string | null;
}

export interface SoundDevice {
  name: string;
  direction: "output" | "input";
  kind: string;
  state: "on" | "turned_off";
  default: boolean | null;
  status: HealthStatus;
  note: string;
}

export interface Display {
  name: string;
  connection: string | null;
  in_use: boolean;
  width: number | null;
  height: number | null;
  refresh_hz: number | null;
  preferred_width: number | null;
  preferred_height: number | null;
  status: HealthStatus;
  note: string;
  advice: string | null;
}

/** A device that was just plugged in. */
export interface Arrival {
  kind: "usb_drive" | "audio" | "display";
  at: string;
  status: HealthStatus;
  summary: string;
  advice: string | null;
}

export interface ConnectedDevices {
  now: {
    checked_at: string;
    /** `usb_guard`: whether the USB Guard runs. */
    usb_drives: Reading & { drives: UsbDrive[]; usb_guard: boolean | null };
    audio: Reading & { devices: SoundDevice[] };
    displays: Reading & { displays: Display[] };
  };
  arrivals: Arrival[];
  /** Whether arrivals are noticed. */
  watching: boolean;
}

export interface DeviceHealthCommands {
  /** Takes up to 20 seconds. Without `fresh` it gives the last check while that is some hours old at most. */
  get_device_health(args: { fresh: boolean }): DeviceHealth;
  /** Sets the test for the next restart or clears it; null only asks. */
  memory_test(args: { schedule: boolean | null }): MemoryTest;
  get_connected_devices(): ConnectedDevices;
}

declare module "../call" {
  interface Commands extends DeviceHealthCommands {}
  interface Events {
    /** Something was plugged in and has been looked at. */
    "app://device-checked": unknown;
  }
}
