const DATES = /(\d\d-[A-Z][a-z]{2}-\d{4})/;

/** A sentence of the core. No date in it is broken at the end of a line. */
export function Dated({ children }: { children: string }) {
  return children.split(DATES).map((part, at) => (at % 2 ? <time key={at}>{part}</time> : part));
}
