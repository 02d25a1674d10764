/** Whether version `one` ("0.4.17") is newer than `other`. What follows a "-" does not count. */
export function isNewer(one: string, other: string): boolean {
  const [a, b] = [numbers(one), numbers(other)];
  const at = [0, 1, 2].find((part) => a[part] !== b[part]);
  return at !== undefined && a[at]! > b[at]!;
}

function numbers(version: string): number[] {
  const parts = version.split("-")[0]!.split(".");
  return [0, 1, 2].map((part) => Number.parseInt(parts[part] ?? "", 10) || 0);
}

/** Where there is no cloud service to tell. */
export const NO_NEWER_VERSIONS =
  "This build of Quelvane has no cloud service yet, so it hears of no newer version.";
