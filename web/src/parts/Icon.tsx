/** Every icon, drawn on a grid of 16 by 16 with lines alone. */
const SHAPES = {
  dashboard: "M4.1 12.2a5.5 5.5 0 1 1 7.8 0M8 8.5l2.7-3.2",
  scan: "M2.5 5V3.5a1 1 0 0 1 1-1H5M11 2.5h1.5a1 1 0 0 1 1 1V5M13.5 11v1.5a1 1 0 0 1-1 1H11M5 13.5H3.5a1 1 0 0 1-1-1V11M4.5 8h7",
  protection:
    "M4 2.5h8A1.5 1.5 0 0 1 13.5 4v3.5c0 2.9-1.8 4.9-5.5 6.5-3.7-1.6-5.5-3.6-5.5-6.5V4A1.5 1.5 0 0 1 4 2.5Z",
  web: "M2.5 8a5.5 5.5 0 1 0 11 0 5.5 5.5 0 1 0-11 0ZM8 2.5c-3.3 3.3-3.3 7.7 0 11 3.3-3.3 3.3-7.7 0-11ZM2.5 8h11",
  quarantine:
    "M2.5 6h11v6.5a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1ZM2.5 6l1.3-2.9a1 1 0 0 1 .9-.6h6.6a1 1 0 0 1 .9.6L13.5 6M6.5 9h3",
  firewall:
    "M3.5 3.5h9a1 1 0 0 1 1 1v7a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1v-7a1 1 0 0 1 1-1ZM2.5 6.5h11M2.5 9.5h11M8 3.5v3M5.5 6.5v3M10.5 6.5v3M8 9.5v3",
  privacy: "M2.5 10.5a3 3 0 1 0 6 0 3 3 0 1 0-6 0ZM7.7 8.3l5.3-5.3M10.5 5.5l2 2",
  watching: "M1.5 8S4 3.5 8 3.5 14.5 8 14.5 8 12 12.5 8 12.5 1.5 8 1.5 8ZM6 8a2 2 0 1 0 4 0 2 2 0 1 0-4 0Z",
  performance: "M1.5 8.5h2.7l2-5 3.3 9 2-4h3",
  usage: "M3.5 13V9M8 13V3M12.5 13V6.5",
  health: "M3.5 3.5h9a1 1 0 0 1 1 1v5.5a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1V4.5a1 1 0 0 1 1-1ZM5.5 13.5h5",
  software: "M8 2.5v7M5 7l3 3 3-3M2.5 11.5v1a1 1 0 0 0 1 1h9a1 1 0 0 0 1-1v-1",
  settings:
    "M2.5 5H8M11 5h2.5M2.5 11H5M8 11h5.5M8 5a1.5 1.5 0 1 0 3 0 1.5 1.5 0 1 0-3 0ZM5 11a1.5 1.5 0 1 0 3 0 1.5 1.5 0 1 0-3 0Z",
  notes: "M3.5 4.5h9M3.5 8h9M3.5 11.5H9",
  collapse: "M3.5 3.5h9a1 1 0 0 1 1 1v7a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1v-7a1 1 0 0 1 1-1ZM6.5 3.5v9",
  check: "M3.5 8.5l3 3 6-7",
  close: "M4 4l8 8M12 4l-8 8",
  minimize: "M3.5 8.5h9",
  maximize: "M4.5 4.5h7v7h-7Z",
  down: "M4.5 6.5 8 10l3.5-3.5",
  right: "M6.5 4.5 10 8l-3.5 3.5",
  more: "M3.125 8a0.375 0.375 0 1 0 0.75 0 0.375 0.375 0 1 0-0.75 0ZM7.625 8a0.375 0.375 0 1 0 0.75 0 0.375 0.375 0 1 0-0.75 0ZM12.125 8a0.375 0.375 0 1 0 0.75 0 0.375 0.375 0 1 0-0.75 0Z",
  folder: "M2.5 4.5a1 1 0 0 1 1-1h2.7l1.5 2h4.8a1 1 0 0 1 1 1v5a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1Z",
  search: "M2.5 7a4.5 4.5 0 1 0 9 0 4.5 4.5 0 1 0-9 0ZM10.5 10.5l3 3",
  warning: "M7.1 3 1.9 12a1 1 0 0 0 .9 1.5h10.4a1 1 0 0 0 .9-1.5L8.9 3a1 1 0 0 0-1.8 0ZM8 6.5v3M8 11.5h.01",
  info: "M2.5 8a5.5 5.5 0 1 0 11 0 5.5 5.5 0 1 0-11 0ZM8 7.5V11M8 5.2h.01",
  refresh: "M13 9.5A5.3 5.3 0 1 1 12.2 4.5M13.5 2.5v3h-3",
  pause: "M5.5 3.5v9M10.5 3.5v9",
  play: "M5 3.5v9l7-4.5Z",
  stop: "M4.5 4.5h7v7h-7Z",
  external: "M6.5 3.5h-2a1 1 0 0 0-1 1v7a1 1 0 0 0 1 1h7a1 1 0 0 0 1-1v-2M9.5 2.5h4v4M13.5 2.5 8 8",
  offline: "M2.5 8a5.5 5.5 0 1 0 11 0 5.5 5.5 0 1 0-11 0ZM4.2 4.2l7.6 7.6",
  usb: "M5.5 6.5v-4h5v4M4.5 6.5h7v6a1 1 0 0 1-1 1h-5a1 1 0 0 1-1-1Z",
  lock: "M4.5 7.5h7a1 1 0 0 1 1 1v4a1 1 0 0 1-1 1h-7a1 1 0 0 1-1-1v-4a1 1 0 0 1 1-1ZM5.5 7.5V5a2.5 2.5 0 0 1 5 0v2.5",
};

export type IconName = keyof typeof SHAPES;

/** A picture beside a word: screen readers leave it out. */
export function Icon({ name }: { name: IconName }) {
  return (
    <svg className="icon" viewBox="0 0 16 16" aria-hidden="true">
      <path d={SHAPES[name]} />
    </svg>
  );
}
