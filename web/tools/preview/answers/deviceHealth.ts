import type {
  ConnectedDevices,
  DeviceHealth,
  DeviceHealthCommands,
} from "../../../src/core/features/deviceHealth";
import { asked, hoursAgo } from "../asked";

export const notChecked = {
  status: "not_available",
  summary: "Not checked on this system yet",
  advice: null,
} as const;
const ok = (summary: string) => ({ status: "ok", summary, advice: null }) as const;

export const unread: DeviceHealth = {
  version: 2,
  checked_at: hoursAgo(0.1),
  battery: { ...notChecked, present: null, batteries: [] },
  disks: { ...notChecked, counters_read: false, disks: [] },
  memory: {
    ...notChecked,
    fatal_errors: null,
    corrected_errors: null,
    counted_all: false,
    last_error_at: null,
    diagnostic: null,
    diagnostic_at: null,
    log_since: null,
  },
  network: { ...notChecked, internet: null, adapters: [] },
  camera: { ...notChecked, listed: false, cameras: [], access_allowed: null },
};

const disk = {
  windows_health: "Healthy",
  operational: ["OK"],
  predicts_failure: false,
  read_errors_uncorrected: 0,
  write_errors_uncorrected: 0,
};
const readings: DeviceHealth = {
  ...unread,
  battery: {
    ...ok("Windows reports the battery working"),
    present: true,
    batteries: [
      {
        design_capacity: 52000,
        full_charge_capacity: 47320,
        relative: false,
        health_percent: 91,
        cycle_count: 214,
        status: "ok",
      },
    ],
  },
  disks: {
    status: "warning",
    summary: "Harbour SSD 512 has used most of the wear it is rated for",
    advice: "Back up what you need, and plan to replace it.",
    counters_read: true,
    disks: [
      {
        ...disk,
        name: "Harbour SSD 512",
        media: "SSD",
        bus: "NVMe",
        size_bytes: 512_110_190_592,
        wear_percent: 83,
        temperature_c: 41,
        status: "warning",
        note: "Most of its rated wear is used",
      },
      {
        ...disk,
        name: "Paperlane Archive 2 TB",
        media: "HDD",
        bus: "SATA",
        size_bytes: 2_000_398_934_016,
        wear_percent: null,
        temperature_c: 33,
        status: "ok",
        note: "Healthy",
      },
    ],
  },
  memory: {
    ...ok(
      "No memory errors logged since 02-Dec-2024. Windows Memory Diagnostic found no errors on 11-Jan-2025",
    ),
    fatal_errors: 0,
    corrected_errors: 0,
    counted_all: true,
    last_error_at: null,
    diagnostic: "no_errors",
    diagnostic_at: "2025-01-11T10:00:00+00:00",
    log_since: "2024-12-02T10:00:00+00:00",
  },
  network: {
    ...ok("This computer reaches the internet"),
    internet: true,
    adapters: [
      {
        name: "Wi-Fi",
        description: "Harbour Wireless AX",
        kind: "wifi",
        state: "connected",
      },
      {
        name: "Ethernet",
        description: "Harbour Gigabit",
        kind: "ethernet",
        state: "not_connected",
      },
    ],
    bluetooth: { name: "Bluetooth", state: "on", note: null },
  },
  camera: {
    ...ok("Windows reports Front Camera working"),
    listed: true,
    cameras: [
      {
        name: "Front Camera",
        state: "working",
        problem_code: null,
        status: "ok",
        note: "Working",
      },
    ],
    access_allowed: true,
  },
};

const nothing: ConnectedDevices = {
  now: {
    checked_at: hoursAgo(0),
    usb_drives: { ...notChecked, drives: [], usb_guard: true },
    audio: { ...notChecked, devices: [] },
    displays: { ...notChecked, displays: [] },
  },
  arrivals: [],
  watching: false,
};

const checkDrive =
  "Before copying anything to it, let Windows check it: in File Explorer, right-click the drive, then Properties → " +
  "Tools → Check. Next time, eject it before unplugging it.";
const chooseResolution =
  "Settings → System → Display → Display resolution: choose the one marked Recommended. If it is not offered, the " +
  "cable, adapter or port may not carry it: try another.";
const plugged: ConnectedDevices = {
  now: {
    checked_at: hoursAgo(0),
    usb_drives: {
      status: "warning",
      summary: "Windows reports a problem with E: (ARCHIVE)",
      advice: checkDrive,
      usb_guard: true,
      drives: [
        {
          letter: "E:",
          label: "ARCHIVE",
          file_system: "exFAT",
          size_bytes: 64_000_000_000,
          free_bytes: 13_300_000_000,
          read_only: false,
          needs_check: true,
          first_seen: null,
          new: true,
          status: "warning",
          note: "Windows marks its file system as needing a check",
          advice: checkDrive,
        },
      ],
    },
    audio: {
      ...ok("Sound plays through Studio Headphones, and Windows records from Desk Microphone"),
      devices: [
        {
          name: "Studio Headphones",
          direction: "output",
          kind: "headphones",
          state: "on",
          default: true,
          status: "ok",
          note: "Windows plays sound through it",
        },
        {
          name: "Desk Microphone",
          direction: "input",
          kind: "microphone",
          state: "on",
          default: true,
          status: "ok",
          note: "Windows records from it",
        },
      ],
    },
    displays: {
      status: "warning",
      summary: "Harbour 27Q: Shows 1920 × 1080; the display's own best is 2560 × 1440",
      advice: chooseResolution,
      displays: [
        {
          name: "Harbour 27Q",
          connection: "HDMI",
          in_use: true,
          width: 1920,
          height: 1080,
          refresh_hz: 60,
          preferred_width: 2560,
          preferred_height: 1440,
          status: "warning",
          note: "Shows 1920 × 1080; the display's own best is 2560 × 1440",
          advice: chooseResolution,
        },
      ],
    },
  },
  arrivals: [
    {
      kind: "audio",
      at: hoursAgo(0.05),
      status: "ok",
      summary: "Sound plays through Studio Headphones",
      advice: null,
    },
  ],
  watching: true,
};

/** &readings shows the page as where the parts are read. */
const isRead = asked.has("readings");
let isTestSet = false;

export const answers: DeviceHealthCommands = {
  get_device_health: () => (isRead ? readings : unread),
  memory_test: ({ schedule }) => {
    if (!isRead) {
      const message = "Windows Memory Diagnostic is on Windows only.";
      return {
        available: false,
        scheduled: null,
        can_schedule: false,
        message,
      };
    }
    isTestSet = schedule ?? isTestSet;
    const message = isTestSet ? "The memory will be tested at the next restart." : "";
    return {
      available: true,
      scheduled: isTestSet,
      can_schedule: true,
      message,
    };
  },
  get_connected_devices: () => (isRead ? plugged : nothing),
};
