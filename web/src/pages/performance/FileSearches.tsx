export { DuplicateFiles } from "./DuplicateFiles";
export { LargeFiles } from "./LargeFiles";
