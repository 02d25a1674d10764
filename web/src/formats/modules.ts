import type { ModuleStatus } from "../core/features/protection";
import { showList } from "./lists";

/** How a module of the protection stands, in a word and its colour. */
export function showState({ status }: ModuleStatus): { word: string; tone: "good" | "warning" } {
  if (status === "active") return { word: "On", tone: "good" };
  return { word: status === "error" ? "Needs attention" : "Off", tone: "warning" };
}

/** "USB Guard is off. Real-Time Protection needs attention." Empty when all are on and run. */
export function tellMissing(modules: ModuleStatus[]): string {
  const named = (status: ModuleStatus["status"]) =>
    modules.filter((module) => module.status === status).map(({ name }) => name);
  const off = named("inactive");
  const failed = named("error");
  return [
    off.length > 0 && `${showList(off)} ${off.length === 1 ? "is" : "are"} off.`,
    failed.length > 0 &&
      `${showList(failed)} ${failed.length === 1 ? "needs" : "need"} attention.`,
  ]
    .filter(Boolean)
    .join(" ");
}
