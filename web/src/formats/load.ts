type Tone = "critical" | "warning" | "";

const above =
  (high: number, raised: number) =>
  (percent: number): Tone =>
    percent > high ? "critical" : percent > raised ? "warning" : "";

/** The colour of a load in percent; none while nothing is the matter. */
export const tone = { cpu: above(80, 50), memory: above(85, 60) };
